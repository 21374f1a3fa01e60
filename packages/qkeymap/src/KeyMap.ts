import type { Pitch } from '@quavella/qpitch/Pitch'
import { list, object, optional, text } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { KeyZone } from './KeyZone.ts'
import { Numeral } from './Numeral.ts'
import { SampleData } from './SampleData.ts'

/** Which variant of an instrument is loaded; "l" is large. */
export type MemorySize = 'l'

const keyMapVersions = ['qv1', 'qv2', 'qv3'] as const
export type KeyMapVersion = (typeof keyMapVersions)[number]

export const getKeyMapId = (instrumentId: string, size: MemorySize): string =>
  `${instrumentId}-keymap-${size}`

/** Envelope, volume and pitch behaviour of a sampled instrument. */
export class InstrumentParams extends valueData<{
  velocitySensibility: Numeral
  pitchType: string
  attack: Numeral
  decay: Numeral
  sustain: Numeral
  release: Numeral
  volume: Numeral
}>() {
  /** None when the key map lacks any of them. */
  static fromJson(json: JsonObject): InstrumentParams | undefined {
    const envelope = optional(object).read(json.envelope)
    const { attack, decay, sustain, release } = envelope ?? {}
    const required = [attack, decay, sustain, release, json.volume, json.pitchtype]
    if (required.some((value) => value === undefined)) return undefined
    const numeral = (value: typeof attack) => Numeral.parse(text.read(value))
    return new InstrumentParams({
      velocitySensibility: numeral(json.velocitysensibility ?? '1.0'),
      pitchType: text.read(json.pitchtype),
      attack: numeral(attack),
      decay: numeral(decay),
      sustain: numeral(sustain),
      release: numeral(release),
      volume: numeral(json.volume),
    })
  }

  toJson(): JsonObject {
    return {
      velocitysensibility: `${this.velocitySensibility}`,
      pitchtype: this.pitchType,
      envelope: {
        attack: `${this.attack}`,
        decay: `${this.decay}`,
        sustain: `${this.sustain}`,
        release: `${this.release}`,
      },
      volume: `${this.volume}`,
    }
  }
}

/** Says which samples of an instrument sound for which keys and velocities. */
export class KeyMap extends valueData<{
  size: MemorySize
  version: KeyMapVersion
  params?: InstrumentParams | undefined
  /** For each MIDI pitch the zones that cover it. */
  keyZones: readonly (readonly KeyZone[])[]
  samples: readonly SampleData[]
  /** The key map and all its samples are stored on the service. */
  persisted: boolean
}>() {
  #json: JsonObject | undefined
  #samplesByFile: SortedMap<SampleData> | undefined
  #samplesByName: ReadonlyMap<string, readonly SampleData[]> | undefined

  static fromJson(json: JsonObject, size: MemorySize): KeyMap {
    const version = keyMapVersions.find((known) => known === json.version) ?? 'qv1'
    const named = (optional(list(object)).read(json.samples) ?? []).map((sample) => {
      const read = SampleData.fromJson(sample, version)
      return [read.name, read] as const
    })
    // A later sample takes the place of an earlier one with its name.
    const samples = [...new Map(named).values()]
    return new KeyMap({
      size,
      version,
      params: version === 'qv1' ? undefined : InstrumentParams.fromJson(json),
      keyZones: zonesByKey((optional(list(object)).read(json.zones) ?? []).map(KeyZone.fromJson)),
      samples,
      persisted: version === 'qv1' || samples.every(({ blobId }) => blobId !== undefined),
    })
  }

  toJson(): JsonObject {
    this.#json ??= {
      version: this.version,
      samples: this.samples.map((sample) => sample.toJson()),
      zones: [...new Set(this.keyZones.flat())].map((zone) => zone.toJson()),
      ...(this.version !== 'qv1' && this.params?.toJson()),
    }
    return this.#json
  }

  get samplesByFile(): SortedMap<SampleData> {
    this.#samplesByFile ??= SortedMap.by(this.samples, ({ file }) => file)
    return this.#samplesByFile
  }

  /** The samples that sound for these notes, each once. */
  sampleDataForToneIndexes(tones: Iterable<{ pitch: Pitch; velocity: number }>): SampleData[] {
    this.#samplesByName ??= Map.groupBy(this.samples, ({ name }) => name)
    const sounding = new Set<SampleData>()
    for (const { pitch, velocity } of tones) {
      for (const zone of this.keyZones[pitch.midiPitch] ?? []) {
        if (!zone.takesVelocity(velocity)) continue
        for (const sample of this.#samplesByName.get(zone.sample) ?? []) sounding.add(sample)
      }
    }
    return [...sounding]
  }

  /** Notes where a sample's audio is stored, unless that is known or the version has no place for it. */
  updateSampleBlobId(file: string, blobId: string): KeyMap {
    const index = this.samples.findIndex((sample) => sample.file === file)
    const sample = this.samples[index]
    if (this.version === 'qv1' || !sample || sample.blobId !== undefined) return this
    return this.copy({ samples: this.samples.with(index, sample.copy({ blobId })) })
  }
}

export function zonesByKey(zones: readonly KeyZone[]): KeyZone[][] {
  const byKey: KeyZone[][] = Array.from({ length: 128 }, () => [])
  for (const zone of zones) for (const { midiPitch } of zone.keys) byKey[midiPitch]?.push(zone)
  return byKey
}
