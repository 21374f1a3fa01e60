/*
 * Checks that a worker that can't be loaded fails both the audio already asked for and what is
 * asked for afterwards, and that the next link starts a worker of its own.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { afterEach, expect, test, vi } from 'vitest'
import { SoundLink } from './SoundLink.ts'

afterEach(() => void vi.unstubAllGlobals())

test('audio fails when what reads it can not be loaded, and the next engine tries again', async () => {
  const workers: EventTarget[] = []
  class AbsentWorker extends EventTarget {
    constructor() {
      super()
      workers.push(this)
    }
    postMessage() {}
  }
  vi.stubGlobal('Worker', AbsentWorker)
  const open = () => new SoundLink(48000, new MessageChannel().port1)
  const blob = new BufferAudioBlob([new Float32Array(1)], 48000)

  const link = open()
  const lent = link.lend(1, blob)
  // A plain event has no `message`, by which the link tells a failed load from an error inside the
  // worker.
  workers[0]?.dispatchEvent(new Event('error'))
  await expect(lent).rejects.toThrow('could not be loaded')
  await expect(link.lend(2, blob)).rejects.toThrow('could not be loaded')
  // This link has to create the second worker that is counted below.
  open().close()
  link.close()
  expect(workers).toHaveLength(2)
})
