import { getKeyMapId, KeyMap, type MemorySize } from '@quavella/qkeymap/KeyMap'
import { valueData } from '@quavella/qutils/data'
import type { LoadableResource } from '../content/LoadableResource.ts'
import type { SampledInstrumentProfile } from './InstrumentProfile.ts'

/** A key map that is still to come, or that could not be had. */
export class NonLoadedKeyMap extends valueData<{ size: MemorySize; failed: boolean }>() {
  toJson(): never {
    throw new Error('Tried to serialize a non loaded keymap')
  }
}

/** The key map of one sampled instrument. */
export class KeyMapResource
  extends valueData<{ profile: SampledInstrumentProfile; keyMap: KeyMap | NonLoadedKeyMap }>()
  implements LoadableResource
{
  static unloaded(profile: SampledInstrumentProfile): KeyMapResource {
    return new KeyMapResource({ profile, keyMap: new NonLoadedKeyMap({ size: 'l', failed: false }) })
  }

  get id(): string {
    return getKeyMapId(this.profile.instrumentId, this.keyMap.size)
  }

  get isLoaded(): boolean {
    return this.keyMap instanceof KeyMap
  }

  get isDirty(): boolean {
    return this.keyMap instanceof KeyMap && !this.keyMap.persisted
  }
}
