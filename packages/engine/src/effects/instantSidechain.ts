import { BeatGain } from './BeatGain.ts'
import { controlledEffect } from './controlledEffect.ts'
import { inSeries } from './inSeries.ts'

/** A time is a share of a whole note. */
const beatsPerWhole = 4
/** Seconds of what would be a jump. It is over when the beat comes, so that a bass drum has the room to itself. */
const edge = 0.005
/** A thirty-second note. */
const shortest = 1 / 32

const lastCurve = 5

/** How far the sound is back at each place of the time, from 0 to 1. In a table, the curves would leave waste behind. */
function backAt(place: number, curve: number): number {
  switch (curve) {
    case 0:
      return Math.min(1, place / 0.35)
    case 1:
      return Math.min(1, place / 0.65)
    case 2:
      return place < 0.5 ? 0 : 1
    case 3:
      return place
    case 4:
      return 1 - place
    default:
      return 1 - Math.abs(2 * place - 1)
  }
}

/** Ducks in time with the beat, as a compressor does that listens to a bass drum. */
export const instantSidechain = controlledEffect(
  'instantsidechainfx',
  { strength: [0, 1, 1], duration: [0, 1, 0.25], curve: [0, lastCurve, 0], shift: [0, 1, 0] },
  ({ strength, duration, curve, shift }, clock) => {
    const gain = new BeatGain(clock, (place) => {
      const time = (place[0] as number) / (beatsPerWhole * Math.max(shortest, duration.goal)) - shift.value
      place[0] = backAt(time - Math.floor(time), curve.choice)
    })
    gain.ahead = edge
    gain.rise = edge
    gain.fall = edge
    return inSeries([gain], () => {
      gain.depth = strength.value
    })
  },
)
