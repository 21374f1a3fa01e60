import { strengthSpread } from '@quavella/korvane_flat/strengthSpread'

/** By how much strokes differ at most: decibels, decibels above the filter's frequency, and cents. */
interface Freedom {
  readonly level: number
  readonly colour: number
  readonly cents: number
}

const freedoms = {
  drum: { level: 1.3, colour: 2, cents: 9 },
  /** No finger or hammer meets a string twice at the same place. Chords have to stay in tune. */
  struck: { level: 0.4, colour: 1.4, cents: 1.5 },
  /** Whoever bows or blows it listens. */
  held: { level: 0.4, colour: 0.8, cents: 0 },
} as const satisfies Record<string, Freedom>
/** How a note sounds: to its end, until it has died away, or as long as one plays. */
export type Sounding = keyof typeof freedoms

/** From this many decibels of colour between soft and hard on, an instrument answers the hand in full. */
const fullTouch = 9

const leastStrength = 0.01

const ticksPerBeat = 96

/**
 * What makes a stroke unlike the one before it, as no hand strikes twice the same. All of it follows from the place in
 * the song, so that everybody hears the same, and a mix too.
 */
export class Stroke {
  /** Decibels. */
  level = 0
  colour = 0
  cents = 0
  /** The velocity whose recordings sound. */
  strength = 0
  private played = 0
  private state = 0

  /**
   * `touch` is how many decibels of colour lie between soft and hard: machines have few. Without a `beat` somebody plays
   * right now.
   */
  strike(beat: number | undefined, pitch: number, velocity: number, touch: number, sounding: Sounding): void {
    const place = beat === undefined ? ++this.played : Math.round(beat * ticksPerBeat)
    this.state = Math.imul(place, 0x9e3779b1) ^ Math.imul(Math.round(pitch) + 1, 0x85ebca6b)
    const share = Math.min(touch / fullTouch, 1)
    const { level, colour, cents } = freedoms[sounding]
    const force = this.draw()
    this.level = share * level * force
    this.colour = share * colour * this.draw()
    this.cents = share * cents * this.draw()
    const strength = velocity + strengthSpread * force
    this.strength =
      sounding === 'drum' && velocity > 0 ? Math.min(Math.max(strength, leastStrength), 1) : velocity
  }

  /** From -1 to 1. */
  private draw(): number {
    this.state = (this.state + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.state ^ (this.state >>> 15), this.state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 31 - 1
  }
}
