import type { AudioEngineService } from '../../../creator/audio_engine/AudioEngineService.ts'
import type { PeakDataService } from '../../../creator/peaks/PeakDataService.ts'
import type { TransportService } from '../../../creator/transport/TransportService.ts'
import { type FactoriesOf, service } from '../Services.ts'

/** The open project, its sound and its screens. */
export interface StudioServices {
  AudioEngineService: AudioEngineService
  PeakDataService: PeakDataService
  StudioService: StudioService
  TransportService: TransportService
}

/** Knows which project is open in the studio, if any. */
interface StudioService {
  projectId?: string | undefined
}

export const studioServices: FactoriesOf<StudioServices> = {
  AudioEngineService: service(
    async () => (await import('../../../creator/audio_engine/AudioEngineService.ts')).AudioEngineService,
    'AppSettings',
    'HttpClient',
    'Preferences',
    'Router',
    'SessionCookies',
    'StudioToggleService',
    'Tracker',
  ),
  PeakDataService: async (get) => {
    const { PeakDataService } = await import('../../../creator/peaks/PeakDataService.ts')
    return new PeakDataService((await get('AudioEngineService')).store)
  },
  StudioService: () => ({}),
  TransportService: async () =>
    new (await import('../../../creator/transport/TransportService.ts')).TransportService(),
}
