import { Logger } from '@quavella/qlogger/Logger'
import type { MusicKey } from '@quavella/qpitch/MusicKey'
import { ITempo, isTempo, isWithinReach } from '@quavella/qtime/ITempo'
import { type TimeSignature, TS_4_4 } from '@quavella/qtime/TimeSignature'
import { data } from '@quavella/qutils/data'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { type ChannelId, MasterChannelId, TrackChannelId } from '../channels/ChannelId.ts'
import type { MixerChannelState } from '../channels/MixerChannelState.ts'
import type { AudioRegion } from '../regions/AudioRegion.ts'
import type { NoteRegion } from '../regions/NoteRegion.ts'
import type { Region } from '../regions/Region.ts'
import type { TrackType } from '../TrackType.ts'
import { MasterTrack } from '../tracks/MasterTrack.ts'
import { Track } from '../tracks/Track.ts'
import type { ActiveProcess } from './ActiveProcess.ts'
import { LocalOverride } from './LocalOverride.ts'
import { MasteringPreference } from './MasteringPreference.ts'
import type { Part } from './Part.ts'
import type { TemplateKind } from './TemplateKind.ts'
import type { TrackGroup } from './TrackGroup.ts'

interface NewTrackOptions {
  readonly color?: string | undefined
  readonly index?: number | undefined
  readonly transcriptVisible?: boolean
}

const logger = new Logger('Project')
/** Songs that never got a tempo have this one for good: another number would move what lies in them. */
const defaultBpm = 120

