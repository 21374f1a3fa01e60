/*
 * Finds tracks with plug-ins unknown to this device and has the loader fetch audio rendered for
 * exactly their present state. Changes of project, freezes or definitions lead to a new list of
 * wanted stems; each is then read from storage or downloaded, and the loaded resource becomes a
 * command that freezes its track. The checksum ties these steps together: it picks the stem, names
 * the stored file and decides at the end whether the audio still fits.
 */
import { type Command, program } from '@quavella/freedux/Command'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { NotYetAvailableException } from '@quavella/qapirequest/RemoteException'
import { NoRetry } from '@quavella/qapirequest/Retry'
import { Logger } from '@quavella/qlogger/Logger'
import type { AudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import type { Project } from '@quavella/qproject/project/Project'
import { number, optional, text } from '@quavella/qutils/codecs'
import { collect } from '@quavella/qutils/iterables'
import { ForeverTaskRetry } from '@quavella/qutils/TaskRetry'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Stem1 } from '@quavella/qv_api_client/content/StemApi'
import { combineLatest, debounceTime, type Subscription } from 'rxjs'
import { FreezeChecksum } from '../audio/freezing/FreezeChecksum.ts'
import { FreezeState, MaterializeTrackFreeze, TrackFreezeState } from '../audio/freezing/TrackFreezeState.ts'
import { FxDefinitionsState } from '../fx_registry/FxDefinitionsState.ts'
import { GetProject } from '../project_management/commands/projectCommands.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { DownloadKind, Transfer } from '../resources/ResourceKind.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { preferredAudioFormat } from '../storage/AudioFileFormat.ts'
import { keyOf, StemAudioResource } from './StemResource.ts'

const logger = new Logger('StemDownloadService', { scope: 'ACP' })

/** Lets tracks sound whose plug-ins this device lacks: they play as somebody else has rendered them. */
export class StemDownloadService implements Service, DownloadKind<StemAudioResource> {
  readonly type = StemAudioResource
  /**
   * A stem may be missing until another device has rendered it, so giving up after a few tries
   * would leave the track silent. Waits are capped at two minutes.
   */
  readonly downloadRetry = new ForeverTaskRetry({ delay: 5000, maxDelay: 120_000 })
  readonly downloadsAtOnce = 3
  private readonly clients: ContentClients
  private readonly loader: ResourceLoaderService
  /**
   * Set only while a request for the list of stems is running.
   */
  private pendingStems: Promise<readonly Stem1[]> | undefined
  private subscription: Subscription | undefined

  constructor(clients: ContentClients, loader: ResourceLoaderService) {
    this.clients = clients
    this.loader = loader
  }

  async init(store: BaseStore): Promise<void> {
    const projects = store.stateStream(ProjectState)
    const freezes = store.stateStream(TrackFreezeState)
    const definitions = store.stateStream(FxDefinitionsState)
    // Nothing happens until all three states have arrived once. Checksums are calculated for each
    // affected track, so a burst of edits is left to settle for half a second first.
    this.subscription = combineLatest([projects, freezes, definitions])
      .pipe(debounceTime(500))
      .subscribe(([{ project }, frozen, known]) => this.follow(project, frozen, known))
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
  }

  /** Freezes the track with its audio, if it still sounds like that. */
  toCommand({ trackId, checksum, audioData, startBeat }: StemAudioResource): Command {
    return program(function* () {
      // The project is read when the command runs, not when the download began: meanwhile the
      // track may have been deleted or edited.
      const project = yield* new GetProject()
      if (!project.tracks.has(trackId) || audioData === undefined || startBeat === undefined) return
      // An edit during the download changes the checksum, and the old audio would then hide that
      // edit.
      if (FreezeChecksum.calculate(project, trackId) !== checksum) return
      logger.info(`Freezing track ${trackId} with what was rendered elsewhere (checksum ${checksum})`)
      // The stem carries its start in beats, while a freeze wants a position, so the project's
      // present tempo converts it.
      const startPosition = project.tempo.beatToPosition(startBeat)
      const freezeState = new FreezeState({ freezeChecksum: checksum, data: audioData, startPosition })
      yield* new MaterializeTrackFreeze({ trackId, freezeState })
    })
  }

  markFailed({ trackId, checksum }: StemAudioResource): StemAudioResource {
    // Track and checksum stay, and so does the id; the missing audio keeps the resource from
    // counting as loaded.
    return new StemAudioResource({ trackId, checksum, loadFailed: true })
  }

