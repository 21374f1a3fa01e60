/*
 * Starts the audio platform and gives out its store and controllers. `init` has to finish first:
 * it creates the platform and connects it to the router and the snapshot API through
 * LifecycleService. Until then `store` and `getController` throw. `dispose` undoes both steps in
 * reverse.
 */
import type { AudioCreationPlatform } from '@quavella/acp/AudioCreationPlatform'
import type { StorageApi } from '@quavella/acp/resources/StorageApi'
import type { StorageManagerFactory } from '@quavella/acp/resources/StorageManager'
import type { Tracker } from '@quavella/acp/resources/TrackingHelper'
import type { Controller } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import type { AppSettings } from '@quavella/qv_api_client/contract/appServices'
import { DefaultSnapshotApi } from '@quavella/qv_api_client/journals/DefaultSnapshotApi'
import type { SessionCookies } from '../../applications/client/SessionCookies.ts'
import { LifecycleService } from '../../applications/lifecycle/LifecycleService.ts'
import type { Router } from '../../mechanisms/router/Router.ts'
import { createPlatform } from './createPlatform.ts'

interface Needs {
  readonly appSettings: Pick<AppSettings, 'permissionsPublicKey' | 'realtime'>
  readonly httpClient: HttpClient
  readonly preferences: StorageApi<string>
  readonly router: Pick<Router, 'subscribe'>
  readonly sessionCookies: SessionCookies
  readonly storageManagerFactory: StorageManagerFactory
  readonly studioToggleService: { isNativeStudioAndUserIsLoggedIn(): Promise<boolean> }
  readonly tracker: Tracker
}

/** Holds the store and the sound engine, for somebody who is signed in to the native studio. */
export class AudioEngineService {
  private readonly needs: Needs
  private platform: AudioCreationPlatform | undefined
  /**
   * Does nothing until `init` replaces it, so `dispose` can call it even when the start failed or
   * never happened.
   */
  private disconnect = () => {}

  constructor(needs: Needs) {
    this.needs = needs
  }

  /**
   * Rejects before anything is created when the user is not signed in or not in the native studio.
   * If `createPlatform` fails, `platform` stays unset and the getters go on throwing.
   */
  async init(): Promise<void> {
    if (!(await this.needs.studioToggleService.isNativeStudioAndUserIsLoggedIn())) {
      throw new Error('Trying to initialize ACP while not logged in or in non-native mode')
    }
    this.platform = await createPlatform(this.needs)
    const { httpClient, router } = this.needs
    this.disconnect = new LifecycleService(
      this.platform,
      new DefaultSnapshotApi(httpClient),
      router,
    ).connect()
  }

  get store(): BaseStore {
    return this.startedPlatform.store
  }

  getController<Wanted extends Controller>(type: abstract new (...args: never[]) => Wanted): Wanted {
    return this.startedPlatform.getController(type)
  }

  async dispose(): Promise<void> {
    // The lifecycle connection works on the platform, so it is cut before the platform goes.
    this.disconnect()
    await this.platform?.dispose()
  }

  /**
   * The one place that checks for a started platform. Code that needs it goes through here, so
   * that an early call fails with a clear message and not on undefined.
   */
  private get startedPlatform(): AudioCreationPlatform {
    if (this.platform) return this.platform
    throw new Error('The platform has not started')
  }
}
