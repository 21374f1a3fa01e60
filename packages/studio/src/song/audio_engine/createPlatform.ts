import { AudioCreationPlatform } from '@quavella/acp/AudioCreationPlatform'
import type { Tracker } from '@quavella/acp/resources/TrackingHelper'
import type { StorageApi } from '@quavella/acp/storage/StorageApi'
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { AblyRealtimeProvider } from '@quavella/acp_platform/AblyRealtimeProvider'
import { BrowserEngineHost } from '@quavella/acp_platform/engine/BrowserEngineHost'
import { EngineAudioApi } from '@quavella/korvane_audio_api/EngineAudioApi'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import type { AppSettings } from '@quavella/qv_api_client/contract/appServices'
import type { SessionCookies } from '../../app/client/SessionCookies.ts'
import { CollaboratorSlice } from '../collaboration/CollaboratorState.ts'
import { LoopBrowserSlice } from '../loops/LoopBrowserState.ts'
import { ExportSlice } from '../mixes/ExportState.ts'
import { NoteSlice } from '../note_entry/NoteState.ts'
import { PeakDataSlice } from '../peaks/PeakDataState.ts'
import { PlaylistSlice } from '../playlist/PlaylistState.ts'
import { PresetBrowserSlice } from '../presets/PresetBrowserState.ts'
import { FoldersSlice } from '../projects/FoldersState.ts'
import { CompositionAreaSlice } from '../workspace/CompositionAreaSlice.ts'
import { StudioSlice } from '../workspace/StudioSlice.ts'

interface Options {
  readonly appSettings: Pick<AppSettings, 'permissionsPublicKey' | 'realtime'>
  readonly httpClient: HttpClient
  readonly preferences: StorageApi<string>
  readonly sessionCookies: SessionCookies
  readonly storageManagerFactory: StorageManagerFactory
  readonly tracker: Tracker
}

/** The platform on this device, with the browser's sound and files. It asks for no permission. */
export async function createPlatform({
  appSettings: { permissionsPublicKey, realtime },
  httpClient: client,
  preferences: storage,
  sessionCookies,
  storageManagerFactory,
  tracker,
}: Options): Promise<AudioCreationPlatform> {
  return AudioCreationPlatform.withDefaultSlices({
    client,
    provider: new AblyRealtimeProvider(realtime, client, () => sessionCookies.userId),
    permissionsPublicKey,
    storage,
    audioApi: new EngineAudioApi(await BrowserEngineHost.create()),
    storageManagerFactory,
    tracker,
    appSlices: [
      new CollaboratorSlice(),
      new CompositionAreaSlice(),
      new ExportSlice(),
      new LoopBrowserSlice(),
      new StudioSlice(),
      new PeakDataSlice(),
      new PresetBrowserSlice(),
      new NoteSlice(),
      new FoldersSlice(),
      new PlaylistSlice(),
    ],
  })
}
