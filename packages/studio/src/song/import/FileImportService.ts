import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { AudioFileFormat } from '@quavella/acp/storage/AudioFileFormat'
import { AudioFileImportController } from '@quavella/acp/user_audio/AudioFileImportController'
import { AudioFileHeader } from '@quavella/acp_platform/audio_files/AudioFileHeader'
import { aiffToWav } from '@quavella/acp_platform/audio_files/aiffToWav'
import { convertAudio } from '@quavella/acp_platform/codecs/convertAudio'
import { isInMemory, openFileSystem } from '@quavella/acp_platform/openStoredFile'
import { program } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { Logger } from '@quavella/qlogger/Logger'
import { FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import { minLength } from '@quavella/qproject/regions/Region'
import { plainAudioRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { roundToPrecision } from '@quavella/qutils/numbers'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { t } from '../../i18n/strings.ts'
import { ErrorClass } from '../../ui/error_reporting/ErrorClass.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import type { AudioEngineService } from '../audio_engine/AudioEngineService.ts'
import { newTrackColor } from '../edit/newTrackColor.ts'
import { onlyIn } from '../edit/onlyIn.ts'
import { clearTrackSpace } from '../edit/track_util.ts'
import { pickFile } from './pickFile.ts'
import { RunningImports } from './RunningImports.ts'

interface Needs {
  readonly audioEngineService: AudioEngineService
  readonly snackBarService: SnackBarService
}

interface Place {
  /** In seconds. */
  readonly position?: number
  /** Without one, a track is added. */
  readonly track?: Track | undefined
}

/** The engine plays these as they are. */
const ownFormats = ['wav', 'mp3', 'ogg'] as const satisfies readonly AudioFileFormat[]
const otherFormats = [
  ...['m4a', 'aac', 'mp4', 'oga', 'opus', 'flac', 'wma', 'aiff', 'aif', 'amr', 'caf', 'alac', 'webm', 'mov'],
]
const mostBytes = 2 ** 31
const messageDuration = 5000
/** Of the time that an import takes. Then the file is written, which takes nearly as long. */
const conversionShare = 0.6
const type = TrackType.loop

const logger = new Logger('FileImportService')

/** Why a file is no part of the song now; for the user. */
class ImportFailure extends Error {}

interface Work {
  /** Of the running import. */
  readonly id: string
  readonly projectId: string
  readonly signal: AbortSignal
}

/** Brings audio files of the device into the open project. */
export class FileImportService {
  readonly running = new RunningImports()
  private readonly store: BaseStore
  private readonly files: AudioFileImportController
  private readonly snackBarService: SnackBarService

  constructor({ audioEngineService, snackBarService }: Needs) {
    this.store = audioEngineService.store
    this.files = audioEngineService.getController(AudioFileImportController)
    this.snackBarService = snackBarService
  }

  /** Answers the track that has the audio now; none when the user has changed their mind, or was told why not. */
  async importAudioToTrack({ position = 0, track }: Place = {}): Promise<Track | undefined> {
    const { projectId } = this
    const file = await pickFile([...otherFormats, ...ownFormats].map((extension) => `.${extension}`))
    if (!file) return undefined
    const name = file.name.replace(/\.[^.]*$/, '')
    const wish = new AbortController()
    const cancel = () => {
      wish.abort()
      this.running.remove(id)
    }
    const id = this.running.add({ projectId, name, trackId: track?.id, position, cancel })
    try {
      const audio = await this.importAudio(file, { id, projectId, signal: wish.signal })
      const receiver = await this.place(audio, name, { projectId, position, track })
      const { blob } = audio
      if (receiver && blob instanceof FileAudioBlob && isInMemory(blob.filePath)) {
        const reason = await openFileSystem().then(() => ErrorClass.deviceFull, ErrorClass.fromError)
        await this.tell(reason.userFacingDescription)
      }
      return receiver
    } catch (error) {
      if (wish.signal.aborted) return undefined
      if (!(error instanceof ImportFailure)) throw error
      await this.tell(error.message)
      return undefined
    } finally {
      this.running.remove(id)
    }
  }

  private get projectId(): string {
    return this.store.get(ProjectState).project.id
  }

  private async tell(message: string): Promise<void> {
    await this.snackBarService.showSnackBar(message, { duration: messageDuration })
  }

  private async importAudio(file: File, work: Work): Promise<AudioData> {
    if (file.size > mostBytes) throw new ImportFailure('File is too large to import')
    const extension = file.name.split('.').at(-1)?.toLowerCase() ?? ''
    const format = ownFormats.find((each) => each === extension)
    if (!format && !otherFormats.includes(extension)) {
      throw new ImportFailure(`Unsupported audio format: ${extension}`)
    }
    try {
      const { duration } = await AudioFileHeader.read(file)
      this.running.update(work.id, { duration })
    } catch {
      // Not every format tells its length without being decoded.
    }
    try {
      return format
        ? await this.keep(file, format, work)
        : await this.keep(await this.convert(file, extension, work), 'wav', work)
    } catch (error) {
      logger.warn(`The file ${file.name} can't be read`, error)
      throw new ImportFailure('Could not extract audio from this file')
    }
  }

  private convert(file: File, extension: string, { id, signal }: Work): Promise<Blob> {
    if (extension === 'aiff' || extension === 'aif') return aiffToWav(file)
    const onProgress = (progress: number) => this.running.update(id, { progress: progress * conversionShare })
    return convertAudio(file, 'wav', { signal, onProgress })
  }

  /** Leaves no file behind that will be in no song. */
  private async keep(file: Blob, format: AudioFileFormat, { signal, projectId }: Work): Promise<AudioData> {
    const isWanted = () => !signal.aborted && this.projectId === projectId
    if (!isWanted()) throw new Error('Nobody waits for the file any more')
    const audio = await this.files.importAudioFile(file, format)
    const { tempo } = this.store.get(ProjectState).project
    const isLongEnough = audio.duration * tempo.beatsPerSecond >= minLength
    if (isWanted() && isLongEnough) return audio
    await this.files.discard(audio, format, projectId)
    throw new Error('The file is too short for a region, or nobody waits for it any more')
  }

  private place(
    data: AudioData,
    name: string,
    { projectId, position = 0, track }: Place & { projectId: string },
  ): Promise<Track | undefined> {
    const color = newTrackColor(type)
    const regionId = createUuid()
    const preset = this.store.get(PresetsState).getDefaultOrEmpty(type)
    const edit = program(function* () {
      const { tempo, tracks } = yield* new GetProject()
      const startBeat = tempo.positionToBeat(position)
      const length = roundToPrecision(data.duration * tempo.beatsPerSecond)
      // Somebody may have removed it meanwhile.
      const known = track && tracks.values.find(({ id }) => id === track.id)
      const receiver = known ?? (yield* new AddTrack(name, preset, type, { trackId: createUuid(), color }))
      const trackId = receiver.id
      yield* clearTrackSpace(new Set(), trackId, startBeat + length, startBeat)
      const window = { dataStart: 0, dataEnd: data.duration, startBeat, length }
      yield* new AddAudioRegion({ ...plainAudioRegion, trackId, regionId, data, name, ...window })
      return receiver
    })
    return this.store.perform(
      onlyIn(projectId, edit),
      'persist',
      t.contributor.importFile({ fileName: name }),
    )
  }
}
