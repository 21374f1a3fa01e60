/*
 * Plans which samples the open project needs and gets them onto the device. `init` watches the
 * project, the keys in reach and touches on silent keys, and each change hands the loader a newly
 * ordered list. For a single sample, storage is tried first, then a download that storage may
 * carry out itself, and last a fetch of the bytes here. Spare samples go to storage as a
 * background job where it offers one, and otherwise queue with the rest.
 */
import type { Command } from '@quavella/freedux/Command'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { NoRetry } from '@quavella/qapirequest/Retry'
import { NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Project } from '@quavella/qproject/project/Project'
import { equals } from '@quavella/qutils/equals'
import { collect } from '@quavella/qutils/iterables'
import { ignored } from '@quavella/qutils/promises'
import { instrumentCalls, publishedPaths } from '@quavella/qv_api_client/contract/catalogue'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { combineLatest, distinctUntilChanged, filter, type Subscription, startWith } from 'rxjs'
import { watchKeysInReach } from '../audio/notes/KeysInReach.ts'
import type { Touch } from '../audio/notes/NotePlaybackController.ts'
import { getTrackOctaveOffset } from '../instruments/InstrumentUtils.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import type { ContentClients } from '../resources/ContentClients.ts'
import { committedProjects } from '../resources/committedProjects.ts'
import type { DownloadKind, Transfer } from '../resources/ResourceKind.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { keyMapRetry } from '../resources/resourceRetries.ts'
import { AudioFileFormat } from '../storage/AudioFileFormat.ts'
import { StorageKey } from '../storage/StorageApi.ts'
import type { SampleAddress, StorageManager } from '../storage/StorageManager.ts'
import type { Hands } from './Hands.ts'
import type { InstrumentFiles } from './InstrumentFiles.ts'
import { filesOfTouch, samplesOf, usedFilesOf } from './neededFiles.ts'
import { planSamples } from './planSamples.ts'
import { SampleAudioDataResource } from './SampleAudioDataResource.ts'
import { UpdateSampleAudioBlob } from './SamplerInterpreter.ts'
import { keyMapDataOf } from './sampledTracks.ts'

/** All projects share the samples of an instrument. */
const scope = 'instrument'
/**
 * Drops the last extension, so `a.b.wav` becomes `a.b`; the format travels separately. Finding,
 * reading, bringing and storing all have to use this key, or a stored sample is not found again.
 */
const keyOf = ({ instrumentId, file }: SampleAudioDataResource) =>
  new StorageKey(instrumentId, file.replace(/\.[^.]*$/, ''))

const formatOf = ({ file }: SampleAudioDataResource) => AudioFileFormat.ofFile(file)

const placesOf = ({ instrumentId, file }: SampleAudioDataResource) => ({
  published: pathTo(publishedPaths.instrumentFile, { instrumentId, file }),
  own: pathTo(instrumentCalls.file.path, { instrumentId, file }),
})

/** Brings the samples of the open project's instruments, those first that are heard first. */
export class SampleAudioResourceService implements Service, DownloadKind<SampleAudioDataResource> {
  readonly type = SampleAudioDataResource
  readonly downloadRetry = keyMapRetry.download
  private readonly clients: ContentClients
  private readonly loader: ResourceLoaderService
  private readonly files: InstrumentFiles
  private readonly hands: Hands
  private subscription: Subscription | undefined

  constructor(clients: ContentClients, loader: ResourceLoaderService, files: InstrumentFiles, hands: Hands) {
    this.clients = clients
    this.loader = loader
    this.files = files
    this.hands = hands
  }

  async init(store: BaseStore): Promise<void> {
    // Most edits don't touch the samples, and without this filter each of them would plan the
    // downloads anew.
    const projects = committedProjects(store).pipe(distinctUntilChanged(needSameSamples))
    const keysInReach = watchKeysInReach(store, this.hands.findKeysInReach)
    // Only touches on keys whose samples are still to come matter. `combineLatest` waits for a
    // first value from each source, so without the `undefined` at the start nothing would be
    // loaded until somebody hit a silent key.
    const silentTouches = this.hands.touches.pipe(
      filter((touch) => isSilent(store.get(ProjectState).project, touch)),
      startWith(undefined),
    )
    const changes = combineLatest([projects, keysInReach, silentTouches])
    this.subscription = changes.subscribe(([project, keys, touch]) => {
      const samples = planSamples(store.rootStateStream.value, project, { keys, touch })
      const needed = samples.filter(({ isSpare }) => !isSpare)
      // The cut relies on `planSamples` putting the spare samples behind all needed ones.
      const areKept = this.keep(samples.slice(needed.length), project.id)
      // If storage has taken over the spare samples, the loader must not fetch them as well.
      this.loader.setPendingDownloads(this, project.id, areKept ? needed : samples)
    })
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
  }

