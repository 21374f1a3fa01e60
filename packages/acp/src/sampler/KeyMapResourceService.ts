import { type Command, program } from '@quavella/freedux/Command'
import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import { KeyMapResource, NonLoadedKeyMap } from '@quavella/qproject/instruments/KeyMapResource'
import type { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { object } from '@quavella/qutils/codecs'
import { equals } from '@quavella/qutils/equals'
import { collect } from '@quavella/qutils/iterables'
import { decodeWithExtraLogs, encodeJson } from '@quavella/qutils/json'
import { ignored } from '@quavella/qutils/promises'
import { instrumentCalls, publishedPaths } from '@quavella/qv_api_client/contract/catalogue'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { combineLatest, distinctUntilChanged, type Subscription } from 'rxjs'
import { watchKeysInReach } from '../audio/notes/KeysInReach.ts'
import { GetProject } from '../project_management/commands/projectCommands.ts'
import {
  NonPersistedSetTrackInstrumentData,
  SetTrackInstrumentData,
} from '../project_management/commands/soundCommands.ts'
import { committedProjects } from '../resources/committedProjects.ts'
import type { DownloadKind, Transfer } from '../resources/ResourceKind.ts'
import type { ResourceLoaderService } from '../resources/ResourceLoaderService.ts'
import { keyMapRetry } from '../resources/resourceRetries.ts'
import { StorageKey } from '../storage/StorageApi.ts'
import type { Hands } from './Hands.ts'
import type { InstrumentFiles } from './InstrumentFiles.ts'
import { inOrderOfSound } from './inOrderOfSound.ts'
import { keyMapDataOf, sampledProfileOf } from './sampledTracks.ts'

const size = 'l'
/** Milliseconds for news of an instrument that is on the device: no song waits for a network that hangs. */
const longestLook = 3000
const keyOf = ({ profile }: KeyMapResource) => new StorageKey(profile.instrumentId, 'keymap_l_single.json')

/** Brings the key maps of the open project's sampled instruments: without one, nothing is known of the samples. */
export class KeyMapResourceService implements Service, DownloadKind<KeyMapResource> {
  readonly type = KeyMapResource
  readonly downloadRetry = keyMapRetry.download
  /** The instrument of a sampler track is the user's to change, so it stands in the journal. */
  readonly loadedLevel = 'persist'
  private readonly loader: ResourceLoaderService
  private readonly files: InstrumentFiles
  private readonly hands: Hands
  private subscription: Subscription | undefined

  constructor(loader: ResourceLoaderService, files: InstrumentFiles, hands: Hands) {
    this.loader = loader
    this.files = files
    this.hands = hands
  }

  async init(store: BaseStore): Promise<void> {
    const lackSame = (a: Project, b: Project) =>
      a.id === b.id && equals(findMissing(a.tracks.values), findMissing(b.tracks.values))
    const projects = committedProjects(store).pipe(distinctUntilChanged(lackSame))
    const keysInReach = watchKeysInReach(store, this.hands.findKeysInReach)
    this.subscription = combineLatest([projects, keysInReach]).subscribe(([{ id, tracks }, keys]) => {
      const missing = findMissing(inOrderOfSound(store.rootStateStream.value, tracks.values, keys))
      this.loader.setPendingDownloads(this, id, missing)
    })
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
  }

  toCommand(resource: KeyMapResource): Command<unknown> {
    return putKeyMap(resource)
  }

  markFailed(resource: KeyMapResource): KeyMapResource {
    return resource.copy({ keyMap: new NonLoadedKeyMap({ size, failed: true }) })
  }

  /** The instruments of the catalogue get better recordings now and then, so the service is asked for those first. */
  async readFromStorage({
    resource,
    storage,
  }: Transfer<KeyMapResource>): Promise<KeyMapResource | undefined> {
    const stored = await storage.readJsonData(keyOf(resource))
    const keyMap = stored && KeyMap.fromJson(stored, size)
    return keyMap && !isOfCatalogue(keyMap) ? resource.copy({ keyMap }) : undefined
  }

  async download(transfer: Transfer<KeyMapResource>): Promise<KeyMapResource> {
    const { resource, storage } = transfer
    const stored = await storage.readJsonData(keyOf(resource))
    if (!stored) storage.expectSamples?.()
    const text = stored
      ? ((await this.lookForNews(transfer)) ?? encodeJson(stored))
      : await this.fetch(transfer)
    const json = object.read(decodeWithExtraLogs(text))
    const keyMap = KeyMap.fromJson(json, size)
    if (stored && encodeJson(stored) === encodeJson(json)) return resource.copy({ keyMap })
    if (stored && isOfCatalogue(keyMap)) await forget(transfer)
    // Nobody has to wait for that, and a device without room for it fetches it each time.
    void ignored(storage.storeJsonData(text, keyOf(resource), { persisted: true }))
    return resource.copy({ keyMap })
  }

  private async lookForNews(transfer: Transfer<KeyMapResource>): Promise<string | undefined> {
    const patience = new AbortController()
    const timer = setTimeout(() => patience.abort(), longestLook)
    const signal = AbortSignal.any([transfer.signal, patience.signal])
    try {
      return await this.fetch({ ...transfer, signal })
    } catch {
      transfer.signal.throwIfAborted()
      return undefined
    } finally {
      clearTimeout(timer)
    }
  }

  private async fetch({ resource, projectId, signal }: Transfer<KeyMapResource>): Promise<string> {
    const { instrumentId } = resource.profile
    const published = pathTo(publishedPaths.keyMap, { instrumentId })
    const own = `${pathTo(instrumentCalls.keyMap.path, { instrumentId })}?${new URLSearchParams([['projectId', projectId]])}`
    return this.files.download('text', instrumentId, { published, own }, signal)
  }
}

/** Those that users make name the audio of their samples. */
const isOfCatalogue = ({ version }: KeyMap): boolean => version === 'qv1'

/** Deletes the recordings that belonged to an earlier key map: new ones may have their names. */
async function forget({ resource, storage }: Transfer<KeyMapResource>): Promise<void> {
  const files = storage.getFileStorage('instrument')
  for (const key of await files.listKeys())
    if (key.segments[0] === resource.profile.instrumentId) await files.delete(key)
}

/** An instrument without an address is on no service. */
const findMissing = (tracks: readonly Track[]): KeyMapResource[] =>
  collect(tracks, (track) => {
    const profile = sampledProfileOf(track)
    const isMissing = profile?.patchUrl !== undefined && !track.softwareInstrumentState?.instrumentData
    return isMissing ? KeyMapResource.unloaded(profile) : undefined
  })

/** Gives a key map, or word that it can't be had, to all tracks that have none; what seemed lost may be found later. */
const putKeyMap = ({ profile: { instrumentId }, keyMap }: KeyMapResource): Command<unknown> =>
  program(function* () {
    for (const track of (yield* new GetProject()).tracks.values) {
      const profile = sampledProfileOf(track)
      if (profile?.instrumentId !== instrumentId || keyMapDataOf(track)?.keymap instanceof KeyMap) continue
      const instrumentData = KeyMapInstrumentData.withoutSamples(profile.engine, keyMap)
      const change = { trackId: track.id, instrumentData, instrumentId }
      yield* track.type === TrackType.sampler && keyMap instanceof KeyMap
        ? new SetTrackInstrumentData(change)
        : new NonPersistedSetTrackInstrumentData(change)
    }
  })
