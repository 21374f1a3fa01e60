/*
 * Looks up the running beat in a pattern of signs and opens or closes a gain accordingly. The gain
 * does the smoothing, with attack and release as the times of its ways up and down.
 */
import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'
import { BeatGain } from './BeatGain.ts'

/** Eight signs to a beat: what sounds and what doesn't. */
const patterns = [
  'xxxx----',
  'xx--',
  'x-',
  'xx--xx--xxxxxx--xxxxxx--xx------',
  'xxx-x-xx-x-xxx--x-x-xxxx--xx-x--',
  'x-x-x-xx----xxxxx-x-x-xxx---x-x-',
] as const
const signsPerBeat = 8

export const slicer = controlledEffect(
  'slicerfx',
  {
    pattern: [0, patterns.length - 1, 0],
    depth: [0, 1, 1],
    attack: [0.001, 0.3, 0.005],
    release: [0.001, 0.3, 0.005],
  },
  ({ pattern, depth, attack, release }, clock) => {
    const gate = new BeatGain(clock, (place) => {
      const signs = patterns[pattern.choice] ?? patterns[0]
      // Beat 2.3 gives sign 18, which is 2 in a pattern of eight. Before beat 0 the remainder can
      // be negative, so the length is added below: -1 becomes 7.
      const sign = Math.floor((place[0] as number) * signsPerBeat) % signs.length
      place[0] = signs.charAt((sign + signs.length) % signs.length) === 'x' ? 1 : 0
    })
    return inSeries([gate], () => {
      gate.depth = depth.value
      gate.rise = attack.value
      gate.fall = release.value
    })
  },
)
