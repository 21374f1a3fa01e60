/*
 * Gives one shared channel object with nothing muted, soloed, bypassed, sent or inserted.
 */
import type { FlatChannel } from '@quavella/korvane_flat/FlatProject'

export const plainChannel: FlatChannel = {
  muted: false,
  soloed: false,
  fxBypassed: false,
  volume: 0,
  preGain: 0,
  pan: 0.5,
  sends: [],
  inserts: [],
}
