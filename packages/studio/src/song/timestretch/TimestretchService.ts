import { committedProject, contentIdsOf } from '@quavella/acp/history/projectsOfHistory'
import { LoopsController } from '@quavella/acp/loops/LoopsController'
import { GetProject, SetBpm, SetKey } from '@quavella/acp/project_management/commands/projectCommands'
import { SetRegionData } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { ResourcesState } from '@quavella/acp/resources/ResourcesState'
import { fileExtension, preferredAudioFormat } from '@quavella/acp/storage/AudioFileFormat'
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { keyOf } from '@quavella/acp/user_audio/audioFiles'
import { type Command, empty, program, pure } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import type { BaseStore } from '@quavella/freedux/Store'
import type { CompositeProgress } from '@quavella/qapirequest/CompositeProgress'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { CanceledError } from '@quavella/qapirequest/RemoteException'
import type { MusicKey } from '@quavella/qpitch/MusicKey'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { GStorageUploadClient } from '@quavella/qv_api_client/content/GStorageUploadClient'
import { filter, firstValueFrom, fromEvent, merge } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import type { AudioEngineService } from '../audio_engine/AudioEngineService.ts'
import { onlyIn } from '../edit/onlyIn.ts'
import { buildModifyRegionsCommand } from '../edit/region_util.ts'
import { audioRegionsOf } from './audioRegionsOf.ts'
import { haveSameTune, keepFitting } from './keepFitting.ts'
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
  /** A project with the new tempo and key. */
  readonly target: Project
}

/** What takes the place of audio, by the ids of the old. */
type MadeAudio = ReadonlyMap<string, AudioData>

interface Adjustment {
  readonly audio: MadeAudio
  /** Has the tempo and key that it was made for. */
  readonly target: Project
}

interface Edit {
  readonly command: Command
  readonly adjustment?: Adjustment
}