/** The whole song. Two projects are equal only when they are the same: nothing ever walks the document to compare. */
export class Project extends data<{
  id: string
  version: number
  title: string
  /** None until the user or a first loop gives the project a tempo. */
  ownBpm?: number | undefined
  key?: MusicKey | undefined
  timeSignature: TimeSignature
  /** Beats before the first full bar. */
  pickup: number
  /** By id; the order on the screen is each track's index. */
  tracks: SortedMap<Track>
  masterTrack: MasterTrack
  trackGroups: SortedMap<TrackGroup>
  parts: SortedMap<Part>
  forkOnSave: boolean
  privateDownloadAllowed: boolean
  openedOldVersion: boolean
  templateKind: TemplateKind
  /** Newest first. */
  activeProcesses: readonly ActiveProcess[]
  buses: readonly MixerChannelState[]
  /** By user id. */
  localOverrides: SortedMap<LocalOverride>
  masteringPreference: MasteringPreference
}>() {
  static readonly empty = new Project({
    id: '',
    version: 0,
    title: '',
    timeSignature: TS_4_4,
    pickup: 0,
    tracks: SortedMap.empty,
    masterTrack: MasterTrack.empty,
    trackGroups: SortedMap.empty,
    parts: SortedMap.empty,
    forkOnSave: false,
    privateDownloadAllowed: true,
    openedOldVersion: false,
    templateKind: 'standard',
    activeProcesses: [],
    buses: [],
    localOverrides: SortedMap.empty,
    masteringPreference: MasteringPreference.default,
  })

  #tempo: ITempo | undefined
  #trackRegions: readonly Region[] | undefined
  #audioRegions: readonly AudioRegion[] | undefined
  #noteRegions: readonly NoteRegion[] | undefined

  get isEmpty(): boolean {
    return this.id === ''
  }

  get bpm(): number {
    return this.ownBpm ?? defaultBpm
  }

  get isBpmDefault(): boolean {
    return this.ownBpm === undefined
  }

  get tempo(): ITempo {
    this.#tempo ??= new ITempo(this.bpm, -this.pickup, this.timeSignature)
    return this.#tempo
  }

  get audioTracks(): Track[] {
    return this.tracks.values.filter(({ isAudio }) => isAudio)
  }

  get noteTracks(): Track[] {
    return this.tracks.values.filter(({ isNote }) => isNote)
  }

  get videoTracks(): Track[] {
    return this.tracks.values.filter(({ isVideo }) => isVideo)
  }

  get trackRegions(): readonly Region[] {
    this.#trackRegions ??= this.tracks.values.flatMap(({ regions }) => regions)
    return this.#trackRegions
  }

  get audioRegions(): readonly AudioRegion[] {
    this.#audioRegions ??= this.audioTracks.flatMap(({ audioRegions }) => audioRegions.values)
    return this.#audioRegions
  }

  get noteRegions(): readonly NoteRegion[] {
    this.#noteRegions ??= this.noteTracks.flatMap(({ noteRegions }) => noteRegions.values)
    return this.#noteRegions
  }

  get finishedLoadingBlobs(): boolean {
    return this.tracks.values.every((track) => track.finishedLoadingBlobs)
  }

  /** The end of the last region, in seconds. */
  getDryDuration(tempo: ITempo): number {
    return this.tracks.values.reduce((end, track) => Math.max(end, track.getDryDuration(tempo)), 0)
  }

  getTrack(trackId: string): Track | undefined {
    const track = this.tracks.get(trackId)
    if (!track) logger.debug(`Track not found! ${trackId}`)
    return track
  }

  trackForIndex(index: number): Track | undefined {
    return this.tracks.values.find((track) => track.index === index)
  }

  trackForRegion(regionId: string): Track | undefined {
    return this.tracks.values.find((track) => track.getRegion(regionId))
  }

  maybeGetRegion(regionId: string): Region | undefined {
    return this.trackForRegion(regionId)?.getRegion(regionId)
  }

  getRegion(regionId: string): Region | undefined {
    const region = this.maybeGetRegion(regionId)
    if (!region) logger.debug('Region not found!')
    return region
  }

  getPart(partId: string): Part | undefined {
    const part = this.parts.get(partId)
    if (!part) logger.debug(`Part not found! ${partId} is none of ${this.parts.keys}`)
    return part
  }

  getTrackGroup(groupId: string): TrackGroup | undefined {
    const group = this.trackGroups.get(groupId)
    if (!group) logger.debug(`Track Group not found! ${groupId} is none of ${this.trackGroups.keys}`)
    return group
  }

  /** None for buses and inputs, which have no settings that could be edited. */
  getChannel(id: ChannelId): MixerChannelState | undefined {
    if (id instanceof MasterChannelId) return this.masterTrack.mixerChannelState
    return id instanceof TrackChannelId ? this.getTrack(id.trackId)?.mixerChannelState : undefined
  }

  /** None when there is no such channel to write. */
  setChannel(id: ChannelId, mixerChannelState: MixerChannelState): Project | undefined {
    if (id instanceof MasterChannelId) {
      return this.copy({ masterTrack: this.masterTrack.copy({ mixerChannelState }) })
    }
    const track = id instanceof TrackChannelId ? this.getTrack(id.trackId) : undefined
    return track && this.modifyTrack(track.copy({ mixerChannelState }))
  }

  /** Puts the track in its place, or adds it. Always a new project: cancelling a preview depends on that. */
  modifyTrack(track: Track): Project {
    return this.copy({ tracks: this.tracks.set(track.id, track) })
  }

  /** The new track goes last, or to the given index; those from there on move up. */
  addTrack(id: string, type: TrackType, nameExplicit: string, options: NewTrackOptions = {}): Project {
    const { color, index, transcriptVisible = false } = options
    if (id === '__master__') throw new TypeError(`Reserved for the master track: ${id}`)
    const track = new Track({ id, type, nameExplicit, color, transcriptVisible })
    return this.modifyTrack(track).setTrackIndex(track, index ?? this.tracks.size)
  }

  /** The same project when there is no such track. */
  removeTrack(trackId: string): Project {
    return this.tracks.has(trackId) ? this.placeTracks(this.tracks.delete(trackId)) : this
  }

  setTrackIndex(moved: Track, newIndex: number): Project {
    const oldIndex = moved.index
    if (newIndex === oldIndex) return this
    return this.placeTracks(
      this.tracks.mapValues((track) => {
        if (track.id === moved.id) return withIndex(track, newIndex)
        if (oldIndex <= track.index && track.index <= newIndex) return withIndex(track, track.index - 1)
        if (newIndex <= track.index && track.index <= oldIndex) return withIndex(track, track.index + 1)
        return track
      }),
    )
  }

  /** Closes gaps, so that the indexes are 0, 1, 2 and so on. */
  private placeTracks(tracks: SortedMap<Track>): Project {
    const order = tracks.values.toSorted((a, b) => a.index - b.index)
    const places = new Map(order.map(({ id }, place) => [id, place]))
    return this.copy({
      tracks: tracks.mapValues((track) => withIndex(track, places.get(track.id) as number)),
    })
  }

  /** Fails when no track holds a region with this id. Always a new project. */
  modifyRegion(region: Region): Project {
    return this.modifyTrack(this.requireTrackOf(region).updateRegion(region))
  }

  /** As `modifyRegion` for each of them, but each track changes once; without any the project stays the same. */
  modifyRegions(regions: readonly Region[]): Project {
    if (regions.length === 0) return this
    const changed = Map.groupBy(regions, (region) => this.requireTrackOf(region))
    const tracks = Array.from(changed, ([track, own]) => [track.id, track.updateRegions(own)] as const)
    return this.copy({ tracks: this.tracks.setAll(tracks) })
  }

  private requireTrackOf({ id }: Region): Track {
    const track = this.trackForRegion(id)
    if (!track) throw new Error(`No track holds the region ${id}`)
    return track
  }

  /** Regions keep their beats; audio that now covers more beats than its region is cut. */
  setBpm(bpm: number): Project {
    if (!isTempo(bpm) || (this.ownBpm !== undefined && Math.abs(bpm - this.ownBpm) <= 0.001)) return this
    const project = this.copy({ ownBpm: bpm })
    return project.mapRegions((region) => region.modify({ tempo: project.tempo }))
  }

  setPickup(pickup: number): Project {
    return pickup === this.pickup || !isWithinReach(pickup) ? this : this.copy({ pickup }).retimeRegions()
  }

  setTimeSignature(timeSignature: TimeSignature): Project {
    return this.copy({ timeSignature }).retimeRegions()
  }

  /** Regions keep their beats and their content; only their place in seconds changes. */
  private retimeRegions(): Project {
    return this.mapRegions((region) => region.copy({ tempo: this.tempo }))
  }

  private mapRegions(change: <Kind extends Region>(region: Kind) => Kind): Project {
    return this.copy({ tracks: this.tracks.mapValues((track) => track.mapRegions(change)) })
  }

  modifyTrackGroup(group: TrackGroup): Project {
    return this.copy({ trackGroups: this.trackGroups.set(group.id, group) })
  }

  removeTrackGroup(groupId: string): Project {
    return this.trackGroups.has(groupId) ? this.copy({ trackGroups: this.trackGroups.delete(groupId) }) : this
  }

  modifyPart(part: Part): Project {
    return this.copy({ parts: this.parts.set(part.id, part) })
  }

  removePart(partId: string): Project {
    return this.parts.has(partId) ? this.copy({ parts: this.parts.delete(partId) }) : this
  }

  addActiveProcess(process: ActiveProcess): Project {
    return this.copy({ activeProcesses: [process, ...this.activeProcesses] })
  }

  removeActiveProcess(id: string): Project {
    return this.copy({ activeProcesses: this.activeProcesses.filter((process) => process.id !== id) })
  }

  /** Tells every track whether some track is soloed, for everybody and in each user's own view. */
  preserveOtherChannelSoloed(): Project {
    const tracks = this.tracks.values
    const anySoloed = tracks.some(({ mixerChannelState }) => mixerChannelState.soloed)
    return this.copy({
      tracks: this.tracks.mapValues((track) => {
        const { mixerChannelState } = track
        if (mixerChannelState.otherChannelSolo === anySoloed) return track
        return track.copy({ mixerChannelState: mixerChannelState.copy({ otherChannelSolo: anySoloed }) })
      }),
      localOverrides: this.localOverrides.mapValues(({ enabled, trackOverrides }) => {
        const otherChannelSolo = trackOverrides.values.some(({ soloed }) => soloed)
        return new LocalOverride({
          enabled,
          trackOverrides: trackOverrides.mapValues((state) => state.copy({ otherChannelSolo })),
        })
      }),
    })
  }

  /** Gives the user a private view of solo and mute, which starts as everybody's. */
  enableLocalSoloMuteOverride(userId: string): Project {
    const trackOverrides = SortedMap.of(
      this.tracks.values.map(({ id, mixerChannelState }) => [id, mixerChannelState]),
    )
    const override = new LocalOverride({ enabled: true, trackOverrides })
    return this.copy({ localOverrides: this.localOverrides.set(userId, override) })
  }

  /** Whether no track's map of note regions was replaced. */
  areTrackNoteRegionsEqual(other: Project): boolean {
    return this.haveSameMaps(other, 'noteRegions')
  }

  areTrackAudioRegionsEqual(other: Project): boolean {
    return this.haveSameMaps(other, 'audioRegions')
  }

  areTrackVideoRegionsEqual(other: Project): boolean {
    return this.haveSameMaps(other, 'videoRegions')
  }

  private haveSameMaps(other: Project, map: 'noteRegions' | 'audioRegions' | 'videoRegions'): boolean {
    if (this.tracks === other.tracks) return true
    return (
      this.tracks.size === other.tracks.size &&
      this.tracks.values.every((track) => other.tracks.get(track.id)?.[map] === track[map])
    )
  }
}

const withIndex = (track: Track, index: number) => (track.index === index ? track : track.copy({ index }))
