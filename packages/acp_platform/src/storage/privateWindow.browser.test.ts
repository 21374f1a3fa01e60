import { isDeviceFull, StorageKey } from '@quavella/acp/storage/StorageApi'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { expect, test, vi } from 'vitest'
import { WavWriter } from '../audio_files/WavWriter.ts'
import { DecoderStreamService } from '../codecs/DecoderStreamService.ts'
import { KorvaneStorageManagerFactory } from './KorvaneStorageManagerFactory.ts'

test('a private window, which keeps no files, has in memory what a song needs', async () => {
  const refusal = new DOMException('Security error when calling GetDirectory', 'SecurityError')
  vi.spyOn(navigator.storage, 'getDirectory').mockRejectedValue(refusal)
  const factory = new KorvaneStorageManagerFactory()
  const manager = factory.getProjectStorageManager('song')
  const keyMap = new StorageKey('piano', 'keymap.json')
  expect(await manager.readJsonData(keyMap)).toBeUndefined()
  await expect(manager.storeJsonData('{}', keyMap, {})).rejects.toSatisfy(isDeviceFull)

  const take = new StorageKey('take')
  const wav = WavWriter.encode(new BufferAudioBlob([new Float32Array(8000)], 8000))
  for (const scope of ['project', 'instrument', 'session'] as const) {
    expect(await manager.readPlatformAudioBlob(take, scope)).toBeUndefined()
    const { filePath } = await manager.storeAudioBytes(wav, 'wav', take, { scope })
    expect((await DecoderStreamService.decodeAll(filePath, 8000)).frames).toBe(8000)
    expect(await manager.getFileStorage(scope).listKeys()).toEqual([])
    await manager.getFileStorage(scope).delete(take)
  }
  await factory.projectFiles.keepOnly(new Set())
})
