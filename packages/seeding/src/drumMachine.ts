import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'

/** Drums that no one recorded: oscillators and noise that fall silent by themselves, as in the machines of old. */
const sampleRate = 44100

type Signal = (seconds: number) => number

const render = (seconds: number, ...sides: readonly Signal[]): BufferAudioBlob =>
  new BufferAudioBlob(
    sides.map((signal) =>
      Float32Array.from({ length: Math.round(seconds * sampleRate) }, (_, i) => {
        // The last moments fade, whatever the decay has left.
        const rest = seconds - i / sampleRate
        return signal(i / sampleRate) * Math.min(1, rest / 0.02)
      }),
    ),
    sampleRate,
  )

const fall = (seconds: number, decay: number) => Math.exp(-seconds / decay)
const rise = (seconds: number, attack: number) => Math.min(1, seconds / attack)

/** The same noise for the same seed, from -1 to 1. */
export function noise(seed: number): () => number {
  let state = (seed * 2654435761 + 1) >>> 0
  return () => {
    state ^= state << 13
    state ^= state >>> 17
    state ^= state << 5
    state >>>= 0
    return state / 2 ** 31 - 1
  }
}

/** A filter that is asked for its output sample by sample. */
function filter(frequency: number, q: number, output: 'low' | 'band' | 'high'): (input: number) => number {
  const g = Math.tan((Math.PI * frequency) / sampleRate)
  const damping = 1 / q
  let [a, b] = [0, 0]
  return (input) => {
    const high = (input - (damping + g) * a - b) / (1 + g * (g + damping))
    const band = g * high + a
    const low = g * band + b
    a = g * high + band
    b = g * band + low
    return { low, band, high }[output]
  }
}

/** Circuits of old play little above it, and what noise has there hisses in every mix. */
const ceiling = 10_000

function softened(signal: Signal): Signal {
  const low = filter(ceiling, 0.7, 'low')
  return (seconds) => low(signal(seconds))
}

/** A sine whose pitch falls from `from` to `to` hertz. */
function fallingTone(from: number, to: number, sweep: number): Signal {
  let phase = 0
  return (seconds) => {
    phase += (to + (from - to) * fall(seconds, sweep)) / sampleRate
    return Math.sin(2 * Math.PI * phase)
  }
}

interface Kick {
  readonly from?: number
  readonly to?: number
  readonly sweep?: number
  readonly decay?: number
  readonly click?: number
  readonly drive?: number
}

export function kick({ from = 220, to = 50, sweep = 0.03, decay = 0.25, click = 0.3, drive = 1 }: Kick) {
  const tone = fallingTone(from, to, sweep)
  const beater = filter(3200, 0.8, 'band')
  const grain = noise(1)
  return render(decay * 5, (t) => {
    const body = tone(t) * rise(t, 0.001) * fall(t, decay)
    return Math.tanh(drive * body) / Math.tanh(drive) + click * beater(grain()) * fall(t, 0.004)
  })
}

interface Snare {
  readonly pitch?: number
  readonly decay?: number
  readonly rattle?: number
  readonly rattleDecay?: number
  readonly colour?: number
}

export function snare({ pitch = 185, decay = 0.09, rattle = 0.8, rattleDecay = 0.13, colour = 1800 }: Snare) {
  const low = fallingTone(pitch * 1.6, pitch, 0.012)
  const high = fallingTone(pitch * 2.4, pitch * 1.78, 0.01)
  const bright = filter(colour, 0.7, 'high')
  const grain = softened(noise(2))
  return render(Math.max(decay, rattleDecay) * 5, (t) => {
    const skin = (low(t) + 0.6 * high(t)) * fall(t, decay)
    return Math.tanh(0.9 * (skin + rattle * 1.9 * bright(grain(t)) * fall(t, rattleDecay))) * rise(t, 0.0008)
  })
}