  toCommand(sample: SampleAudioDataResource): Command<unknown> {
    return new UpdateSampleAudioBlob(sample)
  }

  /**
   * The shape stays known although the audio is missing. `failedLoading` also makes `isSilent`
   * pass over the sample, so touching its key no longer changes the plan.
   */
  markFailed(sample: SampleAudioDataResource): SampleAudioDataResource {
    const { duration, frames, sampleRate, numberOfChannels } = sample.blob
    const shape = { duration, frames, sampleRate, numberOfChannels }
    return sample.copy({ blob: new NonLoadedAudioBlob({ ...shape, failedLoading: true }) })
  }

  /**
   * The answer runs parallel to `samples`, with undefined for each one that isn't on the device,
   * and for all of them where storage has no `findSamples`.
   */
  async findInStorage(samples: readonly SampleAudioDataResource[], storage: StorageManager) {
    const places = samples.map((sample) => ({ key: keyOf(sample), format: formatOf(sample) }))
    const blobs = await storage.findSamples?.(places)
    return samples.map((sample, index) => {
      const blob = blobs?.[index]
      return blob && sample.copy({ blob })
    })
  }

  async readFromStorage({ resource, storage }: Transfer<SampleAudioDataResource>) {
    const blob = await storage.readPlatformAudioBlob(keyOf(resource), scope)
    return blob && resource.copy({ blob })
  }

  async download(transfer: Transfer<SampleAudioDataResource>): Promise<SampleAudioDataResource> {
    const { resource, storage, signal } = transfer
    const address = this.addressOf(resource)
    const blob = address && (await storage.bringSample?.(address, signal))
    // Has to come before the fallback: a cancelled transfer may have no blob either, and would go
    // on to fetch the bytes.
    signal.throwIfAborted()
    if (blob) return resource.copy({ blob })
    const bytes = await this.fetch(transfer)
    // Keeps a cancelled transfer from writing to storage.
    signal.throwIfAborted()
    const format = formatOf(resource)
    const options = { scope, nonLoadedBlob: resource.blob } as const
    return resource.copy({ blob: await storage.storeAudioBytes(bytes, format, keyOf(resource), options) })
  }

  /**
   * Has samples brought onto the device that nothing plays yet, so that they sound later without a connection too.
   * False where that takes the usual way.
   */
  private keep(spare: readonly SampleAudioDataResource[], projectId: string): boolean {
    // All or nothing: if one of three spare samples has no address, `collect` yields two and all
    // three go to the loader.
    const addresses = collect(spare, (sample) => this.addressOf(sample))
    if (addresses.length < spare.length) return false
    if (addresses.length === 0) return true
    // Undefined where storage can't do this, which sends the spare samples to the loader.
    // Otherwise the promise is not awaited, since no sound depends on it.
    const kept = this.loader.getStorage(projectId).bringSamplesLater?.(addresses)
    if (kept) void ignored(kept)
    return kept !== undefined
  }

  /** None for those whose address only the service knows. */
  private addressOf(sample: SampleAudioDataResource): SampleAddress | undefined {
    const { files } = this
    if (sample.keyMapVersion !== 'qv1') return undefined
    return {
      key: keyOf(sample),
      format: formatOf(sample),
      // Most samples are on the device, and nobody asks where they came from.
      get addresses() {
        // Worked out at each reading, so an instrument found missing from the static host in the
        // meantime gives only the service's address.
        return files.addressesOf(sample.instrumentId, placesOf(sample))
      },
    }
  }

  private async fetch({ resource, projectId, signal }: Transfer<SampleAudioDataResource>) {
    const { instrumentId, file, blobId, keyMapVersion } = resource
    // Files of these key maps have an address made of instrument and file name. For others the
    // service has to be asked for one, which takes a `blobId`.
    if (keyMapVersion === 'qv1') {
      return this.files.download('bytes', instrumentId, placesOf(resource), signal)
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

/** Whether somebody touches a key that can't sound yet. */
function isSilent(project: Project, touch: Touch): boolean {
  // A touch on a track that is gone finds no samples and so isn't silent. One waiting sample among
  // several is enough for true.
  const track = project.getTrack(touch.trackId)
  const samples = track ? samplesOf(track, filesOfTouch(track, touch)) : []
  return samples.some((blob) => blob instanceof NonLoadedAudioBlob && !blob.failedLoading)
}

const needSameSamples = (a: Project, b: Project): boolean => equals(needsOf(a), needsOf(b))

/**
 * Everything here is compared by value to decide whether to plan again. If `planSamples` comes to
 * depend on something else in the project, it has to be added, or changes to it leave the old plan
 * in place.
 */
const needsOf = ({ id, noteTracks }: Project) => [
  id,
  ...noteTracks.map((track) => [
    keyMapDataOf(track)?.keymap,
    getTrackOctaveOffset(track),
    track.allNoteBlobsFinishedLoading,
    [...usedFilesOf(track)],
  ]),
]
