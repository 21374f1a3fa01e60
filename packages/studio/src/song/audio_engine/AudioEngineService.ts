/*
 * Starts the sound engine for the signed-in user and gives others its store and controllers.
 * `init` has to finish before `store` or `getController` is of use; the container sees to that by
 * waiting for it. On the way it creates the platform, puts the user into the store, and connects
 * the services for lifecycle and failed syncs. `dispose` takes the connection and the platform
 * down again.
 */
import type { AudioCreationPlatform } from '@quavella/acp/AudioCreationPlatform'
import { SetUser } from '@quavella/acp/user/UserState'
import type { Controller } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { ignored, whenFailed } from '@quavella/qutils/promises'
import { DefaultSnapshotApi } from '@quavella/qv_api_client/journals/DefaultSnapshotApi'
import type { User1 } from '@quavella/qv_api_client/users/User1'
import { toAcpUser } from '../../app/user/toAcpUser.ts'
import type { UserService } from '../../app/user/UserService.ts'
import type { Router } from '../../ui/router/Router.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import { TakeKeeper } from '../recording/TakeKeeper.ts'
import { LifecycleService } from '../saving/LifecycleService.ts'
import { SyncFailureService } from '../saving/SyncFailureService.tsx'
import { createPlatform, type PlatformNeeds } from './createPlatform.ts'

/**
 * Adds to the platform's needs what the service uses itself. The whole object goes on to
 * `createPlatform`, `TakeKeeper` and `SyncFailureService`.
 */
interface Needs extends PlatformNeeds {
  readonly router: Pick<Router, 'go' | 'read' | 'subscribe'>
  readonly snackBarService: Pick<SnackBarService, 'hideCurrentSnackBar' | 'showSnackBar'>
  readonly studioToggleService: { readonly isNativeStudio: boolean }
  readonly userService: Pick<UserService, 'currentUser'>
}

/** Holds the store and the sound engine of one user, who is signed in to the native studio. */
export class AudioEngineService {
  private readonly needs: Needs
  private platform: AudioCreationPlatform | undefined
  /**
   * Does nothing until `init` has connected the lifecycle service, so `dispose` can also run after
   * a start that stopped halfway.
   */
  private disconnect = () => {}

  constructor(needs: Needs) {
    this.needs = needs
  }

  async init(): Promise<void> {
    const { httpClient, router, studioToggleService, userService } = this.needs
    // Checked before anything is started, so there is nothing to clean up.
    if (!studioToggleService.isNativeStudio) throw new Error('Only the native studio has a sound engine')
    // The engine starts while the service looks for the user.
    const user = userService.currentUser()
    // The answer is awaited only after the platform has started. A failure before that would count
    // as an unhandled rejection; `setUser` still meets it, as it awaits the same promise.
    void ignored(user)
    // Has to be set before `setUser`, which reaches the store through this field.
    this.platform = await createPlatform(this.needs)
    // Without a user the engine that is already running is shut down here. The container forgets a
    // service whose start failed, so its own `dispose` would not reach this one.
    await whenFailed(this.setUser(user), () => void ignored(this.dispose()))
    const lifecycleService = new LifecycleService(this.platform, new DefaultSnapshotApi(httpClient), router)
    this.disconnect = lifecycleService.connect()
    // Made here and not asked of the container, whose `TakeKeeper` waits for this very service to
    // be ready. `this` can be passed on because the platform is already in place.
    const takeKeeper = new TakeKeeper({ ...this.needs, audioEngineService: this })
    new SyncFailureService({ ...this.needs, lifecycleService, takeKeeper, store: this.store }).start()
  }

  get store(): BaseStore {
    return this.startedPlatform.store
  }

  getController<Wanted extends Controller>(type: abstract new (...args: never[]) => Wanted): Wanted {
    return this.startedPlatform.getController(type)
  }

  /**
   * Disconnects first, so that the lifecycle service is detached before its platform goes. If the
   * platform was never created, that step is skipped.
   */
  async dispose(): Promise<void> {
    this.disconnect()
    await this.platform?.dispose()
  }

  /** For good: whoever else signs in gets a new page, and with it a store of their own. */
  private async setUser(answer: Promise<User1 | undefined>): Promise<void> {
    const user = await answer
    if (!user) throw new Error('Nobody is signed in')
    await this.store.perform(new SetUser(toAcpUser(user)))
  }

  private get startedPlatform(): AudioCreationPlatform {
    if (this.platform) return this.platform
    throw new Error('The platform has not started')
  }
}
