import type { ParamPath } from '@quavella/qparam/ParamPath'
import type { ITempo } from '@quavella/qtime/ITempo'
import { data } from '@quavella/qutils/data'
import { SortedMap } from '@quavella/qutils/SortedMap'
import type { Automation } from '../automation/Automation.ts'
import { TrackChannelId } from '../channels/ChannelId.ts'
import { MixerChannelState } from '../channels/MixerChannelState.ts'
import type { SoftwareInstrumentState } from '../instruments/SoftwareInstrumentState.ts'
import { TrackPreset } from '../presets/TrackPreset.ts'
import { AudioRegion } from '../regions/AudioRegion.ts'
import { NoteRegion } from '../regions/NoteRegion.ts'
import { compareRegions, type Region } from '../regions/Region.ts'
import type { VideoRegion } from '../regions/VideoRegion.ts'
import type { TrackType } from '../TrackType.ts'
import type { TrackMetadata, TrackMetadataType } from './TrackMetadata.ts'

interface Defaulted {
  mixerChannelState: MixerChannelState
  /** What the user named the track. */
  nameExplicit?: string | undefined
  /** The place in the project's order of tracks. */
  index: number
  softwareInstrumentState?: SoftwareInstrumentState | undefined
  trackPreset: TrackPreset
  /** Regions by id. */
  audioRegions: SortedMap<AudioRegion>
  noteRegions: SortedMap<NoteRegion>
  videoRegions: SortedMap<VideoRegion>
  /** By path key. */
  automations: SortedMap<Automation>
  trackMetadata: readonly TrackMetadata[]
  color?: string | undefined
  transcriptVisible: boolean
}

/** Until the project places the track. */
const unplacedIndex = 99999

const regionMaps = {
  AudioBased: 'audioRegions',
  NoteBased: 'noteRegions',
  VideoBased: 'videoRegions',
  Visual: 'audioRegions',
  Veltrix: 'audioRegions',
} as const

/** One lane of the arrangement: regions, sound and automations. Two tracks are equal only when they are the same. */
export class Track extends data<{ id: string; type: TrackType } & Defaulted>() {
  #finishedLoadingBlobs: boolean | undefined
  #allNoteBlobsFinishedLoading: boolean | undefined

  constructor(fields: { id: string; type: TrackType } & Partial<Defaulted>) {
    super({
      mixerChannelState: fields.mixerChannelState ?? MixerChannelState.track(new TrackChannelId(fields.id)),
      index: unplacedIndex,
      trackPreset: TrackPreset.empty,
      audioRegions: SortedMap.empty,
      noteRegions: SortedMap.empty,
      videoRegions: SortedMap.empty,
      automations: SortedMap.empty,
      trackMetadata: [],
      transcriptVisible: false,
      ...fields,
    })
  }

  static getPredefinedColorForIndex(index: number): string {
    return `predefined:${index}`
  }

  get predefinedColorIndex(): number | undefined {
    const [, index] = /^predefined:([+-]?\d+)(?::|$)/.exec(this.color ?? '') ?? []
    return index === undefined ? undefined : Number(index)
  }

  get isAudio(): boolean {
    return this.type.dataType === 'AudioBased'
  }

  get isNote(): boolean {
    return this.type.dataType === 'NoteBased'
  }

  get isVideo(): boolean {
    return this.type.dataType === 'VideoBased'
  }

  /** The user's name for it, else one made from its preset or its first named region. */
  get name(): string {
    const { nameExplicit, trackPreset } = this
    if (nameExplicit) return nameExplicit
    if (trackPreset.displayName && trackPreset.displayName !== 'Clean') return trackPreset.displayName
    return this.regionsInOrder.find(({ name }) => name)?.name ?? trackPreset.displayName
  }

  /** The regions of the kind that this track holds, by id. */
  get regionsMap(): SortedMap<Region> {
    return this[regionMaps[this.type.dataType]]
  }

  get regions(): readonly Region[] {
    return this.regionsMap.values
  }

  private get regionsInOrder(): Region[] {
    return this.regions.toSorted(compareRegions)
  }

  getRegion(id: string): Region | undefined {
    return this.regionsMap.get(id)
  }

  /** Refuses a region of a kind that the track doesn't hold. */
  addRegion(region: Region): Track {
    if (mapOf(region) !== regionMaps[this.type.dataType]) {
      throw new TypeError(`Not a region for a track of type ${this.type.name}`)
    }
    return this.updateRegion(region)
  }

  updateRegion(region: Region): Track {
    refuseFaults([region])
    const map = mapOf(region)
    return this.copy({ [map]: (this[map] as SortedMap<Region>).set(region.id, region) })
  }

