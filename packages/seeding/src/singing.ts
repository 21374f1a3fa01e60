import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { noise } from './drumMachine.ts'
import { type Speaker, type Speech, speak, speechRate } from './speaking.ts'

/** One syllable; its vowel begins on the beat. */
export interface SungNote {
  readonly beat: number
  readonly length: number
  /** MIDI pitch. */
  readonly pitch: number
}

interface Song {
  /** Words of one syllable each, as many as there are notes. */
  readonly text: string
  readonly notes: readonly SungNote[]
  readonly tempo: number
  readonly beats: number
  readonly speaker: Speaker
  /** Semitones that swell and sink while a note is held. */
  readonly vibrato?: number
}

export const frequencyOf = (pitch: number) => 440 * 2 ** ((pitch - 69) / 12)
export const vowel = /^(aa|ae|ah|ao|aw|ax|ay|eh|er|ey|ih|iy|ow|oy|uh|uw)$/
/** Seconds in which one note slides to the next, and from which on a held one swings. */
const slide = 0.07
const calm = 0.28
const vibratoRate = 5.4
const breathIn = 0.03
/** Periods of the voice within which a pulse comes, unless it is breath. */
const breathless = 1.6
const breathOut = 0.11
const upsampling = 3
export const sungRate = speechRate * upsampling

export async function sing(song: Song): Promise<BufferAudioBlob> {
  const { notes, speaker, text } = song
  const middle = notes.reduce((sum, { pitch }) => sum + pitch, 0) / notes.length
  const spokenAt = frequencyOf(middle)
  const speech = await speak(text, speaker, spokenAt, 1.25)
  return new BufferAudioBlob([withAir(setToMelody(speech, spokenAt, song))], sungRate)
}

interface Anchor {
  /** Seconds of the song and of the speech that belong together. */
  readonly sung: number
  readonly spoken: number
}

/** Vowels begin with their notes and fill them; consonants keep their own time. */
function align({ phones }: Speech, { notes, tempo, text }: Song): Anchor[] {
  const beat = 60 / tempo
  const vowels = phones.flatMap(({ name, end }, i) =>
    vowel.test(name) ? [{ start: phones[i - 1]?.end ?? 0, end }] : [],
  )
  if (vowels.length !== notes.length) throw new Error(`${vowels.length} vowels in "${text}"`)
  return notes.flatMap((note, i): Anchor[] => {
    const { start, end } = vowels[i] as { start: number; end: number }
    const next = vowels[i + 1]
    const begins = note.beat * beat
    const consonants = next ? next.start - end : 0
    const latest = next ? (notes[i + 1] as SungNote).beat * beat - consonants : Number.POSITIVE_INFINITY
    const ends = Math.max(begins + 0.05, Math.min(begins + note.length * beat, latest))
    // The mouth opens and closes as fast as ever; only what lies between is held.
    const moving = 0.35 * Math.min(end - start, ends - begins)
    return [
      { sung: begins, spoken: start },
      { sung: begins + moving, spoken: start + moving },
      { sung: ends - moving, spoken: end - moving },
      { sung: ends, spoken: end },
    ]
  })
}

interface Place {
  /** Seconds of the speech. */
  readonly spoken: number
  readonly level: number
}

/** What sounds at a second of the song: straight between anchors, at the speech's own pace before and behind. */
function placeAt(anchors: readonly Anchor[], time: number): Place {
  const next = anchors.findIndex(({ sung }) => sung > time)
  const after = anchors[next]
  const before = anchors[next < 0 ? anchors.length - 1 : next - 1]
  if (!before) return { spoken: after ? after.spoken - (after.sung - time) : time, level: 1 }
  if (!after) return { spoken: before.spoken + time - before.sung, level: 1 }
  const [sungSpan, spokenSpan] = [after.sung - before.sung, after.spoken - before.spoken]
  const isRest = anchors.indexOf(before) % 4 === 3 && sungSpan > spokenSpan + 0.06
  if (!isRest) return { spoken: before.spoken + ((time - before.sung) / sungSpan) * spokenSpan, level: 1 }
  // The vowel dies away; what leads to the next one comes just before it.
  const leads = time > after.sung - Math.max(spokenSpan, breathIn)
  const level = leads
    ? 1 - (after.sung - time) / Math.max(spokenSpan, breathIn)
    : 1 - (time - before.sung) / breathOut
  return {
    spoken: leads ? after.spoken - Math.min(spokenSpan, after.sung - time) : before.spoken,
    level: spokenSpan > breathIn && leads ? 1 : Math.max(0, level),
  }
}

function pitchAt({ notes, tempo, vibrato = 0.3 }: Song, time: number): number {
  const beat = 60 / tempo
  const index = Math.max(
    0,
    notes.findLastIndex((note) => note.beat * beat - slide / 2 <= time),
  )
  const note = notes[index] as SungNote
  const since = time - note.beat * beat
  const former = notes[index - 1]?.pitch ?? note.pitch - 1
  const arrived = Math.min(1, Math.max(0, since / slide + 0.5))
  const swing =
    vibrato * Math.min(1, Math.max(0, (since - calm) / 0.4)) * Math.sin(2 * Math.PI * vibratoRate * since)
  return former + (note.pitch - former) * (arrived * arrived * (3 - 2 * arrived)) + swing
}

/**
 * Takes the speech apart into its single pulses and puts them together again at the melody's distances: the pitch
 * changes, the mouth that shapes it doesn't.
 */
