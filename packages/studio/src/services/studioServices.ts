/*
 * Tells the container how to make the sound engine and the services that work on the open project.
 * Their classes come in by `import()` on first request, and the imports at the top are types, so
 * this table itself stays small. `AudioEngineService` is the hub: most of the loop, import,
 * recording and timestretch services wait until its `init` is done. Entries written by hand differ
 * from what `service` does, for example by passing the engine's store instead of the engine.
 */
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import type { AudioEngineService } from '../song/audio_engine/AudioEngineService.ts'
import type { FileImportService } from '../song/import/FileImportService.ts'
import type { LoopOnboardingStateMachine } from '../song/loop_onboarding/LoopOnboardingStateMachine.ts'
import type { FavouriteLoopsService } from '../song/loops/FavouriteLoopsService.ts'
import type { LoopOrderClient } from '../song/loops/LoopOrderClient.ts'
import type { LoopRecommendationClient } from '../song/loops/LoopRecommendationClient.ts'
import type { LoopRecommendationService } from '../song/loops/LoopRecommendationService.ts'
import type { LoopSearchService } from '../song/loops/LoopSearchService.ts'
import type { PeakDataService } from '../song/peaks/PeakDataService.ts'
import type { DecodeToBlobService } from '../song/previews/DecodeToBlobService.ts'
import type { TakeKeeper } from '../song/recording/TakeKeeper.ts'
import type { TimestretchService } from '../song/timestretch/TimestretchService.ts'
import type { TransportService } from '../song/transport/TransportService.ts'
import type { createAppSlices } from './createAppSlices.ts'
import { type FactoriesOf, service } from './Services.ts'

/** The open project, its sound and its screens. */
export interface StudioServices {
  AudioEngineService: AudioEngineService
  /**
   * The function itself is the service, not the slices it makes. Slices kept here would be shared
   * by every store, while each store needs its own.
   */
  CreateAppSlices: typeof createAppSlices
  DecodeToBlobService: DecodeToBlobService
  FavouriteLoopsService: FavouriteLoopsService
  FileImportService: FileImportService
  LoopOnboardingStateMachine: LoopOnboardingStateMachine
  LoopOrderClient: LoopOrderClient
  LoopRecommendationClient: LoopRecommendationClient
  LoopRecommendationService: LoopRecommendationService
  LoopSearchService: LoopSearchService
  PeakDataService: PeakDataService
  /**
   * Shared by the engine, `TakeKeeper`, `TimestretchService` and `SongContentService`, which all
   * name it as a need.
   */
  StorageManagerFactory: StorageManagerFactory
  StudioService: StudioService
  TakeKeeper: TakeKeeper
  TimestretchService: TimestretchService
  TransportService: TransportService
}

/** Knows which project is open in the studio, if any. */
interface StudioService {
  /**
   * Missing at first, because the factory answers an empty object. Everyone gets that same object,
   * so an id written by one user of it is seen by the others.
   */
  projectId?: string | undefined
}

/**
 * The names under `AudioEngineService` must match the fields of its `Needs` once the first letter
 * is small: `CreateAppSlices` arrives as `createAppSlices` and `Tracker` as `tracker`. Renaming a
 * service here therefore means renaming the field there.
 */
export const studioServices: FactoriesOf<StudioServices> = {
  AudioEngineService: service(
    async () => (await import('../song/audio_engine/AudioEngineService.ts')).AudioEngineService,
    'AppSettings',
    'CreateAppSlices',
    'HttpClient',
    'Preferences',
    'Router',
    'SessionCookies',
    'SnackBarService',
    'StorageManagerFactory',
    'StudioToggleService',
    'Tracker',
    'UserService',
  ),
  // Answers the function without calling it. `createPlatform` calls it once for each platform it
  // makes.
  CreateAppSlices: async () => (await import('./createAppSlices.ts')).createAppSlices,
  DecodeToBlobService: service(
    async () => (await import('../song/previews/DecodeToBlobService.ts')).DecodeToBlobService,
    'HttpClient',
  ),
  FavouriteLoopsService: service(
    async () => (await import('../song/loops/FavouriteLoopsService.ts')).FavouriteLoopsService,
    'AudioEngineService',
    'UserClient',
  ),
  FileImportService: service(
    async () => (await import('../song/import/FileImportService.ts')).FileImportService,
    'AudioEngineService',
    'SnackBarService',
  ),
  LoopOnboardingStateMachine: service(
    async () =>
      (await import('../song/loop_onboarding/LoopOnboardingStateMachine.ts')).LoopOnboardingStateMachine,
    'AudioEngineService',
    'ExperimentationService',
    'Preferences',
    'TrackingService',
  ),
  // Does the work of `client` by hand, since `client` wants the class right away and this one is
  // to be loaded on request.
  LoopOrderClient: async (get) => {
    const { LoopOrderClient } = await import('../song/loops/LoopOrderClient.ts')
    return new LoopOrderClient(await get('HttpClient'))
  },
  LoopRecommendationClient: async (get) => {
    const { LoopRecommendationClient } = await import('../song/loops/LoopRecommendationClient.ts')
    return new LoopRecommendationClient(await get('HttpClient'))
  },
  LoopRecommendationService: service(
    async () => (await import('../song/loops/LoopRecommendationService.ts')).LoopRecommendationService,
    'AudioEngineService',
    'LoopRecommendationClient',
  ),
  LoopSearchService: service(
    async () => (await import('../song/loops/LoopSearchService.ts')).LoopSearchService,
    'AudioEngineService',
    'ErrorReportingService',
    'FavouriteLoopsService',
    'LoopOrderClient',
  ),
  // Takes the store rather than the engine service, which `service` cannot express. The store can
  // be read at once, because the container hands out the engine only after its `init`.
  PeakDataService: async (get) => {
    const { PeakDataService } = await import('../song/peaks/PeakDataService.ts')
    return new PeakDataService((await get('AudioEngineService')).store)
  },
  // Registered under the name of the interface, so those who need storage do not depend on the
  // implementation chosen here.
  StorageManagerFactory: async () => {
    const { KorvaneStorageManagerFactory } = await import(
      '@quavella/acp_platform/storage/KorvaneStorageManagerFactory'
    )
    return new KorvaneStorageManagerFactory()
  },
  // The round brackets make this an empty object. Without them the braces would be a function
  // body, and the answer would be undefined.
  StudioService: () => ({}),
  TakeKeeper: service(
    async () => (await import('../song/recording/TakeKeeper.ts')).TakeKeeper,
    'AudioEngineService',
    'StorageManagerFactory',
  ),
  TimestretchService: service(
    async () => (await import('../song/timestretch/TimestretchService.ts')).TimestretchService,
    'AudioEngineService',
    'HttpClient',
    'StorageManagerFactory',
  ),
  // The brackets around the import make `new` apply to the loaded class and not to the import.
  TransportService: async () =>
    new (await import('../song/transport/TransportService.ts')).TransportService(),
}
