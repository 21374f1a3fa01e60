import { valueData } from '@quavella/qutils/data'

type CapabilitiesFeature =
  'outputAudioDeviceSelection' | 'lowLatencyMonitoring' | 'autofreeze' | 'masterPreGain'

/** What the engine can do. */
export class Capabilities extends valueData<{ features: readonly CapabilitiesFeature[] }>() {
  /** @public For screens that offer only what the engine can do. */
  hasFeature(feature: CapabilitiesFeature): boolean {
    return this.features.includes(feature)
  }
}
