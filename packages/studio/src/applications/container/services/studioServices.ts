/*
 * Maps the name of each studio service to a factory that makes it. The service classes come in
 * through dynamic imports inside the factories, while the static imports of them are types only,
 * so loading this table does not load their code. A factory gets what it depends on by name,
 * either through the list given to `service` or by calling `get` itself. Some of those names, such
 * as 'HttpClient' and 'Preferences', are not keys of this table and have to come from elsewhere in
 * the container.
 */
import type { StorageManagerFactory } from '@quavella/acp/resources/StorageManager'
import type { AudioEngineService } from '../../../creator/audio_engine/AudioEngineService.ts'
import type { FileImportService } from '../../../creator/import/FileImportService.ts'
import type { FavouriteLoopsService } from '../../../creator/loops/FavouriteLoopsService.ts'
import type { LoopOrderClient } from '../../../creator/loops/LoopOrderClient.ts'
import type { LoopRecommendationClient } from '../../../creator/loops/LoopRecommendationClient.ts'
import type { LoopRecommendationService } from '../../../creator/loops/LoopRecommendationService.ts'
import type { LoopSearchService } from '../../../creator/loops/LoopSearchService.ts'
import type { PeakDataService } from '../../../creator/peaks/PeakDataService.ts'
import type { DecodeToBlobService } from '../../../creator/previews/DecodeToBlobService.ts'
import type { TakeKeeper } from '../../../creator/recording/TakeKeeper.ts'
import type { TimestretchService } from '../../../creator/timestretch/TimestretchService.ts'
import type { TransportService } from '../../../creator/transport/TransportService.ts'
import type { LoopOnboardingStateMachine } from '../../../experiences/loop_onboarding/LoopOnboardingStateMachine.ts'
import { type FactoriesOf, service } from '../Services.ts'

/** The open project, its sound and its screens. */
export interface StudioServices {
  /**
   * Seven of the other factories below ask for this service, so a change to how it is made or
   * started reaches much of the table.
   */
  AudioEngineService: AudioEngineService
  DecodeToBlobService: DecodeToBlobService
  FavouriteLoopsService: FavouriteLoopsService
  FileImportService: FileImportService
  LoopOnboardingStateMachine: LoopOnboardingStateMachine
  LoopOrderClient: LoopOrderClient
  LoopRecommendationClient: LoopRecommendationClient
  LoopRecommendationService: LoopRecommendationService
  LoopSearchService: LoopSearchService
  PeakDataService: PeakDataService
  StorageManagerFactory: StorageManagerFactory
  StudioService: StudioService
  TakeKeeper: TakeKeeper
  TimestretchService: TimestretchService
  TransportService: TransportService
}

/** Knows which project is open in the studio, if any. */
interface StudioService {
  /**
   * A missing value and an explicit undefined both mean that no project is open, which is why an
   * empty object is a valid start.
   */
  projectId?: string | undefined
}

/**
 * The names after a loader are handed to the constructor as one object, under keys such as
 * `httpClient` for 'HttpClient', as the constructor of DecodeToBlobService shows. Within the table
 * the dependencies run one way: LoopSearchService needs FavouriteLoopsService, which needs
 * AudioEngineService, which needs StorageManagerFactory, which needs nothing. A circle could not
 * be completed, because each factory would wait for the other.
 */
export const studioServices: FactoriesOf<StudioServices> = {
  AudioEngineService: service(
    async () => (await import('../../../creator/audio_engine/AudioEngineService.ts')).AudioEngineService,
    'AppSettings',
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
  DecodeToBlobService: service(
    async () => (await import('../../../creator/previews/DecodeToBlobService.ts')).DecodeToBlobService,
    'HttpClient',
  ),
  FavouriteLoopsService: service(
    async () => (await import('../../../creator/loops/FavouriteLoopsService.ts')).FavouriteLoopsService,
    'AudioEngineService',
    'UserClient',
  ),
  FileImportService: service(
    async () => (await import('../../../creator/import/FileImportService.ts')).FileImportService,
    'AudioEngineService',
    'SnackBarService',
  ),
  LoopOnboardingStateMachine: service(
    async () =>
      (await import('../../../experiences/loop_onboarding/LoopOnboardingStateMachine.ts'))
        .LoopOnboardingStateMachine,
    'AudioEngineService',
    'ExperimentationService',
    'Preferences',
    'TrackingService',
  ),
  // Written out because the constructor takes the HTTP client itself as its argument, not an
  // object of named services.
  LoopOrderClient: async (get) => {
    const { LoopOrderClient } = await import('../../../creator/loops/LoopOrderClient.ts')
    return new LoopOrderClient(await get('HttpClient'))
  },
  // Takes the bare HTTP client too, so it calls `get` instead of listing the name.
  LoopRecommendationClient: async (get) => {
    const { LoopRecommendationClient } = await import('../../../creator/loops/LoopRecommendationClient.ts')
    return new LoopRecommendationClient(await get('HttpClient'))
  },
  LoopRecommendationService: service(
    async () =>
      (await import('../../../creator/loops/LoopRecommendationService.ts')).LoopRecommendationService,
    'AudioEngineService',
    'LoopRecommendationClient',
  ),
  LoopSearchService: service(
    async () => (await import('../../../creator/loops/LoopSearchService.ts')).LoopSearchService,
    'AudioEngineService',
    'ErrorReportingService',
    'FavouriteLoopsService',
    'LoopOrderClient',
  ),
  // Needs only the store of the engine, not the engine service. The `store` getter throws until
  // `init` of AudioEngineService has set the platform, so asking for this service earlier fails.
  PeakDataService: async (get) => {
    const { PeakDataService } = await import('../../../creator/peaks/PeakDataService.ts')
    return new PeakDataService((await get('AudioEngineService')).store)
  },
  // Whoever asks for this service knows only the StorageManagerFactory type. The implementation is
  // picked here, and its module is loaded only when the factory runs.
  StorageManagerFactory: async () => {
    const { KorvaneStorageManagerFactory } = await import(
      '@quavella/acp_platform/storage/KorvaneStorageManagerFactory'
    )
    return new KorvaneStorageManagerFactory()
  },
  // Starts without a `projectId`. The field is not readonly, so it can be set on this object
  // later.
  StudioService: () => ({}),
  TakeKeeper: service(
    async () => (await import('../../../creator/recording/TakeKeeper.ts')).TakeKeeper,
    'StorageManagerFactory',
  ),
  TimestretchService: service(
    async () => (await import('../../../creator/timestretch/TimestretchService.ts')).TimestretchService,
    'AudioEngineService',
    'HttpClient',
    'StorageManagerFactory',
  ),
  // The constructor takes nothing, so there is no `get` here.
  TransportService: async () =>
    new (await import('../../../creator/transport/TransportService.ts')).TransportService(),
}
