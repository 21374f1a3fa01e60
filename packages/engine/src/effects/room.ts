/*
 * Sends the sound through cuts, an outlet, a reverb and a volume in series, and blends the result
 * with the dry sound. Tuning follows the cuts, the level and the mix, while the kind of space is
 * settled when the processor is built.
 */
import { Cuts } from '../dsp/Cuts.ts'
import { DryWet } from '../dsp/DryWet.ts'
import { GlidingGain } from '../dsp/GlidingGain.ts'
import { type SpaceName, spaceNames } from '../dsp/ImpulseResponse.ts'
import { Outlet, type Room } from '../dsp/Outlet.ts'
import { Resting } from '../dsp/Resting.ts'
import { SpaceReverb } from '../dsp/SpaceReverb.ts'
import { controlledEffect } from './controlledEffect.ts'
import { withDry } from './withDry.ts'

/**
 * The gain at full level; the default level of 0.16 gives 0.32.
 */
const loudest = 2
const name = 'roomfx'
const bigPlate = spaceNames.indexOf('Big Plate')

/** The reverberation of eleven rooms, plates and springs. */
export const room = controlledEffect(
  name,
  {
    level: [0, 1, 0.16],
    type: [0, spaceNames.length - 1, bigPlate],
    mix: [0, 1, 0.5],
    lowcut: [0, 1500, 387],
    highcut: [500, 20000, 20000],
  },
  ({ level, type, mix, lowcut, highcut }, { sampleRate }, stock) => {
    const outlet = new Outlet(name, { type }, sampleRate)
    // Read once here and not in the tuning below, so a reverb keeps its space for life.
    const space = spaceNames[type.choice] as SpaceName
    const reverb = new Resting(new SpaceReverb(stock, sampleRate, space), sampleRate)
    const cuts = new Cuts(sampleRate)
    const volume = new GlidingGain()
    const blend = new DryWet()
    const processor = withDry(blend, [cuts, outlet, reverb, volume], () => {
      cuts.tune(lowcut.value, highcut.value)
      volume.gain = level.value * loudest
      blend.setBalance(mix.value)
      // The outlet comes before the volume and the blend, so it is told their product. Both have
      // to be set first, or it would get the gain of the previous tuning.
      outlet.gain = volume.gain * blend.wet
    })
    return { ...processor, outlet }
  },
  ['type'],
)

/** The space of a room that belongs to this effect. */
export const spaceOf = ({ effect, values }: Room): SpaceName | undefined =>
  effect === name ? spaceNames[values.type ?? bigPlate] : undefined
