import type { Notes } from './content.ts'

/** Published content, below the static origin: "/static" on the service. */
export const publishedPaths = {
  loopContent: '/loop/:loopId/loop.json',
  presetPreview: '/preset/:presetId/preview.ogg',
  keyMap: '/sampinst/:instrumentId/keymap_l_single.json',
  instrumentFile: '/sampinst/:instrumentId/:file',
} as const

export const loopPaths = {
  search: '/api/loop/search4/',
  loop: '/api/loop/getLoop1/',
  content: '/user-assets/loop/:loopId/loop.json',
  /** The chord is empty for none. */
  audio: '/user-assets/loop/:loopId/:tempoAndChord.ogg',
  order: '/api/loop_order/list',
  recommendations: '/api/userrecs/looprecs',
} as const

export const presetPaths = {
  presetsAndInstruments: '/api/preset/getPresetsAndInstruments1/',
  save: '/api/preset/save1',
  delete: '/api/preset/delete1',
  preview: '/user-assets/preset-preview/:presetId/s.ogg',
} as const

export const instrumentPaths = {
  keyMap: '/user-assets/si/keymap/:instrumentId/keymap_l_single.json',
  file: '/user-assets/si/v2/:instrumentId/:file',
  /** Differs from `file` by its closing slash only. */
  sampleUrl: '/user-assets/si/v2/:instrumentId/:serverId.:extension/',
} as const

export type CatalogueView = 'public' | 'user' | 'pending'

export interface CatalogueQuery {
  readonly view: CatalogueView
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

export interface LoopQuery {
  readonly id: string
}

export interface LoopContent {
  readonly v: 1
  readonly preset: Preset1
  readonly noteData: Notes
}

export interface LoopOrderQuery {
  readonly sorting_name: '0_to_3_adds_v1'
}

export interface LoopOrder {
  readonly loopOrder: readonly string[]
}

export interface LoopRecommendationsQuery {
  /** Ids joined by commas. */
  readonly loopIds: string
  readonly count: number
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
  readonly sends: readonly never[]
  readonly hidden_controls: readonly never[]
}

export type CatalogueStatus = 'published' | 'pending' | 'private' | 'deleted'

export type InstrumentEngine = 'sampler1' | 'bass808' | 'synth78' | 'synth84'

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

export type SavePreset = Omit<Preset1, 'created'>

export interface DeletePresetQuery {
  readonly id: string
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

export interface KeyMapQuery {
  readonly projectId: string
}

/** Every member is a text. */
export interface KeyMap {
  readonly version: 'qv1'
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
