import { type Command, program, pure } from '@quavella/freedux/Command'
import type { Controller } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { Origins } from '@quavella/qapirequest/Origins'
import { AudioData } from '@quavella/qproject/content/AudioData'
import type { Preset } from '@quavella/qproject/presets/Preset'
import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import { plainAudioRegion, plainRegion } from '@quavella/qproject/regions/regionFields'
import type { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { roundToPrecision } from '@quavella/qutils/numbers'
import { whenFailed } from '@quavella/qutils/promises'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import type { LoopApi, LoopJsonData1 } from '@quavella/qv_api_client/catalogues/LoopApi'
import { loopCalls } from '@quavella/qv_api_client/contract/catalogue'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { filter, firstValueFrom } from 'rxjs'
import { toPreset } from '../presets/PresetConverter.ts'
import { PresetsState } from '../presets/PresetsState.ts'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import { GetProject } from '../project_management/commands/projectCommands.ts'
import { AddAudioRegion, AddNoteRegion } from '../project_management/commands/regionCommands.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { UserState } from '../user/UserState.ts'
import { keyOf } from '../user_audio/audioFiles.ts'
import type { LoopsService } from './LoopsService.ts'
import { adjustToProject, ancestorOf, fitNotes } from './LoopUtils.ts'

/** Where a loop goes. */
export interface LoopPlace {
  /** A track with another id is added. */
  readonly trackId: string
  readonly regionId: string
  readonly startBeat: number
  /** In beats; unless given, the loop sounds once. */
  readonly length?: number | undefined
}

export interface PlacedLoop {
  readonly region: Region
  readonly track: Track
}

function pathOf({ id: loopId, bpm, targetChord }: Loop1): string {
  return pathTo(loopCalls.audio.path, { loopId, tempoAndChord: `${Math.round(bpm)}_${targetChord ?? ''}` })
}

/** Fits loops into projects. */
export class LoopsController implements Controller {
  private readonly api: LoopApi
  private readonly clients: ContentClients
  private readonly loader: ResourceLoaderService
  private readonly service: LoopsService
  private readonly session = new AbortController()
  /** What has been fetched, by user, project and address. */
  private readonly audio = new Map<string, Promise<AudioData>>()
  /** What has been fetched, by the loop's id. */
  private readonly notes = new Map<string, Promise<LoopJsonData1>>()
  /** The addresses of what the service has ready. */
  private readonly prepared = new Set<string>()
  private store!: BaseStore

  constructor(api: LoopApi, clients: ContentClients, loader: ResourceLoaderService, service: LoopsService) {
    this.api = api
    this.clients = clients
    this.loader = loader
    this.service = service
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
  }

  async dispose(): Promise<void> {
    this.session.abort()
  }

  /** None when the catalogue has no such loop any more. */
  findLoop(id: string): Promise<Loop1 | undefined> {
    return this.service.findLoop(id)
  }

  /** Has the service make the loop's audio in the project's tempo and key, since the user may soon want to hear it. */
  async prepareAudio(loop: Loop1, project: Project, cancelToken?: AbortSignal): Promise<void> {
    const path = pathOf(adjustToProject(loop, project))
    if (this.prepared.has(path)) return
    await this.clients.downloads.prepare(Origins.web + path, cancelToken)
    this.prepared.add(path)
  }

  /**
   * The loop's audio in the project's tempo and key, kept for this session: most loops are only listened to. Who adds a
   * loop after that need not wait again, and a loop that sounds in many places is one piece of audio. None when the
   * user has gone meanwhile.
   */
  async getAudioLoopData(loop: Loop1, project: Project): Promise<AudioData | undefined> {
    const { userId } = this
    const adjusted = adjustToProject(loop, project)
    const path = pathOf(adjusted)
    const key = `${userId} ${project.id} ${path}`
    const data = await keep(this.audio, key, () => this.fetchAudio(adjusted, project.id, path))
    return userId === this.userId ? data : undefined
  }

  private async fetchAudio(loop: Loop1, projectId: string, path: string): Promise<AudioData> {
    const { signal } = this.session
    const bytes = await this.clients.downloads.downloadMade('bytes', Origins.web + path, signal)
    const id = createUuid()
    const storage = this.loader.getStorage(projectId)
    const blob = await storage.storeAudioBytes(bytes, 'ogg', keyOf({ id }), { scope: 'session' })
    const stretchBpm = loop.bpm || undefined
    return new AudioData({ id, blob, ancestor: ancestorOf(loop).copy({ stretchBpm }) })
  }

  /** Gives the command that adds an audio loop. It yields nothing when the track can't hold audio. */
  async buildAddAudioLoopCommand(
    loop: Loop1,
    project: Project,
    place: LoopPlace,
  ): Promise<Command<PlacedLoop | undefined>> {
    const [data, preset] = await Promise.all([
      this.getAudioLoopData(loop, project),
      this.getDefaultPresetForTrackType(loop.trackType),
    ])
    if (!data || !preset) return pure(undefined)
    const { beatsPerSecond } = project.tempo
    const nominal = loop.lengthInBeats / beatsPerSecond
    const duration = data.duration || nominal
    const dataEnd = loop.isOneShot ? duration : Math.min(duration, nominal)
    return placeLoop(loop, preset, place, ({ isAudio }) =>
      isAudio
        ? new AddAudioRegion({
            ...plainAudioRegion,
            ...place,
            data,
            dataStart: 0,
            dataEnd,
            length: place.length ?? roundToPrecision(dataEnd * beatsPerSecond),
            name: loop.nameWithBracketedChord,
          })
        : undefined,
    )
  }

  /** As for an audio loop; the notes come with the sound that plays them. */
  async buildAddNoteLoopCommand(
    loop: Loop1,
    project: Project,
    place: LoopPlace,
  ): Promise<Command<PlacedLoop | undefined>> {
    const { signal: cancelToken } = this.session
    const isPublished = loop.status === 'published'
    const content = await keep(this.notes, loop.id, () =>
      this.api.loadLoopJsonData1(loop.id, { isPublished, cancelToken }),
    )
    const preset = toPreset(content.preset.withoutSoloMute())?.newEffectIds()
    if (!preset) return pure(undefined)
    const noteData = fitNotes(loop, content.noteData, project)
    return placeLoop(loop, preset, place, ({ isNote }) =>
      isNote
        ? new AddNoteRegion({
            ...plainRegion,
            ...place,
            noteData,
            dataStartBeat: 0,
            dataEndBeat: loop.lengthInBeats,
            length: place.length ?? loop.lengthInBeats,
            name: loop.nameWithBracketedChord,
          })
        : undefined,
    )
  }

  /** Waits until the catalogue is here. None when it lacks the preset. */
  async getDefaultPresetForTrackType(type: TrackType): Promise<Preset | undefined> {
    const loaded = this.store.stateStream(PresetsState).pipe(filter((state) => state.viewHasBeenLoaded))
    return (await firstValueFrom(loaded)).getDefaultForTrackType(type)
  }

  private get userId(): number | undefined {
    return this.store.get(UserState).user?.id
  }
}

/** What is here or on its way already. A failure is forgotten, so that the next one to ask tries again. */
function keep<Value>(
  kept: Map<string, Promise<Value>>,
  key: string,
  fetch: () => Promise<Value>,
): Promise<Value> {
  const value = kept.get(key) ?? whenFailed(fetch(), () => kept.delete(key))
  kept.set(key, value)
  return value
}

const placeLoop = (
  loop: Loop1,
  preset: Preset,
  { trackId, regionId }: LoopPlace,
  toRegion: (track: Track) => Command<Region> | undefined,
): Command<PlacedLoop | undefined> =>
  program(function* () {
    const present = (yield* new GetProject()).tracks.get(trackId)
    const name = loop.displayNameInLoopSelector
    const track = present ?? (yield* new AddTrack(name, preset, loop.trackType, { trackId }))
    const addRegion = toRegion(track)
    if (!addRegion) return undefined
    yield* addRegion
    const after = (yield* new GetProject()).tracks.get(trackId)
    const region = after?.getRegion(regionId)
    return after && region && { region, track: after }
  })
