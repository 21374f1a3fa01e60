/*
 * Builds the audio platform from the browser's engine host, the app's slices and the services
 * handed in. The engine host comes first and is awaited; then the slices are made, the page gets a
 * moment to react, and the platform is put together. `findKeysInReach` goes both to the audio API
 * and to the platform, so the two judge by the same rule which track the keys play.
 */
import { AudioCreationPlatform } from '@quavella/acp/AudioCreationPlatform'
import { KeysInReach } from '@quavella/acp/audio/notes/KeysInReach'
import type { Tracker } from '@quavella/acp/resources/TrackingHelper'
import type { StorageApi } from '@quavella/acp/storage/StorageApi'
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { AblyRealtimeProvider } from '@quavella/acp_platform/AblyRealtimeProvider'
import { BrowserEngineHost } from '@quavella/acp_platform/engine/BrowserEngineHost'
import type { RootState } from '@quavella/freedux/RootState'
import type { Slice } from '@quavella/freedux/Slice'
import { EngineAudioApi } from '@quavella/korvane_audio_api/EngineAudioApi'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { breathe } from '@quavella/qutils/breathe'
import type { AppSettings } from '@quavella/qv_api_client/contract/appServices'
import type { SessionCookies } from '../../app/client/SessionCookies.ts'
import { touchVelocity } from '../note_entry/touchVelocity.ts'
import { CompositionAreaState } from '../workspace/CompositionAreaState.ts'
import { StudioState } from '../workspace/StudioState.ts'

/** Editors have keys and pads, which belong to the selected track. */
const findKeysInReach = (root: RootState): KeysInReach | undefined => {
  const { selectedTrackId: trackId } = root.get(CompositionAreaState)
  // Both are required: with a track selected but no editor open there are no keys, and likewise
  // with an editor open but no track. With a track and at least one editor, the keys belong to
  // that track.
  if (trackId === undefined || root.get(StudioState).studioEditors.length === 0) return undefined
  return new KeysInReach({ trackId, velocity: touchVelocity })
}

/**
 * The field names are those of the services with a small first letter, because
 * `AudioEngineService` passes on what the container gave it.
 */
export interface PlatformNeeds {
  /** What the app adds to the store. Each store needs its own. */
  readonly createAppSlices: () => readonly Slice[]
  /**
   * Just the two settings that are used here; the rest of `AppSettings` is no concern of the
   * platform.
   */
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
  createAppSlices,
  httpClient: client,
  preferences: storage,
  sessionCookies,
  storageManagerFactory,
  tracker,
}: PlatformNeeds): Promise<AudioCreationPlatform> {
  // If the host cannot be created, the function fails here, before slices or a realtime provider
  // exist.
  const audioApi = new EngineAudioApi(await BrowserEngineHost.create(), { findKeysInReach, tracker })
  const appSlices = createAppSlices()
  // The page answers touches while the app starts.
  await breathe()
  // The user id is handed over as a function, so it is read from the cookies when the provider
  // asks and not fixed at the start. The provider and the platform share one HTTP client.
  return AudioCreationPlatform.withDefaultSlices({
    client,
    provider: new AblyRealtimeProvider(realtime, client, () => sessionCookies.userId),
    permissionsPublicKey,
    storage,
    audioApi,
    storageManagerFactory,
    findKeysInReach,
    tracker,
    appSlices,
  })
}
