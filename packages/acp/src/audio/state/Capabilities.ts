import { valueData } from '@quavella/qutils/data'

export type CapabilitiesFeature =
  'outputAudioDeviceSelection' | 'lowLatencyMonitoring' | 'autofreeze' | 'masterPreGain'

/** What the engine can do. */
export class Capabilities extends valueData<{ features: readonly CapabilitiesFeature[] }>() {
  hasFeature(feature: CapabilitiesFeature): boolean {
    return this.features.includes(feature)
  }
}