function setToMelody(speech: Speech, spokenAt: number, song: Song): Float32Array {
  const { samples, phones } = speech
  const anchors = align(speech, song)
  const sung = new Float32Array(Math.ceil(((song.beats * 60) / song.tempo) * speechRate))
  const pulses = findPulses(samples, spokenAt)
  const random = noise(11)
  const period = speechRate / spokenAt
  const lastSound = phones.findLast(({ name }) => name !== 'pau')?.end ?? 0
  for (let time = 0; time < sung.length / speechRate; ) {
    const frequency = frequencyOf(pitchAt(song, time) + 0.05 * random())
    time += 1 / frequency
    const { spoken, level } = placeAt(anchors, time)
    const place = spoken * speechRate
    if (!(place > 0 && place < lastSound * speechRate && level > 0)) continue
    const width = speechRate / frequency
    const [first, second] = around(pulses, place)
    // What has no pulse near by is breath, which would hum if it came back each time.
    if (second - first > breathless * period) {
      addGrain(samples, place + random() * period, sung, time * speechRate, width, level)
      continue
    }
    const share = (place - first) / (second - first)
    const voiced = level * Math.sqrt(spokenAt / frequency) * (1 + 0.03 * random())
    const voicedWidth = Math.max(period, width)
    addGrain(samples, first, sung, time * speechRate, voicedWidth, voiced * (1 - share))
    addGrain(samples, second, sung, time * speechRate, voicedWidth, voiced * share)
  }
  return sung
}

function addGrain(
  from: Float32Array,
  at: number,
  to: Float32Array,
  centre: number,
  width: number,
  level: number,
) {
  const start = Math.ceil(centre - width)
  for (let i = Math.max(0, start); i < Math.min(to.length, centre + width); i++) {
    const place = at + i - centre
    const whole = Math.floor(place)
    const share = place - whole
    const sample = (from[whole] ?? 0) * (1 - share) + (from[whole + 1] ?? 0) * share
    to[i] = (to[i] as number) + level * sample * 0.5 * (1 + Math.cos((Math.PI * (i - centre)) / width))
  }
}

/** Where the voice's own frequency has its crests. */
export function findPulses(samples: Float32Array, frequency: number): number[] {
  const period = speechRate / frequency
  const half = Math.round(period / 2)
  const hum = samples.map((_, i) => {
    let sum = 0
    for (let j = -half; j <= half; j++) sum += (samples[i + j] ?? 0) * (1 + Math.cos((Math.PI * j) / half))
    return sum / (2 * half)
  })
  const loudest = hum.reduce((max, x) => Math.max(max, Math.abs(x)), 0)
  const pulses: number[] = []
  for (let i = half; i < hum.length - half; i++) {
    const crest = hum[i] as number
    if (crest < 0.04 * loudest) continue
    let isHighest = true
    for (let j = i - half; j <= i + half && isHighest; j++) isHighest = (hum[j] as number) <= crest
    if (isHighest) pulses.push(i)
  }
  return withMissing(pulses, period)
}

/** A held vowel may rest for long on a place where a single pulse had no crest of its own. */
const withMissing = (pulses: readonly number[], period: number): number[] =>
  pulses.flatMap((pulse, i) => {
    const gap = pulse - (pulses[i - 1] ?? pulse)
    return gap > breathless * period && gap < 2.5 * period ? [pulse - gap / 2, pulse] : [pulse]
  })

/** The pulses before and behind a place; infinitely far away where there are none. */
function around(pulses: readonly number[], place: number): readonly [number, number] {
  let [low, high] = [-1, pulses.length]
  while (high - low > 1) {
    const middle = (low + high) >> 1
    if ((pulses[middle] as number) <= place) low = middle
    else high = middle
  }
  return [pulses[low] ?? Number.NEGATIVE_INFINITY, pulses[high] ?? Number.POSITIVE_INFINITY]
}

/** Three times the sample rate, with the air above 8 kHz that speech lacks. */
export function withAir(speech: Float32Array): Float32Array {
  const taps = 48
  const cutoff = 7600 / sungRate
  const kernel = Array.from({ length: 2 * taps + 1 }, (_, i) => {
    const x = i - taps
    const sinc = x === 0 ? 2 * cutoff : Math.sin(2 * Math.PI * cutoff * x) / (Math.PI * x)
    return upsampling * sinc * (0.5 + 0.5 * Math.cos((Math.PI * x) / (taps + 1)))
  })
  const smooth = Float32Array.from({ length: speech.length * upsampling }, (_, i) => {
    let sum = 0
    for (let j = Math.ceil((i - taps) / upsampling); j <= (i + taps) / upsampling; j++)
      sum += (speech[j] ?? 0) * (kernel[i - j * upsampling + taps] as number)
    return sum
  })
  const highest = highpass(smooth, 4200 / sungRate)
  const shifted = highest.map((x, i) => x * 2 * Math.cos((2 * Math.PI * 4600 * i) / sungRate))
  const air = highpass(highpass(shifted, 8000 / sungRate), 8000 / sungRate)
  return smooth.map((x, i) => x + 0.5 * (air[i] as number))
}

/** Two poles without resonance; the frequency is a share of the sample rate. */
function highpass(samples: Float32Array, frequency: number): Float32Array {
  const g = Math.tan(Math.PI * frequency)
  let [a, b] = [0, 0]
  return samples.map((input) => {
    const high = (input - (Math.SQRT2 + g) * a - b) / (1 + g * (g + Math.SQRT2))
    const band = g * high + a
    const low = g * band + b
    a = g * high + band
    b = g * band + low
    return high
  })
}
