import { noise } from '../drumMachine.ts'
import { frequencyOf } from '../singing.ts'
import { type Speech, speechRate } from '../speaking.ts'

/** How a mouth stands for a moment: what it lets pass of the breath behind it. */
interface Shape {
  /** Reflections at the steps of the throat, from the lips down. */
  readonly reflections: Float64Array
  readonly level: number
}

const steps = 18
const hop = 80
const heard = 400
/** How much of each sample the next one repeats: a voice is darker than what the mouth does to it, a whisper less so. */
const voiced = 0.95
export const breathed = 0.55

/** The shapes that a mouth takes while it speaks, one for each `hop` of samples. */
function shapesOf({ samples }: Speech): readonly Shape[] {
  const bright = samples.map((sample, i) => sample - voiced * (samples[i - 1] ?? 0))
  return Array.from({ length: Math.ceil(samples.length / hop) }, (_, place) => {
    const start = place * hop - heard / 2
    const seen = Float64Array.from(
      { length: heard },
      (_, i) => (bright[start + i] ?? 0) * (0.5 - 0.5 * Math.cos((2 * Math.PI * i) / heard)),
    )
    return shapeOf(seen)
  })
}

function shapeOf(seen: Float64Array): Shape {
  const alike = Array.from({ length: steps + 1 }, (_, lag) =>
    seen.reduce((sum, sample, i) => sum + sample * (seen[i - lag] ?? 0), 0),
  )
  const reflections = new Float64Array(steps)
  let rest = (alike[0] as number) * 1.0001 + 1e-9
  let expected = [1]
  for (let step = 0; step < steps; step++) {
    const missed = expected.reduce((sum, weight, i) => sum + weight * (alike[step + 1 - i] as number), 0)
    const reflection = -missed / rest
    const longer = [...expected, 0]
    expected = longer.map((weight, i) => weight + reflection * (longer[step + 1 - i] as number))
    reflections[step] = reflection
    rest *= 1 - reflection * reflection
  }
  return { reflections, level: Math.sqrt(rest / (0.375 * heard)) }
}

/** Breath, whatever it is made of, through a mouth that at each second stands as it did at some second of the speech. */
export function throughMouth(
  breath: Float32Array,
  speech: Speech,
  spokenAt: (second: number) => number,
  darkness = voiced,
): Float32Array {
  const shapes = shapesOf(speech)
  const echoes = new Float64Array(steps + 1)
  let before = 0
  return breath.map((sample, i) => {
    const place = (spokenAt(i / speechRate) * speechRate) / hop
    const first = shapes[Math.floor(place)]
    const second = shapes[Math.floor(place) + 1]
    if (!first || !second) return 0
    const share = place - Math.floor(place)
    let wave = sample * (first.level * (1 - share) + second.level * share)
    for (let step = steps - 1; step >= 0; step--) {
      const reflection =
        (first.reflections[step] as number) * (1 - share) + (second.reflections[step] as number) * share
      wave -= reflection * (echoes[step] as number)
      echoes[step + 1] = (echoes[step] as number) + reflection * wave
    }
    echoes[0] = wave
    before = wave + darkness * before
    return before
  })
}

export function whisper(frames: number, seed: number): Float32Array {
  const random = noise(seed)
  return Float32Array.from({ length: frames }, () => 1.7 * random())
}

const voicesOfPitch = 3
/** Cents between the voices of one pitch, and how far each wanders. */
const apart = 9
const wandering = 7
const highest = 7600
/** How much of it is heard beside the voices. */
const breath = 0.25

/** Several voices on each pitch, none quite like another. */
export function choir(pitches: readonly number[], frames: number, seed: number): Float32Array {
  const random = noise(seed)
  const sum = new Float32Array(frames)
  for (const pitch of pitches)
    for (let voice = 0; voice < voicesOfPitch; voice++) {
      const off = apart * (voice - (voicesOfPitch - 1) / 2) + 3 * random()
      const frequency = frequencyOf(pitch + off / 100)
      const partials = Math.floor(highest / frequency)
      const [speed, start] = [4.6 + random(), Math.PI * random()]
      let phase = Math.PI * (1 + random())
      for (let i = 0; i < frames; i++) {
        const sway = Math.sin((2 * Math.PI * speed * i) / speechRate + start)
        phase += (2 * Math.PI * frequency * (1 + (wandering / 1731) * sway)) / speechRate
        if (phase > 2 * Math.PI) phase -= 2 * Math.PI
        const half = Math.sin(phase / 2)
        const pulse = Math.abs(half) < 1e-6 ? partials : Math.sin((partials + 0.5) * phase) / (2 * half) - 0.5
        sum[i] = (sum[i] as number) + pulse / Math.sqrt(partials / 2)
      }
    }
  const level = 1 / Math.sqrt(pitches.length * voicesOfPitch)
  return sum.map((sample) => sample * level + breath * random())
}
