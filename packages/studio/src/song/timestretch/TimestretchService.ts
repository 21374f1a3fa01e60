import { LoopsController } from '@quavella/acp/loops/LoopsController'
import { LoopsState } from '@quavella/acp/loops/LoopsState'
import { GetProject, SetBpm, SetKey } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { ResourcesState } from '@quavella/acp/resources/ResourcesState'
import { fileExtension, preferredAudioFormat } from '@quavella/acp/storage/AudioFileFormat'
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { keyOf } from '@quavella/acp/user_audio/audioFiles'
import { type Command, empty, program, pure } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import type { CompositeProgress } from '@quavella/qapirequest/CompositeProgress'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { CanceledError } from '@quavella/qapirequest/RemoteException'
import type { MusicKey } from '@quavella/qpitch/MusicKey'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { GStorageUploadClient } from '@quavella/qv_api_client/content/GStorageUploadClient'
import { filter, firstValueFrom, fromEvent, merge } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import type { AudioEngineService } from '../audio_engine/AudioEngineService.ts'
import { onlyIn } from '../edit/onlyIn.ts'
import { buildModifyRegionsCommand } from '../edit/region_util.ts'
import { audioRegionsOf } from './audioRegionsOf.ts'
import { ProcessClient, type Ratios } from './ProcessClient.ts'
import { timestretchAllRegions } from './project_util.ts'
import { TransposeByChord } from './TransposeByChord.ts'

interface Needs {
  readonly audioEngineService: AudioEngineService
  readonly httpClient: HttpClient
  readonly storageManagerFactory: StorageManagerFactory
}

export interface StretchOptions {
  /** Makes all audio anew, so that it goes on fitting the song. */
  readonly adjustsAudio: boolean
  readonly progress: CompositeProgress
  /** Once it is aborted nothing changes any more. */
  readonly cancelToken: AbortSignal
}

interface Change extends StretchOptions {
  readonly project: Project
  /** An empty project with the new tempo and key. */
  readonly target: Project
  readonly ratios: Ratios
}

/** Changes the tempo or the key of the open project, in one edit. */
export class TimestretchService {
  private readonly store: BaseStore
  private readonly loops: LoopsController
  private readonly storages: StorageManagerFactory
  private readonly uploads: GStorageUploadClient
  private readonly processes: ProcessClient

  constructor({ audioEngineService, httpClient, storageManagerFactory }: Needs) {
    this.store = audioEngineService.store
    this.loops = audioEngineService.getController(LoopsController)
    this.storages = storageManagerFactory
    this.uploads = new GStorageUploadClient(httpClient)
    this.processes = new ProcessClient(httpClient)
  }

  async setBpm(newBpm: number, options: StretchOptions): Promise<void> {
    const setBpm = new SetBpm({ newBpm })
    const edit = async (project: Project) => {
      if (newBpm === project.bpm) return undefined
      if (!options.adjustsAudio) return setBpm.andThen(keepDurations(project, newBpm))
      const target = Project.empty.copy({ id: project.id, ownBpm: newBpm, key: project.key })
      const ratios = { timeRatio: project.bpm / newBpm, frequencyRatio: 1 }
      const audio = await this.makeAudio({ ...options, project, target, ratios })
      const stretch = timestretchAllRegions({ audio, tempoRatio: newBpm / project.bpm })
      // In the other order, the limits of regions would cut audio that is too short for a while.
      return newBpm > project.bpm ? stretch.andThen(setBpm) : setBpm.andThen(stretch)
    }
    await this.perform(edit, options, t.studio.changeTempo)
  }

  async setKey(newKey: MusicKey, options: StretchOptions): Promise<void> {
    const setKey = new SetKey({ newKey })
    const edit = async (project: Project) => {
      if (newKey === project.key) return undefined
      if (!options.adjustsAudio) return setKey
      const transpose = new TransposeByChord(project.key, newKey)
      const target = Project.empty.copy({ id: project.id, ownBpm: project.bpm, key: newKey })
      const ratios = { timeRatio: 1, frequencyRatio: 2 ** (transpose.semiDiff() / 12) }
      const audio = await this.makeAudio({ ...options, project, target, ratios })
      return setKey.andThen(timestretchAllRegions({ audio, tempoRatio: 1, transpose }))
    }
    await this.perform(edit, options, t.studio.changeKey)
  }

  private get project(): Project {
    return this.store.get(ProjectState).project
  }

