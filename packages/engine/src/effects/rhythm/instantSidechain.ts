import { controlledEffect } from '../controlledEffect.ts'
import { inSeries } from '../inSeries.ts'
import { BeatGain } from './BeatGain.ts'

/** A time is a share of a whole note. */
const beatsPerWhole = 4
/** Seconds of what would be a jump. It is over when the beat comes, so that a bass drum has the room to itself. */
const edge = 0.005
/** A thirty-second note. */
const shortest = 1 / 32
const lastCurve = 5

/**
 * Finds a share of the time in `place`, and puts there how far the sound is back by then, from 0 to 1. In a table, the
 * curves would leave waste behind.
 */
function comeBack(place: Float64Array, curve: number): void {
  const share = place[0] as number
  if (curve === 0) place[0] = Math.min(1, share / 0.35)
  else if (curve === 1) place[0] = Math.min(1, share / 0.65)
  else if (curve === 2) place[0] = share < 0.5 ? 0 : 1
  // Curve 3 is the share as it stands.
  else if (curve === 4) place[0] = 1 - share
  else if (curve === lastCurve) place[0] = 1 - Math.abs(2 * share - 1)
}

/** Ducks in time with the beat, as a compressor does that listens to a bass drum. */
export const instantSidechain = controlledEffect(
  'instantsidechainfx',
  { strength: [0, 1, 1], duration: [0, 1, 0.25], curve: [0, lastCurve, 0], shift: [0, 1, 0] },
  ({ strength, duration, curve, shift }, clock) => {
    const gain = new BeatGain(clock, (place) => {
      const time = (place[0] as number) / (beatsPerWhole * Math.max(shortest, duration.goal)) - shift.value
      place[0] = time - Math.floor(time)
      comeBack(place, curve.choice)
    })
    gain.ahead = edge
    gain.rise = edge
    gain.fall = edge
    return inSeries([gain], () => {
      gain.depth = strength.value
    })
  },
)
