/*
 * Keeps the permissions of the signed-in user in the store. The service watches the user id there,
 * and each change ends the loop of the previous user by its abort signal and starts a new one.
 * That loop empties the permissions, asks the API, stores the answer and waits until it expires
 * before it asks again. Answers reach the state through `SetPermissions`, so until one has come
 * nothing is permitted.
 */
import { ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { type Service, Slice } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { SubState } from '@quavella/freedux/SubState'
import { Logger } from '@quavella/qlogger/Logger'
import { data } from '@quavella/qutils/data'
import { pause } from '@quavella/qutils/pause'
import type { Permission } from '@quavella/qv_api_client/contract/appServices'
import type { AuthorizationApi } from '@quavella/qv_api_client/users/AuthorizationApi'
import { distinctUntilChanged, map, type Subscription } from 'rxjs'
import { UserState } from '../user/UserState.ts'

const logger = new Logger('AuthorizationService', { scope: 'ACP' })

export class AuthorizationState extends data<{ permissions: readonly Permission[] }>(SubState) {
  static readonly empty = new AuthorizationState({ permissions: [] })

  hasPermission(permission: Permission): boolean {
    return this.permissions.includes(permission)
  }
}

/**
 * Not exported, so outside this module nobody can construct it to grant permissions.
 */
class SetPermissions extends ValueCommand<readonly Permission[]> {}

export class AuthorizationSlice extends Slice {
  override readonly subStates = [AuthorizationState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(AuthorizationState)).on(SetPermissions, ({ value: permissions }, run) =>
      run.setSlice(new AuthorizationState({ permissions })),
    ),
  ]
  override readonly services: readonly Service[]

  constructor(api: AuthorizationApi) {
    super()
    this.services = [new AuthorizationService(api)]
  }
}

/** Knows what the signed-in user is allowed, and asks again when that runs out. */
class AuthorizationService implements Service {
  private readonly api: AuthorizationApi
  private subscription: Subscription | undefined
  private session = new AbortController()

  constructor(api: AuthorizationApi) {
    this.api = api
  }

  async init(store: BaseStore): Promise<void> {
    const userIds = store.stateStream(UserState).pipe(
      map(({ user }) => user?.id),
      distinctUntilChanged(),
    )
    this.subscription = userIds.subscribe((userId) => {
      this.session.abort()
      this.session = new AbortController()
      void this.follow(store, userId, this.session.signal)
    })
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
    // Comes after unsubscribing, so that no new session can start behind the abort.
    this.session.abort()
  }

  private async follow(store: BaseStore, userId: number | undefined, signal: AbortSignal): Promise<void> {
    // Runs on sign-out too, where the loop below is then not entered. A new user doesn't start
    // with the permissions of the one before.
    await store.perform(new SetPermissions([]))
    while (userId !== undefined && !signal.aborted) {
      const { permissions, exp } = await this.fetch(userId)
      // The request doesn't take the signal, so its answer may arrive after the user has changed
      // and must then not be stored.
      if (signal.aborted) return
      await store.perform(new SetPermissions(permissions))
      // `exp` is in seconds, the clock in milliseconds. An answer valid for 10 more minutes is
      // kept for 600,000 ms; a failed one has `exp` 0, which gives a negative time and so the
      // minimum of one minute.
      await pause(Math.max(exp * 1000 - Date.now(), 60_000), signal)
    }
  }

  /**
   * Turns a failed request, or an answer for another user or a time gone by, into "nothing
   * permitted", so that the loop goes on and tries again.
   */
  private async fetch(userId: number): Promise<{ permissions: readonly Permission[]; exp: number }> {
    try {
      const claims = await this.api.hasPermissions(['PENDING_AND_DELETED_CONTENT_VIEW'])
      if (claims.userId === userId && claims.exp * 1000 > Date.now()) return claims
      logger.warn('The permissions are not for this user and time')
    } catch (error) {
      logger.warn('The permissions are not known', error)
    }
    return { permissions: [], exp: 0 }
  }
}
