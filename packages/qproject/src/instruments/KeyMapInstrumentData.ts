import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { valueData } from '@quavella/qutils/data'
import { encodeJson } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { type AudioBlob, NonLoadedAudioBlob } from '../content/AudioBlob.ts'
import type { Engine } from './Engine.ts'
import type { NonLoadedKeyMap } from './KeyMapResource.ts'

/** A sampler's key map with the audio of its samples, as far as they are here. */
export class KeyMapInstrumentData extends valueData<{
  engine: Engine
  keymap: KeyMap | NonLoadedKeyMap
  /** By the sample's file name. */
  sampleAudioBlobs: SortedMap<AudioBlob>
}>() {
  /** With no sample's audio loaded yet. */
  static withoutSamples(engine: Engine, keymap: KeyMap | NonLoadedKeyMap): KeyMapInstrumentData {
    const files = keymap instanceof KeyMap ? keymap.samplesByFile.keys : []
    return new KeyMapInstrumentData({
      engine,
      keymap,
      sampleAudioBlobs: SortedMap.of(files.map((file) => [file, NonLoadedAudioBlob.unknown])),
    })
  }

  /** Takes in a sample's audio, or word that it can't be had; audio that is here stays. */
  updateSampleAudioBlob(file: string, blob: AudioBlob): KeyMapInstrumentData {
    const isMissing = this.sampleAudioBlobs.get(file) instanceof NonLoadedAudioBlob
    return isMissing ? this.copy({ sampleAudioBlobs: this.sampleAudioBlobs.set(file, blob) }) : this
  }

  get marshalled(): string | undefined {
    return this.keymap instanceof KeyMap ? encodeJson({ keymap: this.keymap.toJson() }) : undefined
  }
}