  async readFromStorage(transfer: Transfer<StemAudioResource>): Promise<StemAudioResource | undefined> {
    const { projectId, resource, storage } = transfer
    const key = keyOf(projectId, resource)
    const blob = await storage.readPlatformAudioBlob(key, 'project')
    if (!blob) return undefined
    const metadata = await storage.getMetadata(key, 'project')
    const startBeat = optional(number).read(metadata.startBeat)
    // Without its start beat the audio can't be placed in the song, so such a file counts as not
    // stored.
    if (startBeat === undefined) return undefined
    return toLoaded(resource, blob, startBeat, optional(text).read(metadata.serverId))
  }

  async download(transfer: Transfer<StemAudioResource>): Promise<StemAudioResource> {
    const { projectId, resource, storage, signal } = transfer
    const { trackId, checksum } = resource
    const stems = await this.getStems(this.loader.project)
    // The shared request knows nothing of this transfer's signal, so a cancelled transfer stops
    // here, once the list has come.
    signal.throwIfAborted()
    const stem = stems.find((candidate) => candidate.trackId === trackId)
    // This covers both a track without any stem and a stem of another state of the track.
    if (stem?.checksum !== checksum) {
      const message = `No stem for track ${trackId} at checksum ${checksum} yet`
      throw new NotYetAvailableException({ message, uri: '', statusCode: 0 })
    }
    const { blobId, startBeat } = stem
    const { assets, downloads } = this.clients
    // A failed request ends this attempt at once instead of being repeated within it;
    // `downloadRetry` belongs to the download as a whole.
    const options = { cancelToken: signal, retry: new NoRetry() }
    const { url, headers } = await assets.getBlobUrlByServerId(
      projectId,
      blobId,
      preferredAudioFormat,
      options,
    )
    if (!url) throw new Error(`No blob URL for stem ${blobId} (track ${trackId})`)
    const bytes = await downloads.download('bytes', url, { headers, cancelToken: signal })
    // The key and the metadata match what readFromStorage looks for: the start beat is needed
    // there to use the file again.
    const blob = await storage.storeAudioBytes(bytes, preferredAudioFormat, keyOf(projectId, resource), {
      metadata: { serverId: blobId, startBeat },
    })
    return toLoaded(resource, blob, startBeat, blobId)
  }

  /** Downloads that begin together share one request. */
  private getStems({ id, version }: Project): Promise<readonly Stem1[]> {
    this.pendingStems ??= this.clients.stems
      .getStemProject1(id, version)
      .then((stems) => stems ?? [])
      .finally(() => {
        // Cleared after failure as well as success, so that a later download asks anew and finds
        // stems that were added since.
        this.pendingStems = undefined
      })
    return this.pendingStems
  }

  private follow(project: Project, freezes: TrackFreezeState, definitions: FxDefinitionsState): void {
    // A project without a positive version has no list of stems requested for it.
    if (project.version <= 0) return
    const wanted = collect(project.tracks.values, ({ id: trackId, mixerChannelState }) => {
      // One unknown plug-in is enough. Inserts without a plug-in id don't count, even if their
      // name has no definition.
      const isMute = mixerChannelState.inserts.some(
        ({ pluginId, name }) => pluginId !== undefined && !definitions.get(name),
      )
      if (!isMute) return undefined
      const checksum = FreezeChecksum.calculate(project, trackId)
      const { isFrozen, freezeChecksum } = freezes.getFreezeStateForTrack(trackId)
      // A track frozen at checksum A that has since changed to B is wanted again; one still at A
      // is left alone.
      if (isFrozen && freezeChecksum === checksum) return undefined
      return new StemAudioResource({ trackId, checksum, loadFailed: false })
    })
    // The loader gets the whole list each time, even when it is empty.
    this.loader.setPendingDownloads(this, project.id, wanted)
  }
}

const toLoaded = (
  { trackId, checksum }: StemAudioResource,
  blob: AudioBlob,
  startBeat: number,
  serverId: string | undefined,
): StemAudioResource => {
  // The id is new on every load, so the same stem read twice gives two different ids; `serverId`
  // is what stays the same.
  const audioData = new AudioData({ id: createUuid(), serverId, blob })
  return new StemAudioResource({ trackId, checksum, audioData, startBeat, loadFailed: false })
}
