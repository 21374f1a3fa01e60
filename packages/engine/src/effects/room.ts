import { Cuts } from '../dsp/Cuts.ts'
import { DryWet } from '../dsp/DryWet.ts'
import { GlidingGain } from '../dsp/GlidingGain.ts'
import { type SpaceName, spaceNames } from '../dsp/ImpulseResponse.ts'
import { SpaceReverb } from '../dsp/SpaceReverb.ts'
import { controlledEffect } from './controlledEffect.ts'
import { withDry } from './withDry.ts'

const loudest = 2
const bigPlate = spaceNames.indexOf('Big Plate')

/** The reverberation of eleven rooms, plates and springs. */
export const room = controlledEffect(
  'roomfx',
  {
    level: [0, 1, 0.16],
    type: [0, spaceNames.length - 1, bigPlate],
    mix: [0, 1, 0.5],
    lowcut: [0, 1500, 387],
    highcut: [500, 20000, 20000],
  },
  ({ level, type, mix, lowcut, highcut }, { sampleRate }, stock) => {
    const reverb = new SpaceReverb(stock, sampleRate, spaceNames[type.choice] as SpaceName)
    const cuts = new Cuts(sampleRate)
    const volume = new GlidingGain()
    const blend = new DryWet()
    return withDry(blend, [cuts, reverb, volume], () => {
      cuts.tune(lowcut.value, highcut.value)
      volume.gain = level.value * loudest
      blend.setBalance(mix.value)
    })
  },
  ['type'],
)
