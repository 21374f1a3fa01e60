import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { frequencyOf, sing, sungRate, vowel, withAir } from '../singing.ts'
import { type Speaker, type Speech, speak, speechRate } from '../speaking.ts'
import { breathed, choir, throughMouth, whisper } from './mouth.ts'
import type { Voice } from './voiceLoops.ts'

interface Uttered {
  readonly word: string
  readonly beat: number
  readonly pitches: readonly number[]
  readonly beats: number
  readonly isSoft: boolean
  readonly isBackwards: boolean
  /** Among those of its voice. */
  readonly place: number
}

function read(text: string): Uttered[] {
  return text.split(',').map((part, place) => {
    const [written = '', beat, pitches = '', beats] = part.trim().split(/\s+/)
    const isSoft = written.startsWith('~')
    const isBackwards = written.startsWith('<')
    return {
      word: written.replace(/^[~<]/, ''),
      beat: Number(beat),
      pitches: pitches === '-' ? [] : pitches.split('+').map(Number),
      beats: Number(beats),
      isSoft,
      isBackwards,
      place,
    }
  })
}

interface Part {
  /** Both sides, at the rate of sung sounds. */
  readonly sides: readonly [Float32Array, Float32Array]
  /** Seconds that sound before the beat. */
  readonly lead: number
}

type Make = (uttered: Uttered, voice: Voice, seconds: number) => Promise<Part>

const softness = -8
/** Seconds that voices may ring on. */
const ringing = 1.5

/** Where each speaker's voice sits best, as a MIDI pitch. */
const middles: Readonly<Record<Speaker, number>> = { slt: 59, rms: 48 }
const sampleStart = 0.3
const sampled = new Map<string, Promise<Float32Array>>()

/** A long syllable on the speaker's own pitch, from the vowel on. */
function sample(word: string, speaker: Speaker): Promise<Float32Array> {
  const key = `${speaker} ${word}`
  const made =
    sampled.get(key) ??
    sing({
      text: word,
      speaker,
      notes: [{ beat: sampleStart, length: 1.6, pitch: middles[speaker] }],
      tempo: 60,
      beats: 2.2,
      vibrato: 0.04,
    }).then(({ channels }) => (channels[0] as Float32Array).subarray(Math.round(sampleStart * sungRate)))
  sampled.set(key, made)
  return made
}

/** Seconds in which a chop reaches its pitch, and in which it begins and ends. */
const glide = 0.045
const [opening, closing] = [0.003, 0.03]
/** The copies on the two sides: cents off, and seconds late. */
const copies = [
  { cents: -9, late: 0.011 },
  { cents: 8, late: 0.017 },
] as const

/** Plays a syllable faster or slower, as a sampler does, so that the mouth grows and shrinks with the pitch. */
const chop: Make = async ({ word, pitches, isBackwards }, { speaker }, seconds) => {
  const source = await sample(word, speaker)
  const frames = Math.round((seconds + 0.02) * sungRate)
  const play = (cents: number, late: number) => {
    const speed = 2 ** (((pitches[0] as number) + cents / 100 - middles[speaker]) / 12)
    let at = 0
    const played = Float32Array.from({ length: frames }, (_, i) => {
      const time = i / sungRate - late
      if (time < 0) return 0
      at += speed * (1 - 0.06 * Math.exp((-3 * time) / glide))
      const whole = Math.floor(at)
      const share = at - whole
      const heard = (source[whole] ?? 0) * (1 - share) + (source[whole + 1] ?? 0) * share
      return heard * Math.min(1, time / opening, (frames - 1 - i) / sungRate / closing)
    })
    return isBackwards ? played.reverse() : played
  }
  const middle = play(0, 0)
  const side = ({ cents, late }: (typeof copies)[number]) => {
    const copy = play(cents, late)
    return middle.map((sample, i) => sample + 0.6 * (copy[i] as number))
  }
  return { sides: [side(copies[0]), side(copies[1])], lead: 0 }
}

interface Syllable {
  readonly speech: Speech
  /** Seconds at which the word and its vowel begin, and at which the vowel ends. */
  readonly start: number
  readonly vowelStart: number
  readonly vowelEnd: number
}

