/*
 * Holds the features an engine reports as a value that equals another with the same fields, and
 * treats a feature as absent unless it is listed.
 */
import { data } from '@quavella/qutils/data'
import { ValueData } from '../ValueData.ts'

export type CapabilitiesFeature =
  'outputAudioDeviceSelection' | 'lowLatencyMonitoring' | 'autofreeze' | 'masterPreGain'

/** What the engine can do. */
export class Capabilities extends data<{ features: readonly CapabilitiesFeature[] }>(ValueData) {
  hasFeature(feature: CapabilitiesFeature): boolean {
    return this.features.includes(feature)
  }
}
