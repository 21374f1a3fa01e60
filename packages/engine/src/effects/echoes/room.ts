/*
 * Offers a choice of spaces behind a pair of cuts, with a level of its own for the reverberation.
 * Sound passes the cuts, then the space, and is blended with the dry sound, unless the outlet
 * takes it over.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { Cuts } from '../../dsp/filters/Cuts.ts'
import { Resting } from '../../dsp/Resting.ts'
import { type SpaceName, spaceNames } from '../../dsp/reverbs/ImpulseResponse.ts'
import { Outlet, type Room } from '../../dsp/reverbs/Outlet.ts'
import { SpaceReverb } from '../../dsp/reverbs/SpaceReverb.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'
import { reverberation } from './reverberation.ts'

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
    const outlet = new Outlet(name, { type }, lowcut, highcut, sampleRate)
    // Read once while the effect is built, so this reverb keeps its space for life; `type` is
    // therefore declared as a choice below.
    const space = spaceNames[type.choice] as SpaceName
    const cuts = new Cuts(sampleRate)
    const reverb = new Resting(inSeries([cuts, new SpaceReverb(stock, sampleRate, space)]), sampleRate)
    const blend = new DryWet()
    return reverberation(blend, outlet, reverb, () => {
      cuts.tune(lowcut.value, highcut.value)
      // The default level of 0.16 becomes a gain of 0.32.
      blend.setBalance(mix.value, level.value * loudest)
      // Must follow `setBalance`, or the outlet would get the wet gain of the former settings.
      outlet.gain = blend.wet
    })
  },
  ['type'],
)

/** The space of a room that belongs to this effect. */
export const spaceOf = ({ effect, values }: Room): SpaceName | undefined =>
  effect === name ? spaceNames[values.type ?? bigPlate] : undefined
