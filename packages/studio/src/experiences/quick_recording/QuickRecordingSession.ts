/*
 * Records from the microphone without an open project and turns the take into a new project with
 * one vocal track. Blocks of sound flow from the recorder into add, which hands them to a writer
 * that keeps them on the device, collects them in memory and publishes their levels. Stopping
 * joins them into a take to be named, and save creates the project and fills it. The stage in the
 * state goes from waiting to recording, naming and saving, and back to naming if saving fails.
 */
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { GetProject, LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { keepWithProject } from '@quavella/acp/user_audio/audioFiles'
import { DeviceRecorder, type SoundBlock } from '@quavella/acp_platform/recorder/DeviceRecorder'
import { program } from '@quavella/freedux/Command'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { TrackType } from '@quavella/qproject/tracks/TrackType'
import { ignored } from '@quavella/qutils/promises'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { BehaviorSubject, filter, firstValueFrom, timeout } from 'rxjs'
import type { Named } from '../../applications/container/Services.ts'
import type { Take } from '../../creator/recording/Take.ts'
import type { TakeWriter } from '../../creator/recording/TakeKeeper.ts'
import { ErrorClass } from '../../mechanisms/error_reporting/ErrorClass.ts'

export type QuickRecordingNeeds = Named<
  | 'AudioEngineService'
  | 'PermissionService'
  | 'ProjectListService'
  | 'SnackBarService'
  | 'StorageManagerFactory'
  | 'TakeKeeper'
>

export interface QuickRecordingState {
  readonly stage: 'waiting' | 'recording' | 'naming' | 'saving'
  /** Of the latest sound, in decibels below full scale. */
  readonly levels: readonly number[]
}

/** Where ideas lie on the device that belong to no project yet. */
const ideasId = 'ideas'
/**
 * Stands in for a position in a project, which a take needs but an idea doesn't have yet.
 */
const place = { trackId: '', startPosition: 0, latency: 0 }
const name = 'Recording'
const mostLevels = 50
/** In milliseconds. */
const longestOpening = 30_000

/** Records an idea before there is a song for it, and makes a song of it. */
export class QuickRecordingSession {
  readonly state = new BehaviorSubject<QuickRecordingState>({ stage: 'waiting', levels: [] })
  private readonly services: QuickRecordingNeeds
  /**
   * Set only while recording: toggle reads it to choose between start and stop, and add to turn
   * away late blocks.
   */
  private recorder: DeviceRecorder | undefined
  private writer: TakeWriter | undefined
  private blocks: SoundBlock[] = []
  private take: Omit<Take, 'id'> | undefined
  /** A project that was made for the take, which is not in it yet. */
  private projectId: string | undefined

  constructor(services: QuickRecordingNeeds) {
    this.services = services
  }

  /** Looks for an idea that a page left behind as it ended; answers whether there is one to name. */
  async recover(onFound: () => Promise<void>): Promise<void> {
    await this.services.takeKeeper.recover(ideasId, async (take) => {
      this.take = take
      this.show('naming')
      await onFound()
      return true
    })
  }

  readonly toggle = async (): Promise<void> => {
    if (this.recorder) return this.stop()
    // Asked before discard, so a refusal leaves an earlier take as it was.
    if (!(await this.services.permissionService.requestMicrophonePermission())) return
    // Clears the last take and its blocks, which would otherwise be joined to the new recording.
    await this.discard()
    this.recorder = await DeviceRecorder.open((block) => this.add(block))
    this.show('recording')
  }

  /** The idea is not worth keeping. */
  readonly discard = async (): Promise<void> => {
    // Closed before the writer forgets, so that the recording has ended when its kept copy goes.
    await this.recorder?.close()
    this.recorder = undefined
    this.blocks = []
    this.take = undefined
    await this.writer?.forget()
    this.writer = undefined
    this.state.next({ stage: 'waiting', levels: [] })
  }

  /** Answers the id of a new project with the take. A failure leaves everything for another try. */
  async save(title: string): Promise<string | undefined> {
    const { take } = this
    // The stage guards against a second press. It stays at saving after a success, so the same
    // take doesn't become two songs.
    if (!take || this.state.value.stage === 'saving') return undefined
    this.show('saving')
    try {
      const { projectListService } = this.services
      // After a failed try the project from that try is used again, so that trying again doesn't
      // leave empty projects behind.
      const projectId = this.projectId ?? (await projectListService.createProject(title))
      this.projectId = projectId
      await this.fill(projectId, take.blob)
      // The next idea becomes a song of its own.
      this.projectId = undefined
      await this.writer?.forget()
      // A list that is not up to date is no reason to save the take once more.
      await ignored(projectListService.refreshFolderSearchSkeletons())
      return projectId
    } catch (error) {
      const { userFacingDescription } = ErrorClass.fromError(error)
      this.services.snackBarService.showSnackBarAndReportError(userFacingDescription, error)
      this.show('naming')
      return undefined
    }
  }

  private add(block: SoundBlock): void {
    const { recorder } = this
    if (!recorder) return
    // Begun with the first block, so a recording without sound leaves nothing on the device.
    this.writer ??= this.services.takeKeeper.begin(ideasId, place, recorder.sampleRate)
    this.writer.add(block)
    this.blocks.push(block)
    // Keeps the newest 50: the 51st level pushes out the first.
    const levels = [...this.state.value.levels, levelOf(block)].slice(-mostLevels)
    this.state.next({ stage: 'recording', levels })
  }

  private async stop(): Promise<void> {
    const { recorder, blocks } = this
    // Cleared before the wait, so that blocks that arrive while the recorder closes are ignored.
    this.recorder = undefined
    await recorder?.close()
    // Without a single block there is nothing to name.
    if (!recorder || blocks.length === 0) return this.show('waiting')
    const pieces = blocks.map((block) => new BufferAudioBlob(block, recorder.sampleRate))
    this.take = { ...place, blob: BufferAudioBlob.join(pieces) }
    this.show('naming')
  }

  private show(stage: QuickRecordingState['stage']): void {
    this.state.next({ ...this.state.value, stage })
  }

  /**
   * Opens the project, stores the sound with it and then adds track and region. A failure at any
   * step reaches save, which lets the user try again.
   */
  private async fill(projectId: string, blob: BufferAudioBlob): Promise<void> {
    const { audioEngineService, storageManagerFactory } = this.services
    const { store } = audioEngineService
    await store.perform(new LoadProject(projectId), 'persist')
    // Performing the load is not taken as proof that the project is there. This waits for the
    // right id with a version above 0, and fails after 30 seconds rather than leaving the stage at
    // saving for good.
    const opened = store
      .stateStream(ProjectState)
      .pipe(filter(({ project }) => project.id === projectId && project.version > 0))
    await firstValueFrom(opened.pipe(timeout(longestOpening)))
    const data = new AudioData({ id: createUuid(), blob })
    // The sound is stored before a region refers to it, so the project doesn't point to audio that
    // was not kept.
    await keepWithProject(data, storageManagerFactory.getProjectStorageManager(projectId))
    const preset = store.rootStateStream.value.get(PresetsState).getDefaultForTrackType(TrackType.vocals)
    if (!preset) throw new ReferenceError('There is no sound for voices')
    // One program, as each step needs the result of another: the region needs the id of the new
    // track, and its length the project's tempo. At 2 beats a second, a take of 10 seconds is 20
    // beats long.
    const edit = program(function* () {
      const { tempo } = yield* new GetProject()
      const { id: trackId } = yield* new AddTrack(name, preset, TrackType.vocals)
      yield* new AddAudioRegion({
        trackId,
        regionId: createUuid(),
        data,
        dataStart: 0,
        dataEnd: data.duration,
        startBeat: 0,
        length: data.duration * tempo.beatsPerSecond,
        fadeInBeats: 0,
        fadeOutBeats: 0,
        transcript: undefined,
        name,
        muted: false,
        regionMetadata: [],
      })
    })
    await store.perform(edit, 'persist')
  }
}

/**
 * The loudest sample of all channels, in decibels: 1 gives 0 and 0.5 about -6. The floor of
 * 0.00001 makes silence -100, where the logarithm of 0 would be minus infinity.
 */
function levelOf(channels: SoundBlock): number {
  let peak = 0
  for (const samples of channels) for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
  return 20 * Math.log10(Math.max(peak, 1e-5))
}