async function pronounce(word: string, speaker: Speaker, slowness: number): Promise<Syllable> {
  const speech = await speak(word, speaker, frequencyOf(middles[speaker]), slowness)
  const { phones } = speech
  const [first, open] = [
    ({ name }: { name: string }) => name !== 'pau',
    ({ name }: { name: string }) => vowel.test(name),
  ]
  const startOf = (index: number) => phones[index - 1]?.end ?? 0
  const place = phones.findIndex(open)
  if (place < 0) throw new Error(`"${word}" has no vowel`)
  return {
    speech,
    start: startOf(phones.findIndex(first)),
    vowelStart: startOf(place),
    vowelEnd: phones[place]?.end ?? 0,
  }
}

/** Seconds in which held voices fall silent, those that come fast sooner. */
const releaseAfter = (attack: number) => Math.min(0.25, 0.05 + 3 * attack)
/** How much each side hears of the other. */
const together = 0.35

/** A choir on all the pitches, whose mouths open like the speaker's and then move a little. */
const hold: Make = async ({ word, pitches, place }, { speaker, attack = 0.03 }, seconds) => {
  const { speech, start, vowelStart, vowelEnd } = await pronounce(word, speaker, 1.8)
  const lead = vowelStart - start
  const release = releaseAfter(attack)
  const frames = Math.round((lead + seconds + release) * speechRate)
  const length = vowelEnd - vowelStart
  const spokenAt = (second: number) => {
    const since = second - lead
    if (since < 0.4 * length) return vowelStart + since
    return vowelStart + (0.4 + 0.06 * Math.sin(4 * (since - 0.4 * length))) * length
  }
  const side = (seed: number) =>
    withAir(
      throughMouth(choir(pitches, frames, seed), speech, spokenAt).map((sample, i) => {
        const since = i / speechRate - lead
        const left = (frames - i) / speechRate
        return sample * Math.min(1, (since + lead) / (attack + lead)) * Math.min(1, left / release) ** 2
      }),
    )
  const [left, right] = [side(2 * place + 31), side(2 * place + 32)]
  const blend = (near: Float32Array, far: Float32Array) =>
    near.map((sample, i) => sample + together * (far[i] as number))
  return { sides: [blend(left, right), blend(right, left)], lead }
}

/** Words without a voice, turn by turn from the left and the right. */
const breathe: Make = async ({ word, place, isBackwards }, { speaker }) => {
  const { speech, start, vowelStart } = await pronounce(word, speaker, 1)
  const frames = speech.samples.length - Math.round(start * speechRate)
  const breath = throughMouth(whisper(frames, place + 77), speech, (second) => start + second, breathed)
  const heard = withAir(isBackwards ? breath.reverse() : breath)
  // A whisper is heard from near by.
  const [near, far] = [6, 3]
  const left = place % 2 === 0 ? near : far
  return {
    sides: [heard.map((x) => x * left), heard.map((x) => x * (near + far - left))],
    lead: isBackwards ? 0 : Math.min(0.02, vowelStart - start),
  }
}

const manners: Readonly<Record<Voice['manner'], Make>> = { chopped: chop, held: hold, whispered: breathe }

/** What a kick on the beat leaves of whatever gives way to it. */
const besideKick = (beat: number) => 1 - 0.85 * Math.exp(-5 * (beat - Math.floor(beat)))

/** Everything that the voices do, from `lead` beats before the first one on. */
export async function playVoices(
  voices: readonly Voice[],
  { tempo, beats, lead }: { tempo: number; beats: number; lead: number },
): Promise<BufferAudioBlob> {
  const beat = 60 / tempo
  const take = BufferAudioBlob.create(Math.ceil(((lead + beats) * beat + ringing) * sungRate), 2, sungRate)
  for (const voice of voices)
    for (const uttered of read(voice.text)) {
      const { sides, lead: before } = await manners[voice.manner](uttered, voice, uttered.beats * beat)
      const gain = 10 ** (((voice.volume ?? 0) + (uttered.isSoft ? softness : 0)) / 20)
      const start = Math.round(((uttered.beat + lead) * beat - before) * sungRate)
      sides.forEach((side, index) => {
        const target = take.channels[index] as Float32Array
        side.forEach((sample, i) => {
          const at = i + start
          const level = voice.pumps ? gain * besideKick(at / sungRate / beat) : gain
          if (at >= 0 && at < target.length) target[at] = (target[at] as number) + level * sample
        })
      })
    }
  return take
}
