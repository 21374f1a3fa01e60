import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { lowPass, normalize } from './shaping.ts'

/** What the force of a stroke changes besides the loudness. */
export interface Touch {
  /** Decibels that the softest stroke lacks in its upper partials. */
  readonly colour: number
  /** Decibels that it lacks there further in its first moment. */
  readonly attack: number
  /** How much the hardest stroke overdrives what picks the sound up; that fades with the note. */
  readonly bark: number
  /** Share of the highest peak that the upper modes of a tine have at the hardest stroke. */
  readonly chime?: number
}

/** A rod that is held at one end swings at these multiples of its lowest frequency too, and dies in so many seconds. */
const modes = [
  { multiple: 6.267, share: 1, decay: 0.11 },
  { multiple: 17.55, share: 0.3, decay: 0.045 },
] as const
/** Hertz above which a pickup takes in nothing of them. */
const highestMode = 9000

const chimeAt = (seconds: number, frequency: number) =>
  modes.reduce((sum, { multiple, share, decay }) => {
    const own = multiple * frequency
    return own > highestMode
      ? sum
      : sum + share * Math.exp(-seconds / decay) * Math.sin(2 * Math.PI * own * seconds)
  }, 0)

/** Seconds of a stroke's first moment. */
const moment = 0.045
/** Seconds that the softest touch takes to reach the string. */
const softest = 0.005

/** A sound that was recorded at one strength, struck with a force from 0 to 1. */
export function strikeWith(
  force: number,
  sound: BufferAudioBlob,
  frequency: number,
  { colour, attack, bark, chime = 0 }: Touch,
): BufferAudioBlob {
  const { channels, sampleRate } = normalize(sound, 1)
  const border = Math.min(Math.max(2.5 * frequency, 220), 2500)
  const rise = (1 - force) * softest * sampleRate
  const drive = 0.05 + bark * force ** 2
  const rest = Math.tanh(0.4 * drive)
  const strike = (samples: Float32Array) => {
    const pressed = samples.map((sample) => (Math.tanh(drive * (sample + 0.4)) - rest) / drive)
    const low = lowPass(lowPass(pressed, border, sampleRate), border, sampleRate)
    return low.map((sample, i) => {
      const lacks = (1 - force) * (colour + attack * Math.exp(-i / sampleRate / moment))
      const high = (pressed[i] as number) - sample
      const rings = chime * force * chimeAt(i / sampleRate, frequency)
      return (sample + high * 10 ** (-lacks / 20) + rings) * Math.min(1, (i + 1) / (rise + 1))
    })
  }
  return new BufferAudioBlob(channels.map(strike), sampleRate)
}
