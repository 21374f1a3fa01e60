/*
 * Watches the project together with the freeze state of its tracks and, after half a second
 * without changes, names to the loader the frozen plug-in tracks whose audio has no server id. The
 * loader gets only resources; audio, start and project wait in a map under the resource's id,
 * where upload looks them up. upload encodes and sends the audio, registers the blob, and then
 * puts a stem into the list of that project version.
 */
import { empty } from '@quavella/freedux/Command'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { Logger } from '@quavella/qlogger/Logger'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { Project } from '@quavella/qproject/project/Project'
import { collect } from '@quavella/qutils/iterables'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { DefaultTaskRetry } from '@quavella/qutils/TaskRetry'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Stem1 } from '@quavella/qv_api_client/content/StemApi'
import { combineLatest, debounceTime, type Subscription } from 'rxjs'
import { TrackFreezeState } from '../audio/freezing/TrackFreezeState.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import type { Transfer, UploadKind } from '../resources/ResourceKind.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { fileExtension, preferredAudioFormat } from '../storage/AudioFileFormat.ts'
import { keyOf, StemResource } from './StemResource.ts'

const logger = new Logger('StemResourceService', { scope: 'ACP' })

/** A frozen track that the service doesn't have, in the project as it was then. */
interface Rendering {
  readonly resource: StemResource
  readonly data: AudioData
  /** Second of the project at which the audio starts. */
  readonly startPosition: number
  /**
   * Its tempo turns seconds into beats, and its id and version tell which list of stems is read
   * and written.
   */
  readonly project: Project
}

/** Takes tracks with plug-ins that were frozen here to the service, for devices that lack the plug-ins. */
export class StemResourceService implements Service, UploadKind<StemResource> {
  readonly type = StemResource
  readonly uploadRetry = new DefaultTaskRetry({ delay: 2000, maxDelay: 300_000, maxRetries: 15 })
  private readonly clients: ContentClients
  private readonly loader: ResourceLoaderService
  private subscription: Subscription | undefined
  private readonly renderings = new Map<string, Rendering>()
  /** Each save replaces the stems of all tracks. */
  private readonly saves = new Sequencer()

  constructor(clients: ContentClients, loader: ResourceLoaderService) {
    this.clients = clients
    this.loader = loader
  }

  async init(store: BaseStore): Promise<void> {
    this.subscription = combineLatest([store.stateStream(ProjectState), store.stateStream(TrackFreezeState)])
      .pipe(debounceTime(500))
      .subscribe(([{ project }, freezes]) => this.follow(project, freezes))
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
  }

  /**
   * No edit of the project follows an upload: save has already put the stem into the service's
   * list.
   */
  toCommand() {
    return empty
  }

  async upload({ resource, projectId, storage, signal }: Transfer<StemResource>): Promise<StemResource> {
    const { trackId, checksum } = resource
    const { data, startPosition, project } = this.renderings.get(resource.id) as Rendering
    const present = (await this.getStems(project)).find((stem) => stem.trackId === trackId)
    // The service has this very rendering, so nothing is encoded or sent. A stem with another
    // checksum is replaced below.
    if (present?.checksum === checksum) return resource.copy({ stem: present })

    const key = keyOf(projectId, resource)
    const file = await storage.readAudioBytes(data.blob, preferredAudioFormat, key, 'project')
    if (!file) throw new Error(`Could not encode stem audio for track ${trackId}`)
    signal.throwIfAborted()
    // The extension follows the type that storage delivered, not the one asked for: audio/wav
    // gives "wav". A type missing from the table gives "ogg".
    const name = `${createUuid()}.${fileExtension(file.type) ?? preferredAudioFormat}`
    const blobUrl = await this.clients.uploads.upload(name, file, { cancelToken: signal })
    signal.throwIfAborted()
    const blobId = await this.clients.assets.saveAudioStemBlob(projectId, blobUrl, signal)
    signal.throwIfAborted()

    const { tempo } = project
    const startBeat = tempo.positionToBeat(startPosition)
    // The difference of two positions, since a duration alone has no fixed number of beats where
    // the tempo changes. At a steady 120 beats per minute from second 0, audio from second 2 to 5
    // starts at beat 4 and is 6 long.
    const length = tempo.positionToBeat(startPosition + data.duration) - startBeat
    const stem: Stem1 = { trackId, startBeat, length, blobId, checksum }
    await this.saves.run(() => this.save(project, stem))
    logger.info(`upload: track ${trackId} — saved StemProject1 (blobId ${blobId})`)
    return resource.copy({ stem })
  }

  private follow(project: Project, freezes: TrackFreezeState): void {
    if (project.version <= 0) return
    const found = findRenderings(project, freezes)
    // Filled before the loader hears of the resources, as upload relies on the entry. Those of
    // earlier rounds stay, so an upload already under way still finds its audio.
    for (const rendering of found) this.renderings.set(rendering.resource.id, rendering)
    this.loader.setPendingUploads(
      this,
      project.id,
      found.map(({ resource }) => resource),
    )
  }

  private async getStems({ id, version }: Project): Promise<readonly Stem1[]> {
    return (await this.clients.stems.getStemProject1(id, version)) ?? []
  }

  private async save(project: Project, stem: Stem1): Promise<void> {
    // Read anew within the sequencer: two uploads that started from the same list would each save
    // it without the other's stem.
    const others = (await this.getStems(project)).filter(({ trackId }) => trackId !== stem.trackId)
    const stems = [...others, stem].sort((a, b) => (a.trackId < b.trackId ? -1 : 1))
    await this.clients.stems.saveStemProject1(project.id, project.version, stems)
  }
}

/** Audio with a server id came from there. */
const findRenderings = (project: Project, freezes: TrackFreezeState): Rendering[] =>
  collect(project.tracks.values, ({ id: trackId, mixerChannelState }) => {
    const { freezeChecksum: checksum, data, startPosition } = freezes.getFreezeStateForTrack(trackId)
    const hasPlugin = mixerChannelState.inserts.some(({ pluginId }) => pluginId !== undefined)
    // Compared with undefined because 0 is a valid start: a track frozen from the first second
    // counts.
    const isFrozen = checksum !== undefined && data !== undefined && startPosition !== undefined
    if (!hasPlugin || !isFrozen || data.serverId !== undefined) return undefined
    return { resource: new StemResource({ trackId, checksum }), data, startPosition, project }
  })
