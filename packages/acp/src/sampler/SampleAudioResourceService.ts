import type { Command } from '@quavella/freedux/Command'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { NoRetry } from '@quavella/qapirequest/Retry'
import { NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Project } from '@quavella/qproject/project/Project'
import { equals } from '@quavella/qutils/equals'
import { instrumentCalls, publishedPaths } from '@quavella/qv_api_client/contract/catalogue'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { distinctUntilChanged, type Subscription } from 'rxjs'
import { getTrackOctaveOffset } from '../instruments/InstrumentUtils.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import { committedProjects } from '../resources/committedProjects.ts'
import type { DownloadKind, Transfer } from '../resources/ResourceKind.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { keyMapRetry } from '../resources/resourceRetries.ts'
import { AudioFileFormat } from '../storage/AudioFileFormat.ts'
import { StorageKey } from '../storage/StorageApi.ts'
import type { InstrumentFiles } from './InstrumentFiles.ts'
import { planSamples } from './planSamples.ts'
import { SampleAudioDataResource } from './SampleAudioDataResource.ts'
import { UpdateSampleAudioBlob } from './SamplerInterpreter.ts'
import { keyMapDataOf } from './sampledTracks.ts'

/** All projects share the samples of an instrument. */
const scope = 'instrument'
const keyOf = ({ instrumentId, file }: SampleAudioDataResource) =>
  new StorageKey(instrumentId, file.replace(/\.[^.]*$/, ''))

/** Brings the samples of the open project's instruments, those first that are heard first. */
export class SampleAudioResourceService implements Service, DownloadKind<SampleAudioDataResource> {
  readonly type = SampleAudioDataResource
  readonly downloadRetry = keyMapRetry.download
  private readonly clients: ContentClients
  private readonly loader: ResourceLoaderService
  private readonly files: InstrumentFiles
  private subscription: Subscription | undefined

  constructor(clients: ContentClients, loader: ResourceLoaderService, files: InstrumentFiles) {
    this.clients = clients
    this.loader = loader
    this.files = files
  }

  async init(store: BaseStore): Promise<void> {
    this.subscription = committedProjects(store)
      .pipe(distinctUntilChanged(needSameSamples))
      .subscribe((project) => {
        const samples = planSamples(store.rootStateStream.value, project)
        this.loader.setPendingDownloads(this, project.id, samples)
      })
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
  }

  isPrioritized({ prioritized }: SampleAudioDataResource): boolean {
    return prioritized
  }

  toCommand(sample: SampleAudioDataResource): Command<unknown> {
    return new UpdateSampleAudioBlob(sample)
  }

  markFailed(sample: SampleAudioDataResource): SampleAudioDataResource {
    const { duration, frames, sampleRate, numberOfChannels } = sample.blob
    const shape = { duration, frames, sampleRate, numberOfChannels }
    return sample.copy({ blob: new NonLoadedAudioBlob({ ...shape, failedLoading: true }) })
  }

  async readFromStorage({ resource, storage }: Transfer<SampleAudioDataResource>) {
    const blob = await storage.readPlatformAudioBlob(keyOf(resource), scope)
    return blob && resource.copy({ blob })
  }

  async download(transfer: Transfer<SampleAudioDataResource>): Promise<SampleAudioDataResource> {
    const { resource, storage, signal } = transfer
    const bytes = await this.fetch(transfer)
    signal.throwIfAborted()
    const format = AudioFileFormat.ofFile(resource.file)
    const options = { scope, nonLoadedBlob: resource.blob } as const
    return resource.copy({ blob: await storage.storeAudioBytes(bytes, format, keyOf(resource), options) })
  }

  private async fetch({ resource, projectId, signal }: Transfer<SampleAudioDataResource>) {
    const { instrumentId, file, blobId, keyMapVersion } = resource
    if (keyMapVersion === 'qv1') {
      const published = pathTo(publishedPaths.instrumentFile, { instrumentId, file })
      const own = pathTo(instrumentCalls.file.path, { instrumentId, file })
      return this.files.download('bytes', instrumentId, { published, own }, signal)
    }
    if (blobId === undefined) throw new Error(`Not enough information to download resource ${resource.id}`)
    const { assets, downloads } = this.clients
    const format = AudioFileFormat.ofFile(file)
    const { url, headers } = await assets.getSampledInstrumentAssetBlobUrl3ByServerId(
      projectId,
      instrumentId,
      blobId,
      format,
      { cancelToken: signal, retry: new NoRetry() },
    )
    if (!url) throw new Error(`No API blob URL to download audio data ${resource.id} from`)
    return downloads.download('bytes', url, { headers, cancelToken: signal })
  }
}

/** An edit of notes changes no plans: by then their samples are on their way. */
const needSameSamples = (a: Project, b: Project): boolean => equals(needsOf(a), needsOf(b))

const needsOf = ({ id, noteTracks }: Project) => [
  id,
  ...noteTracks.map((track) => [
    keyMapDataOf(track)?.keymap,
    getTrackOctaveOffset(track),
    track.allNoteBlobsFinishedLoading,
  ]),
]
