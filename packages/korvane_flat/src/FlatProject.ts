/** What the engine plays. Positions and lengths are beats, levels decibels, unless a field says otherwise. */
export interface FlatProject {
  readonly bpm: number
  /** The beat at 0 seconds: minus the pickup. */
  readonly startBeat: number
  readonly tracks: readonly FlatTrack[]
  /** Send n of a track feeds bus n. The buses' own sends lead nowhere. */
  readonly buses: readonly FlatChannel[]
  readonly master: FlatChannel
}

export interface FlatTrack {
  readonly id: number
  readonly channel: FlatChannel
  readonly instrument?: FlatInstrument | undefined
  readonly audioRegions: readonly FlatAudioRegion[]
  readonly noteRegions: readonly FlatNoteRegion[]
  readonly automations: readonly FlatAutomation[]
}

export interface FlatChannel {
  readonly muted: boolean
  readonly soloed: boolean
  readonly fxBypassed: boolean
  readonly volume: number
  readonly preGain: number
  /** 0 left, 0.5 centre, 1 right. */
  readonly pan: number
  /** A send at -20 or below is off. */
  readonly sends: readonly number[]
  readonly inserts: readonly FlatInsert[]
}

/** Lets sound pass as it is. */
export const plainChannel: FlatChannel = {
  muted: false,
  soloed: false,
  fxBypassed: false,
  volume: 0,
  preGain: 0,
  pan: 0.5,
  sends: [],
  inserts: [],
}

/** An insert keeps its sound as long as its id and name stay in the channel's list, behind the same ones. */
export interface FlatInsert {
  readonly id: number
  readonly name: string
  readonly controls: Readonly<Record<string, number>>
}

export interface FlatInstrument {
  /** In a change, the same one again is another instrument of its kind. */
  readonly engine: string
  readonly controls: Readonly<Record<string, number>>
  /** The key map's text as the instrument data gives it, "" without one. */
  readonly data: string
  /** The announced audio of each file path named in `data`. */
  readonly samples: Readonly<Record<string, number>>
}

/** Longer than its window, a region repeats the window. */
export interface FlatAudioRegion {
  readonly id: number
  /** Announced audio; while it is missing the region is silent. */
  readonly audio: number
  /** Seconds of the audio. */
  readonly dataStart: number
  readonly dataEnd: number
  readonly startBeat: number
  readonly length: number
  readonly fadeInBeats: number
  readonly fadeOutBeats: number
  readonly muted: boolean
}

/** Longer than its window, a region repeats the window. */
export interface FlatNoteRegion {
  readonly id: number
  readonly startBeat: number
  readonly length: number
  readonly windowLength: number
  readonly muted: boolean
  /** Beat from the window's start, length, MIDI pitch and velocity (0 to 1) of each note, one after the other. */
  readonly notes: Float64Array
}

export interface FlatAutomation {
  /** The insert that the parameter belongs to; without it "volume", "pan" or "send0" of the channel. */
  readonly insert?: number | undefined
  readonly parameter: string
  /** Beat and value of each point, one after the other, in time order. Two points at one beat make a jump. */
  readonly points: Float64Array
}

/** What has changed since the last project or difference. What is left out stays as it is and sounds on. */
export interface FlatDifference {
  readonly removedTracks?: readonly number[] | undefined
  /** An unknown id adds a track; parts that it leaves out are empty. */
  readonly tracks?: readonly FlatTrackDifference[] | undefined
  readonly buses?: readonly FlatChannel[] | undefined
  readonly master?: Partial<FlatChannel> | undefined
}

export interface FlatTrackDifference {
  readonly id: number
  readonly channel?: Partial<FlatChannel> | undefined
  /** The parts that changed, or all of a new one. Left out, the instrument stays; given as undefined, it goes. */
  readonly instrument?: Partial<FlatInstrument> | undefined
  readonly audioRegions?: FlatListDifference<FlatAudioRegion> | undefined
  readonly noteRegions?: FlatListDifference<FlatNoteRegion> | undefined
  readonly automations?: readonly FlatAutomation[] | undefined
}

export interface FlatListDifference<Item> {
  /** New and changed items, each whole. */
  readonly put: readonly Item[]
  /** "others": all that `put` doesn't hold. */
  readonly removed: readonly number[] | 'others'
}
