/*
 * Builds one store from a fixed list of slices and hands out the controllers those slices own. The
 * constructor is private, so `withDefaultSlices` is the way to an instance: it first makes the
 * slices and helpers that others need, then puts all slices in their working order, and at last
 * awaits the store. The slices are joined through shared objects passed to their constructors: the
 * marshallers, one `Membership`, the content clients and the loader of the resource slice.
 * Afterwards the instance keeps the same list, to search it in `getController` and to end it in
 * `dispose`.
 */
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import { type Controller, forAll, type Slice } from '@quavella/freedux/Slice'
import { Store } from '@quavella/freedux/Store'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Log, LogLevel } from '@quavella/qlogger/Log'
import { breathe } from '@quavella/qutils/breathe'
import { BackgroundJsonParser } from '@quavella/qv_api_client/catalogues/BackgroundJsonParser'
import type { JsonParser } from '@quavella/qv_api_client/catalogues/JsonParser'
import { LoopApi } from '@quavella/qv_api_client/catalogues/LoopApi'
import { PresetApi } from '@quavella/qv_api_client/catalogues/PresetApi'
import { AuthorizationApi } from '@quavella/qv_api_client/users/AuthorizationApi'
import { AudioSlice } from './audio/AudioSlice.ts'
import { type FindKeysInReach, noKeysInReach } from './audio/notes/KeysInReach.ts'
import type { KorvaneAudioApi } from './audio/state/KorvaneAudioApi.ts'
import { AuthorizationSlice } from './authorization/AuthorizationSlice.ts'
import { CoreSlice } from './core/CoreSlice.ts'
import { FxRegistrySlice } from './fx_registry/FxRegistrySlice.ts'
import { HistoryManager } from './history/HistoryManager.ts'
import { HistorySlice } from './history/HistorySlice.ts'
import { SoftwareInstrumentRegistrySlice } from './instrument_registry/SoftwareInstrumentRegistrySlice.ts'
import { InstrumentsSlice } from './instruments/InstrumentsSlice.ts'
import { LoopsSlice } from './loops/LoopsSlice.ts'
import { PresetSlice } from './presets/PresetSlice.ts'
import { PreviewsSlice } from './previews/PreviewsSlice.ts'
import { ProjectManagementSlice } from './project_management/ProjectManagementSlice.ts'
import { ContentClients } from './resources/ContentClients.ts'
import { ResourceSlice } from './resources/ResourceSlice.ts'
import type { Tracker } from './resources/TrackingHelper.ts'
import { SamplerSlice } from './sampler/SamplerSlice.ts'
import { StemsSlice } from './stem/StemsSlice.ts'
import type { StorageApi } from './storage/StorageApi.ts'
import type { StorageManagerFactory } from './storage/StorageManager.ts'
import { Membership } from './sync/Membership.ts'
import type { RealtimeProvider } from './sync/RealtimeProvider.ts'
import { SyncSlice } from './sync/SyncSlice.ts'
import { TranscriptSlice } from './transcripts/TranscriptSlice.ts'
import { UserSlice } from './user/UserState.ts'
import { saveAudioBlob } from './user_audio/audioFiles.ts'
import { UserAudioDataSlice } from './user_audio/UserAudioDataSlice.ts'
import { UserNoteDataSlice } from './user_note/UserNoteDataSlice.ts'
import { VideoSlice } from './video/VideoSlice.ts'

interface Options {
  /**
   * One client serves the membership, the content clients and the loop, preset and authorization
   * APIs.
   */
  readonly client: HttpClient
  /** Reads the catalogues: beside the page unless given. */
  readonly catalogueParser?: JsonParser
  /**
   * Used twice: the resource slice gets its stream of connection states, and the sync slice gets
   * the provider itself with the other options.
   */
  readonly provider: RealtimeProvider
  /** The key with which the service signs what users are allowed, in PEM form. */
  readonly permissionsPublicKey: string
  /** Small texts that outlive the app. */
  readonly storage: StorageApi<string>
  /** The client of the sound engine. */
  readonly audioApi: KorvaneAudioApi
  /** The files of each project on this device. */
  readonly storageManagerFactory: StorageManagerFactory
  /**
   * Without it the sampler gets `noKeysInReach`.
   */
  readonly findKeysInReach?: FindKeysInReach
  readonly tracker?: Tracker
  /** What the screens add. */
  readonly appSlices?: readonly Slice[]
}

