import { strengthSpread } from '@quavella/korvane_flat/strengthSpread'
import { decibelsToGain } from '../dsp/decibels.ts'
import { pitchToFrequency } from '../dsp/pitchToFrequency.ts'

/** One recording and how it is played. Times are seconds of the recording. */
export interface Sample {
  /** Names its audio. */
  readonly file: string
  /** The MIDI pitch that it was played at; without one it sounds the same on every key. */
  readonly root: number | undefined
  readonly gain: number
  /** 0 left, 0.5 centre, 1 right. */
  readonly pan: number
  /** Times the speed. */
  readonly detune: number
  readonly offset: number
  /** 0: to the end. */
  readonly duration: number
  readonly fadeIn: number
  /** Before the end; a loop dies away so many seconds after it was reached. */
  readonly fadeOut: number
  readonly loop: Loop | undefined
  /** Plays to its end, however short the note. */
  readonly oneShot: boolean
}

export interface Loop {
  readonly start: number
  /** 0: the end of the recording. */
  readonly end: number
  /** How long before its end the sound blends into what comes before its start. */
  readonly crossfade: number
  /** The blend keeps the loudness of unlike sounds instead of the level of like ones. */
  readonly evenPower: boolean
}

export interface Zone {
  /** Takes velocities above the first, up to the second. */
  readonly velocities: readonly [above: number, upTo: number]
  /** A note ends those that sound in the same group, as a closed hi-hat does with an open one. */
  readonly group: string | undefined
  readonly sample: Sample
}

/** Its times are added to those of the controls, its sustain level scales theirs. */
interface Envelope {
  readonly attack: number
  readonly decay: number
  readonly sustain: number
  readonly release: number
}

/** The written form, whose numbers are texts. */
interface KeyMapJson {
  readonly samples?: readonly SampleJson[]
  readonly zones?: readonly ZoneJson[]
  readonly envelope?: Readonly<Record<keyof Envelope, string>>
  /** In decibels. */
  readonly volume?: string
  readonly velocitysensibility?: string
}

interface SampleJson {
  readonly name: string
  readonly engineData?: { readonly filePath?: string }
  readonly volume: string
  readonly pan: string
  readonly oneshot: string
  readonly detune: string
  readonly offset: string
  readonly fadeinduration: string
  readonly fadeoutduration: string
  readonly crossfade: string
  readonly crossfadetype: string
  readonly loop?: string
  readonly root?: string
  readonly duration?: string
}

interface ZoneJson {
  readonly key: string
  readonly velocity: string
  readonly group?: string
  readonly sample: string
}

const plain: Envelope = { attack: 0, decay: 0, sustain: 1, release: 0 }

/** Says which recordings sound for a note. */
export class KeyMap {
  readonly gain: number
  readonly envelope: Envelope
  /** Scales how much velocity does. */
  readonly velocitySensibility: number
  private readonly byKey: readonly (readonly Zone[])[]
  private touch = Number.NaN
  private touched: ReadonlyMap<Sample, number> = new Map()

  private constructor({ samples = [], zones = [], envelope, volume, velocitysensibility }: KeyMapJson) {
    this.gain = decibelsToGain(Number(volume ?? 0))
    this.velocitySensibility = Number(velocitysensibility ?? 1)
    this.envelope = envelope
      ? {
          attack: Number(envelope.attack),
          decay: Number(envelope.decay),
          sustain: Number(envelope.sustain),
          release: Number(envelope.release),
        }
      : plain
    const byName = new Map(samples.map((sample) => [sample.name, readSample(sample)]))
    const byKey: Zone[][] = Array.from({ length: 128 }, () => [])
    for (const json of zones) {
      const sample = byName.get(json.sample)
      if (!sample) continue
      const zone = readZone(json, sample)
      for (const [first, last] of readKeys(json.key))
        for (let key = first; key <= last; key++) byKey[key]?.push(zone)
    }
    this.byKey = byKey
  }

  /** `text` is a key map as projects write it, or "". */
  static parse(text: string): KeyMap {
    return new KeyMap(text === '' ? {} : JSON.parse(text))
  }

  /** All zones of the key that is nearest to the pitch. Not all may take the note's velocity. */
  zonesAt(pitch: number): readonly Zone[] {
    return this.byKey[Math.round(pitch)] ?? []
  }

  /** What any key may begin with when it is pressed like this, and the highest key that does. */
  samplesFor(velocity: number): ReadonlyMap<Sample, number> {
    if (velocity !== this.touch) {
      this.touch = velocity
      this.touched = new Map(
        this.byKey.flatMap((zones, key) =>
          zones.filter((zone) => mayTake(zone, velocity)).map(({ sample }) => [sample, key] as const),
        ),
      )
    }
    return this.touched
  }
}

export const takes = ({ velocities: [above, upTo] }: Zone, velocity: number): boolean =>
  above < velocity && velocity <= upTo

/** The same for a note that is yet to begin: drums choose among neighbouring strengths. */
export function mayTake({ velocities: [above, upTo], sample }: Zone, velocity: number): boolean {
  const spread = sample.oneShot ? strengthSpread : 0
  return above < velocity + spread && velocity - spread <= upTo
}

/** Frames of the recording for each sample at this pitch. */
export const speedAt = ({ detune, root }: Sample, pitch: number): number =>
  root === undefined ? detune : (detune * pitchToFrequency(pitch)) / pitchToFrequency(root)

function readSample(json: SampleJson): Sample {
  return {
    file: json.engineData?.filePath ?? '',
    root: json.root === undefined ? undefined : readPitch(json.root),
    gain: decibelsToGain(Number(json.volume)),
    pan: Number(json.pan),
    detune: Number(json.detune),
    offset: Number(json.offset),
    duration: Number(json.duration ?? 0),
    fadeIn: Number(json.fadeinduration),
    fadeOut: Number(json.fadeoutduration),
    loop: json.loop ? readLoop(json.loop, json) : undefined,
    oneShot: json.oneshot === 'true',
  }
}

function readLoop(loop: string, { crossfade, crossfadetype }: SampleJson): Loop {
  const [start, end] = loop.split('-')
  return {
    start: Number(start),
    end: Number(end),
    crossfade: Number(crossfade),
    evenPower: crossfadetype !== 'linear',
  }
}

function readZone({ velocity, group }: ZoneJson, sample: Sample): Zone {
  const [above, upTo] = velocity.split('-')
  return { velocities: [Number(above), Number(upTo)], group, sample }
}

/** Ranges, as in "C1-E1,G2-G2". */
const readKeys = (keys: string) =>
  keys.split(',').map((range) => {
    const [first = '', last = first] = range.split('-')
    return [readPitch(first), readPitch(last)] as const
  })

const naturals: Readonly<Record<string, number>> = { C: 0, D: 2, E: 4, F: 5, G: 7, A: 9, B: 11 }

/** "C3" is MIDI 60, "BbM1" the B flat below octave 0. */
function readPitch(name: string): number {
  const [, letter = '', sign, octave = ''] = /^([A-G])([b#]?)(M?\d)$/.exec(name) ?? []
  const accidental = sign === '#' ? 1 : sign === 'b' ? -1 : 0
  return (naturals[letter] ?? Number.NaN) + accidental + 12 * Number(octave.replace('M', '-')) + 24
}
