import { type Command, program } from '@quavella/freedux/Command'
import { ChannelParamPath, FxParamPath } from '@quavella/qparam/ParamPath'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { APoint } from '@quavella/qproject/automation/APoint'
import { Automation } from '@quavella/qproject/automation/Automation'
import { type ChannelId, MasterChannelId, TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { ChannelSettings } from '@quavella/qproject/channels/ChannelSettings'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { parsePatchText } from '@quavella/qproject/instruments/InstrumentProfile'
import { Preset } from '@quavella/qproject/presets/Preset'
import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { TrackType } from '@quavella/qproject/tracks/TrackType'
import { TimeSignature } from '@quavella/qtime/TimeSignature'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { allFxDefinitions } from '../fx_registry/FxDefinitionsState.ts'
import { toFxInfo } from '../fx_registry/FxStateUtil.ts'
import { Redo, Undo } from '../history/historyCommands.ts'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import * as channel from '../project_management/commands/channelCommands.ts'
import * as group from '../project_management/commands/groupAndPartCommands.ts'
import * as song from '../project_management/commands/projectCommands.ts'
import * as region from '../project_management/commands/regionCommands.ts'
import * as selection from '../project_management/commands/selectionCommands.ts'
import * as sound from '../project_management/commands/soundCommands.ts'
import * as track from '../project_management/commands/trackCommands.ts'

/**
 * Reads a stored project to compare it with another. Seconds and beats are worked out from each other, so their
 * last digits depend on the way.
 */
export const roundNumbers = (stored: string): unknown =>
  JSON.parse(stored, (_, value) => (typeof value === 'number' ? Math.round(value * 1e6) / 1e6 : value))

type Edit = Command<unknown> | undefined

/** What somebody might do next to a project. */
export class RandomEdits {
  private readonly random: (end: number) => number
  private lastId = 0

  constructor(random: (end: number) => number) {
    this.random = random
  }

  next(project: Project, userId: number): Command<unknown> {
    const someTrack = this.pick(project.tracks.values)
    if (!someTrack) return this.addTrack()
    // Few tracks, so that people get into each other's way.
    if (this.random(16) === 0) {
      return project.tracks.size < 8 ? this.addTrack() : new track.RemoveTrack({ trackId: someTrack.id })
    }
    const someRegion = this.pick(someTrack.regions)
    const kinds = [
      () => this.pick([new Undo(), new Redo(), undefined, undefined, undefined]),
      () => this.editSong(project, `${userId}`),
      () => this.editTrack(someTrack, `${userId}`),
      () => this.editChannel(project, someTrack),
      () => this.addRegion(someTrack),
      () => someRegion && this.editRegion(someTrack, someRegion),
      () => someRegion && this.editSelection(someTrack),
    ]
    return this.pick(kinds)?.() ?? this.next(project, userId)
  }

  pick<Item>(items: readonly Item[]): Item | undefined {
    return items[this.random(items.length)]
  }

  /** Also with parts that no finite binary number has. */
  private number(end: number): number {
    return this.random(end * 30) / 30
  }

  private newId(): string {
    return `id${++this.lastId}`
  }

  private flag(): boolean {
    return this.random(2) === 0
  }

  private addTrack(): Edit & object {
    const types = [TrackType.keyboard, TrackType.drums, TrackType.loop, TrackType.vocals, TrackType.sampler]
    const type = this.pick(types) ?? TrackType.loop
    const preset = this.flag() ? this.preset() : Preset.empty
    return new AddTrack(this.newId(), preset, type, { index: this.random(3) })
  }

  private preset(): Preset {
    const patches = ['Warm.s78', 'Deep.808', 'https://example.org/instrument/grand-piano/piano.s1']
    return Preset.empty.copy({
      id: this.newId(),
      displayName: 'Sound',
      profile: parsePatchText(this.pick(patches) ?? ''),
      siParams: SortedMap.of([['cutoff', this.number(1)]]),
      channelSettings: ChannelSettings.empty.copy({ fx: [this.effect()], pan: this.number(1), sends: [-6] }),
    })
  }

  private effect() {
    const definition = this.pick(allFxDefinitions) as (typeof allFxDefinitions)[number]
    return toFxInfo(definition, this.newId())
  }

  private editSong(project: Project, userId: string): Edit {
    const partId = this.pick([...project.parts.keys]) ?? this.newId()
    const trackGroupId = this.pick([...project.trackGroups.keys]) ?? this.newId()
    const trackId = this.pick([...project.tracks.keys]) ?? ''
    return this.pick<Edit>([
      new song.SetBpm({ newBpm: 60 + this.number(100) }),
      new song.SetPickup({ newPickup: this.random(4) }),
      new song.SetKey({ newKey: MusicKey.getByShortName(this.pick(['Am', 'F#', '']) ?? '') }),
      new song.SetTimeSignature({ timeSignature: this.pick(TimeSignature.values) as TimeSignature }),
      new song.SetProjectLocalOverride({ localOverrideEnabled: this.flag(), userId }),
      new sound.SetMasterTrackPreset({ preset: this.preset() }),
      new group.AddPart({
        partId,
        name: 'Part',
        startBeat: this.random(64),
        length: 8,
        songPartType: 'Verse',
      }),
      new group.SetPartStartBeat({ partId, startBeat: this.number(64) }),
      new group.RemovePart({ partId }),
      new group.AddTrackGroup({
        trackGroupId: this.newId(),
        index: this.random(3),
        name: '',
        trackGroupType: 'drums',
      }),
      new group.AddTrackToTrackGroup({ trackGroupId, trackId }),
      new group.RemoveTrackGroup({ trackGroupId }),
    ])
  }

  private editTrack({ id: trackId }: Track, userId: string): Edit {
    return this.pick<Edit>([
      new track.RemoveTrack({ trackId }),
      new track.MoveTrack({ trackId, index: this.random(5) }),
      new track.SetTrackName({ trackId, name: this.newId() }),
      new track.SetTrackColor({ trackId, color: `predefined:${this.random(9)}` }),
      new track.SetTrackMute({ trackId, mute: this.flag() }),
      new track.SetTrackSolo({ trackId, solo: this.flag() }),
      new track.SetTrackMuteLocal({ trackId, userId, muteLocal: this.flag() }),
      new track.SetTrackSoloLocal({ trackId, userId, soloLocal: this.flag() }),
      new sound.SetTrackPreset({
        trackId,
        preset: this.preset(),
        bundled: false,
        preserveSoloMutePanVolume: this.flag(),
        preserveInstrumentData: undefined,
      }),
    ])
  }

  private editChannel({ masterTrack }: Project, { id: trackId, mixerChannelState }: Track): Edit {
    const isMaster = this.random(4) === 0
    const channelId: ChannelId = isMaster ? new MasterChannelId() : new TrackChannelId(trackId)
    const { inserts } = isMaster ? masterTrack.mixerChannelState : mixerChannelState
    const [some, other] = [this.pick(inserts), this.pick(inserts)]
    const volume = new ChannelParamPath('volume')
    const points = Array.from(
      { length: 3 },
      () => new APoint({ id: this.newId(), beat: this.number(16), value: this.number(1) }),
    )
    const control = some && this.pick([...some.params.keys])
    const path = some && control !== undefined ? new FxParamPath(some.id, control) : volume
    return this.pick<Edit>([
      new channel.AddChannelFx2({ channelId, fxInfo: this.effect(), index: this.flag() ? 0 : undefined }),
      some && new channel.RemoveChannelFx({ channelId, fxId: some.id }),
      some && other && new channel.MoveChannelFx({ channelId, fromFxId: some.id, toFxId: other.id }),
      some &&
        new channel.CopyChannelFx({
          fxMappings: [{ fromFxId: some.id, newFxId: this.newId() }],
          fromChannelId: channelId,
          toChannelId: new TrackChannelId(trackId),
          index: undefined,
          replaceExisting: this.flag(),
        }),
      new channel.SetParam({ channelId, trackId: undefined, path, value: this.number(1) }),
      new channel.SetAutomation({ trackId, automation: Automation.fromList(path, true, points) }),
      new channel.RemoveAutomationRaw({ trackId, paramPath: volume }),
    ])
  }

  private addRegion({ id: trackId, isAudio, isNote }: Track): Edit {
    const common = {
      trackId,
      regionId: this.newId(),
      startBeat: this.number(64),
      // Longer than the content at any tempo: stored regions come back within their limits.
      length: 4 + this.number(8),
      fadeInBeats: 0,
      fadeOutBeats: this.number(1),
      name: '',
      muted: false,
      regionMetadata: [],
    }
    if (isNote) {
      const noteData = NoteData.create(this.newId())
      return new region.AddNoteRegion({ ...common, noteData, dataStartBeat: 0, dataEndBeat: 4 })
    }
    if (!isAudio) return undefined
    const blob = BufferAudioBlob.create(1500, 1, 1000)
    const data = new AudioData({ id: this.newId(), blob })
    return new region.AddAudioRegion({ ...common, data, dataStart: 0, dataEnd: 1.5, transcript: undefined })
  }

  private editRegion({ id: trackId }: Track, some: Region): Edit {
    const { id: regionId, data, dataLength, length, fadeOutBeats } = some
    const place = { trackId, regionId }
    const uploaded = { ...place, ignoreOnClientIdMismatch: true }
    return this.pick<Edit>([
      new region.RemoveNoteRegion({ regionId }),
      new region.RemoveAudioRegion(place),
      new region.SetRegionStartBeat({ ...place, startBeat: this.number(64) }),
      new region.SetRegionLength({ ...place, length: dataLength + this.number(8) }),
      new region.SetRegionFadeInBeats({
        ...place,
        fadeInBeats: Math.min(this.number(1), length - fadeOutBeats),
      }),
      data instanceof AudioData || data instanceof NoteData
        ? new region.SetRegionData({ ...uploaded, data: data.setServerId(this.newId()) })
        : undefined,
      new selection.StretchRegions({
        regionId,
        deltaValue: -this.number(2),
        gapEdit: false,
        newDataUuid: this.newId(),
      }),
      // One part of it may have lost its region when others replay it.
      program(function* () {
        yield* new region.SetRegionName({ ...place, name: 'Cut' })
        yield* new region.SetRegionMute({ regionIds: new Set([regionId]), muted: true })
      }),
    ])
  }

  /** Content only gets shorter: where audio ends is not known to everybody. */
  private editSelection({ regions }: Track): Edit {
    const regionIds = new Set([this.pick(regions), this.pick(regions)].flatMap((some) => some?.id ?? []))
    const delta = this.number(8) - 4
    const change = { regionIds, value: undefined, deltaValue: delta }
    const trim = { regionIds, deltaValue: delta, minLength: 0.25, gapEdit: this.flag() }
    return this.pick<Edit>([
      new selection.MoveRegions({ ...change, trackDelta: this.random(3) - 1 }),
      new selection.TrimRegionStarts(trim),
      new selection.TrimRegionEnds({ ...trim, deltaValue: -Math.abs(delta), clampedDeltaValue: undefined }),
      new selection.TrimRegionLoops(change),
      new selection.ModifyRegionFadeIns(change),
      new selection.ModifyRegionFadeOuts(change),
    ])
  }
}