/** Changes the tempo or the key of the open project, in one edit. */
export class TimestretchService {
  private readonly store: BaseStore
  private readonly loops: LoopsController
  private readonly storages: StorageManagerFactory
  private readonly uploads: GStorageUploadClient
  private readonly processes: ProcessClient
  /** What the user's own audio was made from, by ids. */
  private readonly sources = new Map<string, string>()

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
      if (!options.adjustsAudio) return { command: setBpm.andThen(keepDurations(project, newBpm)) }
      const target = Project.empty.copy({ id: project.id, ownBpm: newBpm, key: project.key })
      const audio = await this.makeAudio({ ...options, project, target })
      const stretch = timestretchAllRegions({ audio, tempoRatio: newBpm / project.bpm })
      // In the other order, the limits of regions would cut audio that is too short for a while.
      const command = newBpm > project.bpm ? stretch.andThen(setBpm) : setBpm.andThen(stretch)
      return { command, adjustment: { audio, target } }
    }
    await this.perform(edit, options, t.studio.changeTempo)
  }

  async setKey(newKey: MusicKey, options: StretchOptions): Promise<void> {
    const setKey = new SetKey({ newKey })
    const edit = async (project: Project) => {
      if (newKey === project.key) return undefined
      if (!options.adjustsAudio) return { command: setKey }
      const transpose = new TransposeByChord(project.key, newKey)
      const target = Project.empty.copy({ id: project.id, ownBpm: project.bpm, key: newKey })
      const audio = await this.makeAudio({ ...options, project, target })
      const command = setKey.andThen(timestretchAllRegions({ audio, tempoRatio: 1, transpose }))
      return { command, adjustment: { audio, target } }
    }
    await this.perform(edit, options, t.studio.changeKey)
  }

  private get project(): Project {
    return this.store.get(ProjectState).project
  }

  /** `makeEdit` makes it for the song as it is, and nothing when there is nothing to do. */
  private async perform(
    makeEdit: (project: Project) => Promise<Edit | undefined>,
    options: StretchOptions,
    name: string,
  ) {
    const { id } = this.project
    try {
      let isOutdated = true
      while (isOutdated && this.project.id === id) {
        const { project } = this
        const edit = await makeEdit(project)
        if (!edit || options.cancelToken.aborted) return
        const command = onlyIn(id, ifItFits(project, edit.command))
        const hasFitted = await this.store.perform(command, 'persist', name)
        isOutdated = hasFitted === false
        if (hasFitted && edit.adjustment) this.keepFitting(edit.adjustment, options)
      }
    } catch (error) {
      if (!(error instanceof CanceledError)) throw error
    }
  }

  /** What was made of audio that somebody else has adjusted, or had adjusted until they undid it, is adjusted too. */
  private keepFitting({ audio, target: project }: Adjustment, options: StretchOptions): void {
    const made = new Map(Array.from(audio.values(), (data) => [data.id, data]))
    for (const [source, { id }] of audio) if (id !== source) this.sources.set(id, source)
    const isEdit = ({ ops }: JournalEntry) =>
      ops.some((op) => op instanceof SetRegionData && made.has(op.data.id))
    keepFitting(this.store, isEdit, async (target) => {
      if (haveSameTune(project, target)) return []
      const outdated = audioRegionsOf(target).flatMap(({ region }) => {
        const own = made.get(region.data.id)
        return own && this.isOutdated(region) ? [[own.id, own] as const] : []
      })
      const adjusted = await this.adjustAll(new Map(outdated), { ...options, project, target })
      // Somebody may have split, copied or moved regions since the edit.
      const present = committedProject(this.store.rootStateStream.value)
      const exchanges = [target, present].flatMap(audioRegionsOf).flatMap(({ trackId, region }) => {
        const data = adjusted.get(region.data.id)
        const exchange = data && { trackId, regionId: region.id, data }
        return exchange ? [[`${trackId} ${region.id}`, exchange] as const] : []
      })
      return [...new Map(exchanges).values()]
    })
  }

  /** Whether it, or what it was made from, was made from other audio than the region has had before by now. */
  private isOutdated({ id, data }: AudioRegion): boolean {
    const known = contentIdsOf(this.store.rootStateStream.value, id)
    for (let place = known.lastIndexOf(data.id); place > 0; place--) {
      const source = this.sources.get(known[place] as string)
      if (source !== known[place - 1]) return source !== undefined
    }
    return false
  }

  /** Gives what takes the place of all audio in the project. */
  private async makeAudio(change: Change): Promise<MadeAudio> {
    const made = new Map<string, AudioData>()
    const findOld = () => {
      const all = audioRegionsOf(this.project).map(({ region: { data } }) => [data.id, data] as const)
      return new Map(all.filter(([id]) => !made.has(id)))
    }
    do {
      await this.waitForContent(change)
      for (const [id, data] of await this.adjustAll(findOld(), change)) made.set(id, data)
      // Others may have added some, since it takes long.
    } while (findOld().size > 0 || isWaitingForContent(this.project))
    return made
  }

  /** Gives what takes the place of each, by the same ids. */
  private async adjustAll(old: ReadonlyMap<string, AudioData>, change: Change): Promise<MadeAudio> {
    const adjusting = Array.from(old, async ([id, data]) => {
      const progress = change.progress.addComposite()
      const adjusted = await this.adjust(data, { ...change, progress })
      progress.finish()
      return [id, adjusted] as const
    })
    return new Map(await Promise.all(adjusting))
  }

  /** Before they can be made anew, notes and recordings have to be here, and recordings on the service too. */
  private async waitForContent({ project, cancelToken }: Change) {
    const isReady = () => {
      const { resources } = this.store.get(ResourcesState)
      const isUnsaved = ({ id, ancestor, isDirty }: AudioData) =>
        isDirty && !ancestor && resources.get(id)?.isDirty !== false
      return (
        !isWaitingForContent(this.project) &&
        !audioRegionsOf(this.project).some(({ region }) => isUnsaved(region.data))
      )
    }
    const isOver = () => cancelToken.aborted || this.project.id !== project.id
    const changes = merge(this.store.rootStateStream, fromEvent(cancelToken, 'abort'))
    if (isOver()) throw new CanceledError()
    await firstValueFrom(changes.pipe(filter(() => isOver() || isReady())))
    if (isOver()) throw new CanceledError()
  }

  private async adjust(data: AudioData, change: Change): Promise<AudioData> {
    const { project, target } = change
    if (data.ancestor?.shouldNotStretch && target.bpm !== project.bpm) return data
    const loop = data.ancestor && (await this.loops.findLoop(data.ancestor.loopId))
    if (!loop) return this.stretch(data, change)
    const adjusted = await this.loops.getAudioLoopData(loop, target)
    if (!adjusted) throw new CanceledError()
    return adjusted
  }

  private async stretch(data: AudioData, change: Change): Promise<AudioData> {
    const { project, target, progress, cancelToken } = change
    const storage = this.storages.getProjectStorageManager(project.id)
    const file = await storage.readAudioBytes(data.blob, preferredAudioFormat, keyOf(data), 'project')
    if (!file) throw new Error(`Could not read audio bytes for audio data ${data.id}`)
    const [upload, job] = [progress.add('upload'), progress.addComposite()]
    const name = `${createUuid()}.${fileExtension(file.type) ?? preferredAudioFormat}`
    const onProgress = upload.progressRatio
    const source = await this.uploads.upload(name, file, { cancelToken, onProgress })
    const ratios = ratiosBetween(project, target)
    const bytes = await this.processes.timestretch2AndWait(source, ratios, job, cancelToken)
    const stretched = data.derive(data.blob)
    return stretched.copy({
      blob: await storage.storeAudioBytes(bytes, preferredAudioFormat, keyOf(stretched)),
    })
  }
}

const ratiosBetween = (from: Project, to: Project): Ratios => ({
  timeRatio: from.bpm / to.bpm,
  frequencyRatio: to.key ? 2 ** (new TransposeByChord(from.key, to.key).semiDiff() / 12) : 1,
})

/** What was made for one tempo and key fits no others, which somebody else may have chosen meanwhile. */
const ifItFits = (project: Project, edit: Command): Command<boolean> =>
  new GetProject().bind((present) => (haveSameTune(present, project) ? edit.replace(true) : pure(false)))

/** The audio of loops isn't needed: it comes anew from the service. */
const isWaitingForContent = ({ tracks }: Project): boolean =>
  tracks.values.some(({ regions }) =>
    regions.some(
      (region) => region.data.isLoading && !(region instanceof AudioRegion && region.data.ancestor),
    ),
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