/** Several hands, not quite together, and the room behind them. */
export function clap({ decay = 0.12, colour = 1250 }: { decay?: number; colour?: number }) {
  const side = (seed: number, late: number): Signal => {
    const hands = [0, 0.0095 + late, 0.0205, 0.031 - late]
    const grain = noise(seed)
    const band = filter(colour, 1.1, 'band')
    const edge = filter(700, 0.7, 'high')
    return (t) => {
      const last = hands.findLast((start) => t >= start) ?? 0
      const level = fall(t - last, last === hands[3] ? decay : 0.0045)
      return 2.2 * edge(band(grain())) * level
    }
  }
  return render(decay * 5 + 0.03, side(3, 0), side(4, 0.0015))
}

/** Six square waves that fit together as badly as a sheet of metal. */
function metal(pitch: number): Signal {
  const ratios = [1, 1.483, 1.8, 2.546, 2.63, 3.897]
  return (t) =>
    ratios.reduce((sum, ratio) => sum + (((t * pitch * ratio) % 1) * 2 < 1 ? 1 : -1), 0) / ratios.length
}

export interface Cymbal {
  readonly pitch?: number
  readonly decay?: number
  readonly colour?: number
  /** The share of noise in it. */
  readonly air?: number
}

export function cymbal({ pitch = 420, decay = 0.05, colour = 7500, air = 0.35 }: Cymbal) {
  const side = (seed: number): Signal => {
    const plate = metal(pitch)
    const grain = noise(seed)
    const [first, second] = [filter(colour, 0.8, 'high'), filter(colour, 0.9, 'high')]
    const struck = softened((t) => second(first((1 - air) * plate(t) + air * grain())))
    return (t) => struck(t) * (0.7 * fall(t, decay) + 0.3 * fall(t, decay / 4)) * rise(t, 0.0006)
  }
  return decay < 0.2 ? render(decay * 6, side(5)) : render(decay * 5, side(5), side(6))
}

export function tom({ pitch = 110, decay = 0.22 }: { pitch?: number; decay?: number }) {
  const tone = fallingTone(pitch * 1.7, pitch, 0.05)
  const skin = filter(900, 0.8, 'band')
  const grain = noise(7)
  return render(
    decay * 5,
    (t) => (tone(t) * fall(t, decay) + 0.25 * skin(grain()) * fall(t, 0.02)) * rise(t, 0.001),
  )
}

export function rim({ pitch = 1650 }: { pitch?: number }) {
  const [high, low] = [fallingTone(pitch, pitch, 1), fallingTone(pitch * 0.28, pitch * 0.28, 1)]
  return render(
    0.08,
    (t) => Math.tanh(2 * (high(t) * fall(t, 0.006) + 0.7 * low(t) * fall(t, 0.012))) * rise(t, 0.0004),
  )
}

export function cowbell({ pitch = 555, decay = 0.11 }: { pitch?: number; decay?: number }) {
  const band = filter(pitch * 1.6, 1.4, 'band')
  const square = (t: number, frequency: number) => ((t * frequency) % 1 < 0.5 ? 1 : -1)
  return render(
    decay * 5,
    (t) => band(square(t, pitch) + square(t, pitch * 1.48)) * (fall(t, decay) + fall(t, 0.01)),
  )
}

export function shaker({ decay = 0.035 }: { decay?: number }) {
  const grain = softened(noise(8))
  const high = filter(5200, 0.9, 'high')
  return render(decay * 7, (t) => high(grain(t)) * rise(t, 0.018) ** 2 * fall(t, decay))
}

export interface LongBass {
  readonly decay: number
  /** How far its harmonics stand out, which small loudspeakers need. */
  readonly drive: number
  readonly click: number
}

/** The bass drum that became a bass: it is tuned to C1, 65.4 Hz. */
export function longBass({ decay, drive, click }: LongBass) {
  const pitch = 440 * 2 ** ((36 - 69) / 12)
  const tone = fallingTone(pitch * 3.2, pitch, 0.011)
  const beater = filter(2600, 0.8, 'band')
  const grain = noise(9)
  // Uneven bending gives the octave as well as the twelfth.
  const bend = (x: number) => (Math.tanh(drive * (x + 0.22)) - Math.tanh(drive * 0.22)) / Math.tanh(drive)
  const level = filter(12, 0.7, 'high')
  return render(decay * 5, (t) => {
    const body = tone(t) * rise(t, 0.0015) * fall(t, decay)
    return level(bend(body)) + click * beater(grain()) * fall(t, 0.005)
  })
}