/** Everything below the screens: the store with all slices, and the ways into them. */
export class AudioCreationPlatform {
  readonly store: Store
  /**
   * The list the store was built from, in the same order. `getController` depends on that order
   * when more than one slice could answer.
   */
  private readonly slices: readonly Slice[]

  private constructor(store: Store, slices: readonly Slice[]) {
    this.store = store
    this.slices = slices
  }

  /** The order of the slices is that in which their invariants correct a new state. */
  static async withDefaultSlices(options: Options): Promise<AudioCreationPlatform> {
    // This is set on `Log` itself, so it holds for the whole program and not just for this
    // platform.
    Log.scopeLevels.set('ACP', LogLevel.info)
    // Projects and history are made ahead of the list because their marshallers are needed to
    // build the sync slice and the history manager.
    const projects = new ProjectManagementSlice()
    const history = new HistorySlice()
    // The sync slice and the history manager get this same array, so both know the same set of
    // journal forms. Marshallers of another slice have to be added here to reach them.
    const marshallers = [...projects.marshallers, ...history.marshallers]
    const { storageManagerFactory, storage, provider } = options
    // The resource slice and the sync slice must share this instance to work from the same
    // membership.
    const membership = new Membership(options.client)
    const connectionStates = provider.connectionStateStream
    const resources = new ResourceSlice(storageManagerFactory, storage, connectionStates, membership)
    const { loader } = resources
    const clients = new ContentClients(options.client, options.tracker)
    // Loops and presets share one parser. The background parser is only created when the caller
    // gives none.
    const parser = options.catalogueParser ?? new BackgroundJsonParser()
    const loops = new LoopsSlice(new LoopApi(options.client, parser), clients, loader)
    // The spread brings in `storage`; `api` is set by hand because it is called `audioApi` in
    // these options.
    const audio = new AudioSlice({
      ...options,
      api: options.audioApi,
      // The storage is looked up at each save from the project id that comes with the audio, so no
      // project has to be known while the slices are built.
      saveAudioBlob: (blob, id, projectId) => saveAudioBlob(blob, id, loader.getStorage(projectId)),
    })
    // The place in this list is independent of when a slice was made: `loops` exists early because
    // the user audio slice calls its service, yet stands far behind it. Slices from `appSlices`
    // come before the core, user and authorization slices, so their invariants run before those of
    // these three.
    const slices = [
      projects,
      new SyncSlice({ ...options, marshallers, membership }),
      history,
      audio,
      resources,
      new StemsSlice(clients, loader),
      new UserAudioDataSlice(clients, loader, (transfer) => loops.service.addToProject(transfer)),
      new TranscriptSlice(clients, loader),
      new VideoSlice(clients, loader),
      new UserNoteDataSlice(clients, loader),
      new PreviewsSlice(),
      new InstrumentsSlice(),
      new PresetSlice(new PresetApi(options.client, parser)),
      loops,
      new SamplerSlice(clients, loader, {
        findKeysInReach: options.findKeysInReach ?? noKeysInReach,
        touches: audio.playback.touches,
      }),
      ...(options.appSlices ?? []),
      new CoreSlice(),
      new UserSlice(),
      new AuthorizationSlice(new AuthorizationApi(options.client, options.permissionsPublicKey)),
      new FxRegistrySlice(),
      new SoftwareInstrumentRegistrySlice(),
    ]
    await breathe()
    // The history manager is put around the interpreter that the store passes in, and gets the
    // marshallers joined into one.
    const store = await Store.fromSlices(
      slices,
      {},
      (interpreter) => new HistoryManager(interpreter, new CombinedMarshaller(marshallers)),
    )
    return new AudioCreationPlatform(store, slices)
  }

  /**
   * The parameter type accepts a controller class whatever its constructor takes, abstract ones
   * included. The first slice with an answer wins, and a missing controller throws, so callers
   * need no check for undefined.
   */
  getController<Wanted extends Controller>(type: abstract new (...args: never[]) => Wanted): Wanted {
    for (const slice of this.slices) {
      const controller = slice.getController(type)
      if (controller) return controller
    }
    throw new Error(`No slice has a ${type.name}`)
  }

  /**
   * This covers the slices given as `appSlices` too, so they end together with the platform.
   */
  dispose(): Promise<void> {
    return forAll(this.slices, (slice) => slice.dispose())
  }
}
