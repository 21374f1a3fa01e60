import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { GetProject, LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { SyncState } from '@quavella/acp/sync/SyncState'
import { keepWithProject } from '@quavella/acp/user_audio/audioFiles'
import { DeviceRecorder, type SoundBlock } from '@quavella/acp_platform/recorder/DeviceRecorder'
import { program } from '@quavella/freedux/Command'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { plainAudioRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { BehaviorSubject, distinctUntilChanged, filter, firstValueFrom, map, timeout } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import type { Named } from '../../services/Services.ts'
import { onlyIn } from '../../song/edit/onlyIn.ts'
import { FoldersState } from '../../song/projects/FoldersState.ts'
import type { Take } from '../../song/recording/Take.ts'
import { ideasOf, type TakeWriter } from '../../song/recording/TakeKeeper.ts'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'
import { MicrophoneAccess } from '../studio_session/MicrophoneAccess.tsx'

export type QuickRecordingNeeds = Named<
  | 'AudioEngineService'
  | 'ErrorReportingService'
  | 'PermissionService'
  | 'ProjectListService'
  | 'SnackBarService'
  | 'StorageManagerFactory'
  | 'TakeKeeper'
>

interface QuickRecordingState {
  readonly stage: 'waiting' | 'recording' | 'naming' | 'saving'
  /** Of the latest sound, in decibels below full scale. */
  readonly levels: readonly number[]
}

const place = { trackId: '', startPosition: 0, latency: 0 }
const name = 'Recording'
const mostLevels = 50
/** In milliseconds. */
const longestOpening = 30_000

/** Records an idea before there is a song for it, and makes a song of it. */
export class QuickRecordingSession {
  readonly state = new BehaviorSubject<QuickRecordingState>({ stage: 'waiting', levels: [] })
  private readonly services: QuickRecordingNeeds
  /** Stands for the recording that runs or is about to begin. */
  private attempt: symbol | undefined
  private recorder: DeviceRecorder | undefined
  private writer: TakeWriter | undefined
  private blocks: SoundBlock[] = []
  private take: Take | undefined
  /** A project that was made for the take, which is not in it yet. */
  private projectId: string | undefined
  /** Answers for an idea that was found: whether the user is done with it. */
  private settle: ((isDone: boolean) => void) | undefined
  private isOnScreen = false

  constructor(services: QuickRecordingNeeds) {
    this.services = services
  }

  /**
   * Looks for ideas that a page left behind as it ended, one after the other, and for takes whose song somebody has
   * deleted. Answers how to leave: what has no name yet then waits for the next visit.
   */
  connect(onFound: () => void): () => void {
    this.isOnScreen = true
    // Who is just being told that their song is gone reads that first.
    const readers = this.store.stateStream(SyncState).pipe(
      map(({ saveFailure }) => saveFailure?.edits !== 'dropped'),
      distinctUntilChanged(),
      filter((isRead) => isRead),
    )
    const looks = readers.subscribe(() => void this.recover(onFound))
    return () => {
      looks.unsubscribe()
      this.isOnScreen = false
      void this.end((writer) => writer.leave())
      this.settle?.(false)
    }
  }

  /** What the user has called the idea already, at an earlier try to save it. */
  get title(): string | undefined {
    return this.take?.name
  }

  readonly toggle = async (): Promise<void> => {
    if (this.recorder) return this.stop()
    // Somebody asks again while the microphone opens.
    if (this.attempt) return
    const attempt = Symbol('recording')
    this.attempt = attempt
    await tellFailure(this.services.snackBarService, () => this.record(attempt))
    if (this.attempt === attempt && !this.recorder) this.attempt = undefined
  }

  /** The idea is not worth keeping. */
  readonly discard = (): Promise<void> => this.end((writer) => writer.forget())

  /** Discards what there is, and goes on to what else was found. */
  async close(): Promise<void> {
    await this.discard()
    this.settle?.(true)
  }

  /**
   * Answers the id of a new project with the take, unless the user has gone elsewhere meanwhile. A failure leaves
   * everything for another try.
   */
  async save(title: string): Promise<string | undefined> {
    const { settle, take, writer } = this
    if (!take || this.state.value.stage === 'saving') return undefined
    const isWanted = () => this.take === take
    this.show('saving')
    let saved: string | undefined
    const isDone = await tellFailure(this.services.snackBarService, async () => {
      await this.services.takeKeeper.name(this.ideasId, take.id, title)
      const projectId = await this.findProject(title)
      if (!isWanted()) return
      this.projectId = projectId
      const idea = new AudioData({ id: createUuid(), blob: take.blob })
      const isKept = await this.fill(projectId, idea)
      if (isWanted()) this.writer = undefined
      if (!isKept) {
        // An idea that was found is not done with yet.
        if (this.settle === settle) this.settle = undefined
        void this.untilSent(projectId, idea).then((isSent) => {
          settle?.(isSent)
          return isSent ? writer?.forget() : writer?.leave()
        })
      }
      // Neither is a reason to save the take once more.
      await Promise.allSettled([
        isKept && writer?.forget(),
        this.services.projectListService.refreshFolderSearchSkeletons(),
      ])
      if (isWanted()) saved = projectId
    })
    if (!isDone && isWanted()) this.show('naming')
    return saved
  }

  private get store() {
    return this.services.audioEngineService.store
  }

  private get ideasId(): string {
    return ideasOf(this.store)
  }

  private async recover(onFound: () => void): Promise<void> {
    const { errorReportingService, takeKeeper } = this.services
    const ask = (take: Take): Promise<boolean> => {
      if (!this.isOnScreen || this.attempt || this.take) return Promise.resolve(false)
      this.take = take
      this.show('naming')
      onFound()
      const { promise, resolve } = Promise.withResolvers<boolean>()
      this.settle = resolve
      return promise
    }
    try {
      await takeKeeper.adopt(this.ideasId, (projectId) => this.isGone(projectId))
      await takeKeeper.recover(this.ideasId, ask)
    } catch (error) {
      errorReportingService.reportException(error)
    }
  }

  /** Asks the service, since the list may be older than the song. Who can't ask doesn't know. */
  private async isGone(projectId: string): Promise<boolean> {
    try {
      await this.services.projectListService.refreshFolderSearchSkeletons()
    } catch {
      return false
    }
    const { folders } = this.store.rootStateStream.value.get(FoldersState)
    return !folders.some(({ projects }) => projects.some(({ id }) => id === projectId))
  }

  private async record(attempt: symbol): Promise<void> {
    const isWanted = () => this.attempt === attempt
    if (!(await new MicrophoneAccess(this.services).ask()) || !isWanted()) return
    let isLost = false
    const recorder = await DeviceRecorder.open(
      (block) => isWanted() && this.add(block),
      () => {
        isLost = true
        if (isWanted()) void this.lose()
      },
    )
    if (!isWanted()) return recorder.close()
    this.recorder = recorder
    this.show('recording')
    if (isLost) await this.lose()
  }

  /** Begins anew. What the device has of the take goes or stays. */
  private async end(letGo: (writer: TakeWriter) => Promise<void>): Promise<void> {
    const { recorder, writer } = this
    this.attempt = undefined
    this.recorder = undefined
    this.writer = undefined
    this.blocks = []
    this.take = undefined
    this.projectId = undefined
    this.state.next({ stage: 'waiting', levels: [] })
    await recorder?.close()
    if (writer) await letGo(writer)
  }

  private add(block: SoundBlock): void {
    const { recorder } = this
    if (!recorder) return
    this.writer ??= this.services.takeKeeper.begin(this.ideasId, place, recorder.sampleRate)
    this.writer.add(block)
    this.blocks.push(block)
    const levels = [...this.state.value.levels, levelOf(block)].slice(-mostLevels)
    this.state.next({ stage: 'recording', levels })
  }

  private async stop(): Promise<void> {
    const { recorder, writer, blocks } = this
    this.attempt = undefined
    this.recorder = undefined
    await recorder?.close()
    if (this.blocks !== blocks) return
    if (!recorder || !writer) return this.show('waiting')
    const pieces = blocks.map((block) => new BufferAudioBlob(block, recorder.sampleRate))
    this.take = { ...place, id: writer.takeId, blob: BufferAudioBlob.join(pieces) }
    this.show('naming')
  }

  /** The microphone is gone. */
  private async lose(): Promise<void> {
    if (!this.recorder) return
    const message = { duration: 5000, bottomMargin: 12 }
    void this.services.snackBarService.showSnackBar(t.studio.microphoneLost, message)
    await this.stop()
  }

  private show(stage: QuickRecordingState['stage']): void {
    this.state.next({ ...this.state.value, stage })
  }

  /** One that an earlier try has left empty is taken again, under the latest title. */
  private async findProject(title: string): Promise<string> {
    const { projectId, services } = this
    if (projectId === undefined) return services.projectListService.createProject(title)
    await services.projectListService.renameProject(projectId, title)
    return projectId
  }

  /** Answers whether the idea also lies among the files of its song. On a full device it is sent from memory. */
  private async fill(projectId: string, idea: AudioData): Promise<boolean> {
    const { store } = this
    const { snackBarService, storageManagerFactory } = this.services
    await store.perform(new LoadProject(projectId), 'persist')
    const opened = store
      .stateStream(ProjectState)
      .pipe(filter(({ project }) => project.id === projectId && project.version > 0))
    await firstValueFrom(opened.pipe(timeout(longestOpening)))
    const kept = keepWithProject(idea, storageManagerFactory.getProjectStorageManager(projectId))
    const data = await kept.catch(() => idea)
    const preset = store.rootStateStream.value.get(PresetsState).getDefaultOrEmpty(TrackType.vocals)
    const edit = program(function* () {
      const { tempo } = yield* new GetProject()
      const { id: trackId } = yield* new AddTrack(name, preset, TrackType.vocals)
      yield* new AddAudioRegion({
        ...plainAudioRegion,
        trackId,
        regionId: createUuid(),
        data,
        dataStart: 0,
        dataEnd: data.duration,
        startBeat: 0,
        length: data.duration * tempo.beatsPerSecond,
        name,
      })
      return true
    })
    const isAdded = await store.perform(onlyIn(projectId, edit), 'persist')
    if (!isAdded) throw new Error('Another song was opened before the idea was in its own')
    return tellFailure(snackBarService, () => kept)
  }

  /** Answers false when the song is closed before the service has the idea. */
  private async untilSent(projectId: string, { id }: AudioData): Promise<boolean> {
    const isSent = ({ project }: ProjectState) =>
      project.id === projectId
        ? project.audioRegions.some(
            ({ audioData }) => audioData.id === id && audioData.serverId !== undefined,
          )
        : undefined
    const answers = this.store.stateStream(ProjectState).pipe(map(isSent))
    return (await firstValueFrom(answers.pipe(filter((answer) => answer !== false)))) === true
  }
}

function levelOf(channels: SoundBlock): number {
  let peak = 0
  for (const samples of channels) for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
  return 20 * Math.log10(Math.max(peak, 1e-5))
}
