import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { SyncState } from '@quavella/acp/sync/SyncState'
import { DeviceRecorder, type SoundBlock } from '@quavella/acp_platform/recorder/DeviceRecorder'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { ignored } from '@quavella/qutils/promises'
import { BehaviorSubject, distinctUntilChanged, filter, firstValueFrom, map, timeout } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import type { Named } from '../../services/Services.ts'
import { FoldersState } from '../../song/projects/FoldersState.ts'
import { bringHome } from '../../song/recording/bringHome.ts'
import type { KeptTake } from '../../song/recording/KeptTake.ts'
import type { Take } from '../../song/recording/Take.ts'
import type { TakeWriter } from '../../song/recording/TakeWriter.ts'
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
  /** What the device has of it. */
  private kept: KeptTake | undefined
  /** A project that was made for the take, which is not in it yet. */
  private projectId: string | undefined
  /** The user is done with an idea that was found. */
  private goOn = () => {}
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
      void this.end((kept) => kept.leave())
      this.goOn()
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
  readonly discard = (): Promise<void> => this.end((kept) => kept.forget())

  /** Discards what there is, and goes on to what else was found. */
  async close(): Promise<void> {
    await this.discard()
    this.goOn()
  }

  /**
   * Answers the id of a new project with the take, unless the user has gone elsewhere meanwhile. A failure leaves
   * everything for another try.
   */
  async save(title: string): Promise<string | undefined> {
    const { kept, take } = this
    if (!kept || !take || this.state.value.stage === 'saving') return undefined
    const isWanted = () => this.take === take
    this.show('saving')
    let saved: string | undefined
    const isDone = await tellFailure(this.services.snackBarService, async () => {
      await kept.name(title)
      const projectId = await this.findProject(title)
      if (!isWanted()) return
      this.projectId = projectId
      await this.open(projectId)
      await kept.reach('kept', projectId)
      // Wherever it was sung, it begins its own song.
      const idea = { ...place, blob: take.blob }
      const isHome = await bringHome(idea, kept, { ...this.services, store: this.store })
      if (!isHome) throw new Error('Another song was opened before the idea was in its own')
      if (isWanted()) this.kept = undefined
      // This is no reason to save the take once more.
      await ignored(this.services.projectListService.refreshFolderSearchSkeletons())
      if (isWanted()) saved = projectId
    })
    if (!isDone && isWanted()) this.show('naming')
    return saved
  }

  private get store() {
    return this.services.audioEngineService.store
  }

  private async recover(onFound: () => void): Promise<void> {
    const { errorReportingService, takeKeeper } = this.services
    const ask = async (take: Take, kept: KeptTake): Promise<void> => {
      if (!this.isOnScreen || this.attempt || this.take) return kept.leave()
      this.kept = kept
      this.take = take
      this.show('naming')
      onFound()
      const { promise, resolve } = Promise.withResolvers<void>()
      this.goOn = resolve
      await promise
    }
    try {
      await takeKeeper.adopt((projectId) => this.isGone(projectId))
      await takeKeeper.recover('', ask)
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
    return !this.store.get(FoldersState).hasProject(projectId)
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
  private async end(letGo: (kept: KeptTake) => Promise<void>): Promise<void> {
    const { recorder, writer, kept = writer } = this
    this.attempt = undefined
    this.recorder = undefined
    this.writer = undefined
    this.blocks = []
    this.take = undefined
    this.kept = undefined
    this.projectId = undefined
    this.state.next({ stage: 'waiting', levels: [] })
    await recorder?.close()
    if (kept) await letGo(kept)
  }

  private add(block: SoundBlock): void {
    const { recorder } = this
    if (!recorder) return
    this.writer ??= this.services.takeKeeper.begin('', place, recorder.sampleRate)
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
    writer.end()
    this.writer = undefined
    this.kept = writer
    this.take = { ...place, blob: BufferAudioBlob.join(pieces) }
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

  private async open(projectId: string): Promise<void> {
    await this.store.perform(new LoadProject(projectId), 'persist')
    const opened = this.store
      .stateStream(ProjectState)
      .pipe(filter(({ project }) => project.id === projectId && project.version > 0))
    await firstValueFrom(opened.pipe(timeout(longestOpening)))
  }
}

function levelOf(channels: SoundBlock): number {
  let peak = 0
  for (const samples of channels) for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
  return 20 * Math.log10(Math.max(peak, 1e-5))
}
