/*
 * Fills a listed song with its notes and the peaks of its audio without opening it in the store.
 * Notes and audio go through two separate pools, and each result is merged into one growing
 * content that is reported by onChange and returned at the end. A failure becomes an empty value
 * plus the isPartial mark, so one lost file does not make the load fail. Audio is looked for on
 * the device first and downloaded only when the options allow it.
 */
import { ContentClients } from '@quavella/acp/resources/ContentClients'
import { downloadText } from '@quavella/acp/resources/downloadText'
import type { Transfer } from '@quavella/acp/resources/ResourceKind'
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { UserAudio } from '@quavella/acp/user_audio/UserAudio'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import type { Project } from '@quavella/qproject/project/Project'
import { findPeaks } from './findPeaks.ts'
import { PeakData } from './PeakData.ts'
import { PeakDataState } from './PeakDataState.ts'

interface Needs {
  readonly httpClient: HttpClient
  readonly storageManagerFactory: StorageManagerFactory
}

/** A song to look at, with the notes and the look of the audio that are here. */
export interface SongContent {
  readonly project: Project
  readonly peaks: PeakDataState
  /** Something could not be had, at least for now. */
  readonly isPartial?: boolean
}

/**
 * An abort does not reject: running jobs are left to settle, no new ones start, and load resolves
 * with what it has.
 */
interface Options {
  readonly signal: AbortSignal
  /** Of recordings only those that are on this device: others take megabytes. */
  readonly isFrugal?: boolean
  /** Called with all that is here, each time that there is more. */
  readonly onChange?: (content: SongContent) => void
}

/** Files are large, and others wait for the network too. */
const atOnce = 3

/** Brings what the regions of a song hold that is not open: to be seen, not to be heard. */
export class SongContentService {
  private readonly clients: ContentClients
  private readonly audio: UserAudio
  private readonly storages: StorageManagerFactory

  constructor({ httpClient, storageManagerFactory }: Needs) {
    this.clients = new ContentClients(httpClient)
    this.storages = storageManagerFactory
    this.audio = new UserAudio(
      this.clients,
      async () => undefined,
      () => 0,
    )
  }

  /** What can't be had looks empty. */
  async load(listed: Project, { signal, isFrugal = false, onChange }: Options): Promise<SongContent> {
    // Replaced by a new object at each change, never mutated, so a listener may keep what it was
    // given.
    let content: SongContent = { project: listed, peaks: PeakDataState.empty }
    const change = (changes: Partial<SongContent>) => {
      content = { ...content, ...changes }
      if (!signal.aborted) onChange?.(content)
    }
    // Made for use in a catch: it marks the content and hands back the substitute. It doesn't call
    // onChange itself; the change that follows carries the mark along.
    const miss = <Value>(instead: Value): Value => {
      content = { ...content, isPartial: true }
      return instead
    }
    const transferOf = <Resource extends LoadableResource>(resource: Resource): Transfer<Resource> => ({
      resource,
      projectId: listed.id,
      storage: this.storages.getProjectStorageManager(listed.id),
      signal,
      onProgress() {},
    })
    const loadNotes = async (data: NoteData) => {
      const notes = await this.findNotes(transferOf(data)).catch(() => miss(NoteBlob.of([])))
      // content.project is read after the wait. Starting from listed instead would drop the notes
      // that other jobs have merged meanwhile.
      change({ project: withNotes(content.project, data.id, notes) })
    }
    const loadAudio = async (data: AudioData) => {
      // Undefined without an error, as for a recording left out by isFrugal, gives an empty look
      // but doesn't make the content partial.
      const found = await this.findPeaks(transferOf(data), isFrugal).catch(() => miss(undefined))
      // Must stay below the await, since other jobs may have added peaks while this one waited.
      const { peaks } = content.peaks
      change({ peaks: content.peaks.copy({ peaks: peaks.set(data.id, found ?? PeakData.create()) }) })
    }
    // What is heard first in the song is brought first.
    const byStart = (a: { startBeat: number }, b: { startBeat: number }) => a.startBeat - b.startBeat
    const notes = listed.noteRegions.toSorted(byStart).map(({ noteData }) => noteData)
    const audio = listed.audioRegions.toSorted(byStart).map(({ audioData }) => audioData)
    // Each call has its own pool of three, so up to six loads run at once.
    await Promise.all([forEach(notes, loadNotes, signal), forEach(audio, loadAudio, signal)])
    return content
  }

  private async findNotes(transfer: Transfer<NoteData>): Promise<NoteBlob> {
    const { json } = await downloadText(this.clients, transfer, 'not')
    return NoteBlob.fromJson(json)
  }

  private async findPeaks(transfer: Transfer<AudioData>, isFrugal: boolean): Promise<PeakData | undefined> {
    const here = await this.audio.readFromStorage(transfer)
    const data = here ?? (isFrugal ? undefined : await this.audio.download(transfer))
    // Peaks are read by file path, so audio that isn't backed by a file yields none.
    if (!(data?.blob instanceof FileAudioBlob)) return undefined
    const { filePath } = data.blob
    const peaks = await findPeaks(filePath, transfer.signal)
    // findPeaks reports an unreadable file as undefined. Throwing sets it apart from a recording
    // that was passed over, so that load marks the content as partial.
    if (!peaks) throw new Error(`${filePath} can't be read`)
    return peaks
  }
}

/** Regions may share what they hold. */
async function forEach<Content extends LoadableResource>(
  contents: readonly Content[],
  load: (content: Content) => Promise<void>,
  signal: AbortSignal,
): Promise<void> {
  // One iterator is shared by all workers, so each item is taken once. Regions with the ids a, b,
  // a leave a and b: two workers load one each, and the third finds nothing to do.
  const rest = [...new Map(contents.map((content) => [content.id, content])).values()].values()
  const work = async () => {
    for (const content of rest) {
      if (signal.aborted) return
      await load(content)
    }
  }
  await Promise.all(Array.from({ length: atOnce }, work))
}

/**
 * Fills every region that holds this id, in whatever track, since forEach loads shared notes only
 * once.
 */
const withNotes = (project: Project, id: string, notes: NoteBlob): Project =>
  project.copy({
    tracks: project.tracks.mapValues((track) => {
      const lacking = track.noteRegions.values.filter(({ noteData }) => noteData.id === id)
      return track.updateRegions(
        lacking.map((region) => region.fill(region.noteData.copy({ blob: notes }), track.type)),
      )
    }),
  })
