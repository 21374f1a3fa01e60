import { DryWet } from '../../dsp/DryWet.ts'
import { Cuts } from '../../dsp/filters/Cuts.ts'
import { Resting } from '../../dsp/Resting.ts'
import { FeedbackDelayNetwork } from '../../dsp/reverbs/FeedbackDelayNetwork.ts'
import { Outlet } from '../../dsp/reverbs/Outlet.ts'
import { StereoMatrix } from '../../dsp/StereoMatrix.ts'
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'
import { reverberation } from './reverberation.ts'

/** The smallest room, as a share of the largest. */
const smallest = 0.3
/** Seconds of decay in the smallest room, and how many times as long it is in the largest. */
const shortest = 0.45
const growth = 18
/** Of the decay of high tones, what is left of it at full damping. */
const dullest = 0.06
/** A decay that changes fast would crackle. */
const slow = 0.3

const name = 'reverbprofx'

export const reverbPro = controlledEffect(
  name,
  {
    mix: [0, 1, 0.29],
    room: [0, 0.99, 0.9, slow],
    damp: [0, 1, 0.3, slow],
    width: [0, 1, 0.65],
    highcut: [500, 20000, 12785],
    lowcut: [0, 1500, 285],
  },
  ({ mix, room, damp, width, highcut, lowcut }, { sampleRate }, stock) => {
    const network = new FeedbackDelayNetwork(stock, sampleRate)
    const cuts = new Cuts(sampleRate)
    const blend = new DryWet()
    const sides = new StereoMatrix()
    const outlet = new Outlet(name, { room, damp, width }, lowcut, highcut, sampleRate)
    const reverb = new Resting(inSeries([cuts, network, sides]), sampleRate)
    return reverberation(blend, outlet, reverb, () => {
      network.tune(
        smallest + (1 - smallest) * room.value,
        shortest * growth ** (room.value ** 1.6),
        dullest ** damp.value,
      )
      cuts.tune(lowcut.value, highcut.value)
      const crossed = (1 - width.value) / 2
      sides.set(1 - crossed, crossed, crossed, 1 - crossed)
      blend.setBalance(mix.value)
      outlet.gain = blend.wet
    })
  },
)