  /** Puts regions of one kind in their places, or adds them. */
  updateRegions(regions: readonly Region[]): Track {
    const [first] = regions
    if (!first) return this
    refuseFaults(regions)
    const map = mapOf(first)
    const entries = regions.map((region) => [region.id, region] as const)
    return this.copy({ [map]: (this[map] as SortedMap<Region>).setAll(entries) })
  }

  /** None when the track has no such region. */
  removeRegion(id: string): Track | undefined {
    const map = regionMaps[this.type.dataType]
    return this[map].has(id) ? this.copy({ [map]: this[map].delete(id) }) : undefined
  }

  removeRegions(ids: ReadonlySet<string>): Track {
    return this.copy({ [regionMaps[this.type.dataType]]: this.regionsMap.filter((_, id) => !ids.has(id)) })
  }

  /** Replaces regions of any kind by what `change` makes of them; the same track when it changes none. */
  mapRegions(change: <Kind extends Region>(region: Kind) => Kind): Track {
    const changed = {
      audioRegions: this.audioRegions.mapValues((region) => change(region)),
      noteRegions: this.noteRegions.mapValues((region) => change(region)),
      videoRegions: this.videoRegions.mapValues((region) => change(region)),
    }
    const same =
      changed.audioRegions === this.audioRegions &&
      changed.noteRegions === this.noteRegions &&
      changed.videoRegions === this.videoRegions
    return same ? this : this.copy(changed)
  }

  /** Both ends of a region belong to it. */
  regionAtBeat(beat: number): Region | undefined {
    return this.regions.find(({ startBeat, endBeat }) => startBeat <= beat && beat <= endBeat)
  }

  /** The region at the beat, else the next one after it. */
  regionClosestToBeat(beat: number): Region | undefined {
    return this.regionAtBeat(beat) ?? this.regionsInOrder.find(({ endBeat }) => endBeat > beat)
  }

  regionsBetweenBeats(from: number, to: number): Region[] {
    return this.regions.filter((region) => region.overlaps(from, to))
  }

  /** Moves what starts at the beat or later: apart by a positive amount, together by a negative one. */
  editGapAt(beat: number, amount: number, exceptions: readonly string[]): Track {
    if (amount === 0) return this
    const moved = this.regionsMap.mapValues((region, id) =>
      region.startBeat >= beat && !exceptions.includes(id)
        ? region.modify({ startBeat: region.startBeat + amount })
        : region,
    )
    return this.copy({ [regionMaps[this.type.dataType]]: moved })
  }

  getAutomation(path: ParamPath): Automation | undefined {
    return this.automations.get(path.key)
  }

  hasEnabledAutomation(path: ParamPath): boolean {
    return this.getAutomation(path)?.enabled ?? false
  }

  setAutomation(automation: Automation): Track {
    return this.copy({ automations: this.automations.set(automation.path.key, automation) })
  }

  removeAutomation(path: ParamPath): Track {
    return this.copy({ automations: this.automations.delete(path.key) })
  }

  /** Replaces what there was of the same type. */
  addTrackMetadata(metadata: TrackMetadata): Track {
    return this.copy({
      trackMetadata: [...this.removeTrackMetadata(metadata.type).trackMetadata, metadata],
    })
  }

  removeTrackMetadata(type: TrackMetadataType): Track {
    return this.copy({ trackMetadata: this.trackMetadata.filter((entry) => entry.type !== type) })
  }

  /** Nothing that the track plays is still on its way. */
  get finishedLoadingBlobs(): boolean {
    this.#finishedLoadingBlobs ??= this.regions.every(
      (region) => !region.data.isLoading && !(region instanceof AudioRegion && region.transcript?.isLoading),
    )
    return this.#finishedLoadingBlobs
  }

  get allNoteBlobsFinishedLoading(): boolean {
    this.#allNoteBlobsFinishedLoading ??= this.noteRegions.values.every(({ noteData }) => !noteData.isLoading)
    return this.#allNoteBlobsFinishedLoading
  }

  /** The end of the last region, in seconds. */
  getDryDuration(tempo: ITempo): number {
    return tempo.beatToPosition(this.regions.reduce((end, { endBeat }) => Math.max(end, endBeat), 0))
  }
}

function refuseFaults(regions: readonly Region[]): void {
  for (const { id, fault } of regions) {
    if (fault) throw new RangeError(`Region ${id} can't have ${fault}`)
  }
}

const mapOf = (region: Region) => {
  if (region instanceof AudioRegion) return 'audioRegions'
  return region instanceof NoteRegion ? 'noteRegions' : 'videoRegions'
}
