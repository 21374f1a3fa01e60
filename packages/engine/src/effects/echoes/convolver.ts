/*
 * Filters out the low end of the sound, runs the rest through the Church space, and adds the
 * result to the dry sound.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { Cuts } from '../../dsp/filters/Cuts.ts'
import { Resting } from '../../dsp/Resting.ts'
import { SpaceReverb } from '../../dsp/reverbs/SpaceReverb.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { withDry } from '../withDry.ts'

/** The reverberation of a church, for buses that tracks send to. */
export const convolver = controlledEffect(
  'convolverfx',
  { wet: [0, 1, 0.25], dry: [0, 1, 1], highpass: [20, 500, 20], impulse: [0, 1, 0] },
  ({ wet, dry, highpass }, { sampleRate }, stock) => {
    const cuts = new Cuts(sampleRate)
    const reverb = new Resting(new SpaceReverb(stock, sampleRate, 'Church'), sampleRate)
    const blend = new DryWet()
    return withDry(blend, [cuts, reverb], () => {
      cuts.tune(highpass.value)
      // Dry and wet are two separate gains, so by default the sound stays at 1 while the space
      // joins at 0.25.
      blend.set(dry.value, wet.value)
    })
  },
)
