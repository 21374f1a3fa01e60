import { strengthSpread } from '@quavella/korvane_flat/strengthSpread'
import { type InstrumentParams, KeyMap as WrittenKeyMap } from '@quavella/qkeymap/KeyMap'
import type { KeyZone } from '@quavella/qkeymap/KeyZone'
import type { SampleData } from '@quavella/qkeymap/SampleData'
import { decibelsToGain } from '../dsp/decibels.ts'
import { pitchToFrequency } from '../dsp/pitch/pitchToFrequency.ts'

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

/** What the engine is told of a sample beside what is written in key maps. */
interface SampleWithAudio {
  readonly name: string
  readonly engineData?: { readonly filePath?: string }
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

  private constructor({ params, keyZones, samples }: WrittenKeyMap, audio: ReadonlyMap<string, string>) {
    this.gain = decibelsToGain(params?.volume.value ?? 0)
    this.velocitySensibility = params?.velocitySensibility.value ?? 1
    this.envelope = params ? readEnvelope(params) : plain
    const byName = new Map(samples.map((sample) => [sample.name, readSample(sample, audio)]))
    const zones = new Map<KeyZone, Zone>()
    const toZone = (zone: KeyZone) => {
      const known = zones.get(zone)
      const sample = byName.get(zone.sample)
      if (known || !sample) return known
      const read = readZone(zone, sample)
      zones.set(zone, read)
      return read
    }
    this.byKey = keyZones.map((covering) => covering.map(toZone).filter((zone) => zone !== undefined))
  }

  /** `text` is a key map as projects write it, where each sample also has the name of its audio, or "". */
  static parse(text: string): KeyMap {
    const json = text === '' ? {} : JSON.parse(text)
    const samples: readonly SampleWithAudio[] = json.samples ?? []
    const audio = samples.map(({ name, engineData }) => [name, engineData?.filePath ?? ''] as const)
    return new KeyMap(WrittenKeyMap.fromJson(json, 'l'), new Map(audio))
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

const readEnvelope = ({ attack, decay, sustain, release }: InstrumentParams): Envelope => ({
  attack: attack.value,
  decay: decay.value,
  sustain: sustain.value,
  release: release.value,
})

function readSample(sample: SampleData, audio: ReadonlyMap<string, string>): Sample {
  const { loopStart, loopEnd } = sample
  const loop = loopStart && {
    start: loopStart.value,
    end: loopEnd?.value ?? 0,
    crossfade: sample.crossfade.value,
    evenPower: sample.crossfadeType !== 'linear',
  }
  return {
    file: audio.get(sample.name) ?? '',
    root: sample.root?.midiPitch,
    gain: sample.volume,
    pan: sample.pan.value,
    detune: sample.detune,
    offset: sample.offset,
    duration: sample.duration?.value ?? 0,
    fadeIn: sample.fadeInDuration.value,
    fadeOut: sample.fadeOutDuration.value,
    loop,
    oneShot: sample.oneShot,
  }
}

const readZone = ({ minVelocity, maxVelocity, group }: KeyZone, sample: Sample): Zone => ({
  velocities: [minVelocity.value, maxVelocity.value],
  group,
  sample,
})
