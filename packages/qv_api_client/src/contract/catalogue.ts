import {
  dictionary,
  flag,
  integer,
  list,
  number,
  object,
  oneOf,
  optional,
  type ReadBy,
  record,
  textUpTo,
} from '@quavella/qutils/codecs'
import { answers, type Content, get, put, remove } from './call.ts'
import type { BlobUrl, Notes } from './content.ts'
import { id, line } from './fields.ts'

/** Published content, below the static origin: "/static" on the service. */
export const publishedPaths = {
  loopContent: '/loop/:loopId/loop.json',
  presetPreview: '/preset/:presetId/preview.ogg',
  keyMap: '/sampinst/:instrumentId/keymap_l_single.json',
  instrumentFile: '/sampinst/:instrumentId/:file',
} as const

const view = oneOf('public', 'user', 'pending')
export type CatalogueView = ReadBy<typeof view>

export const loopCalls = {
  search: get('/api/loop/search4/', { view }, answers<readonly LoopRow[]>()),
  loop: get('/api/loop/getLoop1/', { id }, answers<LoopRow>()),
  content: get('/user-assets/loop/:loopId/loop.json', { loopId: id }, answers<LoopContent>()),
  /** The chord is empty for none. */
  audio: get(
    '/user-assets/loop/:loopId/:tempoAndChord.ogg',
    { loopId: id, tempoAndChord: line },
    answers<Content>(),
  ),
  order: get('/api/loop_order/list', { sorting_name: oneOf('0_to_3_adds_v1') }, answers<LoopOrder>()),
  /** The ids are joined by commas. */
  recommendations: get(
    '/api/userrecs/looprecs',
    { loopIds: textUpTo(16_000), count: integer },
    answers<LoopRecommendations>(),
  ),
}

const status = oneOf('published', 'pending', 'private', 'deleted')
export type CatalogueStatus = ReadBy<typeof status>

const engine = oneOf('sampler1', 'bass808', 'synth78', 'synth84')
export type InstrumentEngine = ReadBy<typeof engine>

export const presetCalls = {
  presetsAndInstruments: get(
    '/api/preset/getPresetsAndInstruments1/',
    { view },
    answers<PresetsAndInstruments>(),
  ),
  /** Answers the preset as it is kept. */
  save: put(
    '/api/preset/save1',
    {
      id,
      name: line,
      publishedAt: integer,
      statusString: line,
      preview: flag,
      engine: optional(engine),
      channelParams: object,
      engineParams: optional(dictionary(number)),
      quickControls: optional(list(record({ name: line, selector: line }))),
      sampledInstrumentId: optional(id),
    },
    answers<Preset1>(),
  ),
  delete: remove('/api/preset/delete1', { id }),
  preview: get('/user-assets/preset-preview/:presetId/s.ogg', { presetId: id }, answers<Content>()),
}

/** By this address presets and projects name a sampled instrument; its files lie there. */
export const instrumentFolder = '/user-assets/si/v2/:instrumentId/'

export const instrumentCalls = {
  keyMap: get(
    '/user-assets/si/keymap/:instrumentId/keymap_l_single.json',
    { instrumentId: id, projectId: id },
    answers<KeyMap>(),
  ),
  file: get(`${instrumentFolder}:file`, { instrumentId: id, file: line }, answers<Content>()),
  /** Differs from `file` by its closing slash only. */
  sampleUrl: get(
    '/user-assets/si/v2/:instrumentId/:serverId.:extension/',
    { instrumentId: id, serverId: id, extension: id, projectId: id },
    answers<BlobUrl>(),
  ),
}

/** A loop travels as a list; one bad row fails the whole view. */
export type LoopRow = readonly [
  id: string,
  name: string,
  /** 1 audio, 2 notes */
  kind: 1 | 2,
  /** "Am"; empty for none. */
  key: string,
  /** A whole number; 0 is never stretched. */
  tempo: number,
  beats: number,
  unused6: '',
  oneShot: 0 | 1,
  unused8: 0,
  tags: readonly string[],
  chords: readonly string[],
  unused11: null,
  unused12: 0,
  /** 0 private, 1 pending, 2 published, 3 deleted */
  status: 0 | 1 | 2 | 3,
  method: 0,
  /** ISO 8601 */
  created: string,
]

export interface LoopContent {
  readonly v: 1
  readonly preset: Preset1
  readonly noteData: Notes
}

export interface LoopOrder {
  readonly loopOrder: readonly string[]
}

export interface LoopRecommendations {
  readonly loopIds: readonly string[]
}

export interface ChannelSettings {
  readonly v: 1
  readonly volume: number
  readonly preGain: number
  readonly soloed: number
  readonly muted: number
  readonly pan: number
  readonly fxBypassed: number
  readonly fx: readonly {
    readonly name: string
    readonly controls: Readonly<Record<string, number>>
  }[]
  /** To the song's reverb, of which a track without a level gets all: -20 is none. */
  readonly sends: readonly { readonly volume: number }[]
  readonly hidden_controls: readonly never[]
}

export interface Preset1 {
  readonly id: string
  /** "Top/Sub/Short": exactly two slashes. */
  readonly name: string
  readonly created: number
  readonly publishedAt: number
  readonly statusString: CatalogueStatus
  readonly preview: boolean
  readonly engine?: InstrumentEngine | null
  readonly channelParams: ChannelSettings
  readonly engineParams?: Readonly<Record<string, number>> | null
  readonly quickControls?: readonly { readonly name: string; readonly selector: string }[] | null
  readonly sampledInstrumentId?: string | null
}

export interface SampledInstrument {
  readonly id: string
  readonly name: string
  readonly statusString: 'published'
  /** Ends with the instrument's id and a slash: file names are appended to it. */
  readonly assetsUrl: string
}

export interface PresetsAndInstruments {
  readonly presets: readonly Preset1[]
  readonly instruments: readonly SampledInstrument[]
}

/** Every member is a text. */
export interface KeyMap {
  readonly version: 'qv1'
  /** Bytes of each sample's file: new recordings may have the names and keys of those before. */
  readonly sizes?: string
  readonly samples: readonly {
    readonly name: string
    readonly file: string
    readonly root: string
    /** dB */
    readonly volume?: string
    readonly pan?: string
    /** A factor on the playback rate. */
    readonly detune?: string
    /** "true" plays to the end whatever the key does. */
    readonly oneshot?: string
    /** Seconds: "1.520-1.933". */
    readonly loop?: string
  }[]
  readonly zones: readonly { readonly key: string; readonly sample: string; readonly velocity?: string }[]
}