  /** `edit` makes it for the song as it is, and nothing when there is nothing to do. */
  private async perform(
    edit: (project: Project) => Promise<Command | undefined>,
    { cancelToken }: StretchOptions,
    name: string,
  ) {
    const { id } = this.project
    try {
      let isOutdated = true
      while (isOutdated && this.project.id === id) {
        const { project } = this
        const command = await edit(project)
        if (!command || cancelToken.aborted) return
        const hasFitted = await this.store.perform(onlyIn(id, ifItFits(project, command)), 'persist', name)
        isOutdated = hasFitted === false
      }
    } catch (error) {
      if (!(error instanceof CanceledError)) throw error
    }
  }

  /** Gives what takes the place of all audio in the project, by the ids of the old. */
  private async makeAudio(change: Change): Promise<ReadonlyMap<string, AudioData>> {
    const { project, cancelToken, progress } = change
    const made = new Map<string, AudioData>()
    const findOld = () => {
      const all = audioRegionsOf(this.project).map(({ region: { data } }) => [data.id, data] as const)
      return new Map(all.filter(([id]) => !made.has(id)))
    }
    let old = findOld()
    do {
      await this.waitForContent(project, [...old.values()], cancelToken)
      const adjusting = Array.from(old, async ([id, data]) => {
        const part = progress.addComposite()
        made.set(id, await this.adjust(data, { ...change, progress: part }))
        part.finish()
      })
      await Promise.all(adjusting)
      // Others may have added some, since it takes long.
      old = findOld()
    } while (old.size > 0 || isWaitingForNotes(this.project))
    return made
  }

  /** Recordings have to be on the service, and notes here, before they can be made anew. */
  private async waitForContent(project: Project, audio: readonly AudioData[], cancelToken: AbortSignal) {
    const unsaved = audio.filter(({ ancestor, isDirty }) => isDirty && !ancestor)
    const isReady = () => {
      const { resources } = this.store.get(ResourcesState)
      return (
        unsaved.every(({ id }) => resources.get(id)?.isDirty === false) && !isWaitingForNotes(this.project)
      )
    }
    const isOver = () => cancelToken.aborted || this.project.id !== project.id
    const changes = merge(this.store.rootStateStream, fromEvent(cancelToken, 'abort'))
    if (isOver()) throw new CanceledError()
    await firstValueFrom(changes.pipe(filter(() => isOver() || isReady())))
    if (isOver()) throw new CanceledError()
  }

  private async adjust(data: AudioData, change: Change): Promise<AudioData> {
    const { target, ratios } = change
    if (data.ancestor?.shouldNotStretch && ratios.timeRatio !== 1) return data
    const { loops } = this.store.get(LoopsState)
    const loop = data.ancestor && loops.get(data.ancestor.loopId)
    if (!loop) return this.stretch(data, change)
    const adjusted = await this.loops.getAudioLoopData(loop, target)
    if (!adjusted) throw new CanceledError()
    return adjusted
  }

  private async stretch(data: AudioData, change: Change): Promise<AudioData> {
    const { project, ratios, progress, cancelToken } = change
    const storage = this.storages.getProjectStorageManager(project.id)
    const file = await storage.readAudioBytes(data.blob, preferredAudioFormat, keyOf(data), 'project')
    if (!file) throw new Error(`Could not read audio bytes for audio data ${data.id}`)
    const [upload, job] = [progress.add('upload'), progress.addComposite()]
    const name = `${createUuid()}.${fileExtension(file.type) ?? preferredAudioFormat}`
    const onProgress = upload.progressRatio
    const source = await this.uploads.upload(name, file, { cancelToken, onProgress })
    const bytes = await this.processes.timestretch2AndWait(source, ratios, job, cancelToken)
    const stretched = data.derive(data.blob)
    return stretched.copy({
      blob: await storage.storeAudioBytes(bytes, preferredAudioFormat, keyOf(stretched)),
    })
  }
}

/** What was made for one tempo and key fits no others, which somebody else may have chosen meanwhile. */
const ifItFits = ({ bpm, key }: Project, edit: Command): Command<boolean> =>
  new GetProject().bind((present) =>
    present.bpm === bpm && present.key === key ? edit.replace(true) : pure(false),
  )

const isWaitingForNotes = ({ tracks }: Project): boolean =>
  tracks.values.some(({ regions }) =>
    regions.some((region) => region instanceof NoteRegion && region.data.isLoading),
  )

/** Audio sounds as long as before, which is fewer beats of a slower song: otherwise its regions would repeat it. */
function keepDurations(project: Project, newBpm: number): Command {
  if (newBpm >= project.bpm) return empty
  return program(function* () {
    for (const { region } of audioRegionsOf(project).filter((each) => !each.region.hasLoop)) {
      const delta = region.length * (newBpm / project.bpm - 1)
      yield* buildModifyRegionsCommand(new Set([region.id]), delta)
    }
  })
}
