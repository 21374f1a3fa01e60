/*
 * Runs the app without a browser against a service on a local port, with silent audio and with
 * stores that outlive the member if the caller passes its own. Signing in builds the request
 * client, the live connection and the platform, in that order, and then puts the user into the
 * platform's store. After that, commands change that one store and the getters read its state
 * afresh at each access, so a project taken earlier doesn't follow later edits.
 */
import { AudioCreationPlatform } from '@quavella/acp/AudioCreationPlatform'
import { HistoryState, LastCommittedUndoableState } from '@quavella/acp/history/HistoryState'
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { writeProject } from '@quavella/acp/project_management/stored/writeProject'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { SilentAudioApi } from '@quavella/acp/testing/SilentAudioApi'
import { SetUser, User } from '@quavella/acp/user/UserState'
import { AblyRealtimeProvider } from '@quavella/acp_platform/AblyRealtimeProvider'
import { MemoryFiles } from '@quavella/acp_platform/testing/MemoryFiles'
import { Origins } from '@quavella/qapirequest/Origins'
import { ForeverRetry } from '@quavella/qapirequest/Retry'
import type { Project } from '@quavella/qproject/project/Project'
import { encodeJson } from '@quavella/qutils/json'
import { DefaultJsonParser } from '@quavella/qv_api_client/catalogues/JsonParser'
import { type AppSettings, appServiceCalls } from '@quavella/qv_api_client/contract/appServices'
import { clientOf } from './TestStudio.ts'

/** Somebody with the app open, for tests of people who work together. */
export class Member {
  readonly platform: AudioCreationPlatform
  /** The live connection. */
  readonly provider: AblyRealtimeProvider

  private constructor(platform: AudioCreationPlatform, provider: AblyRealtimeProvider) {
    this.platform = platform
    this.provider = provider
  }

  static async signIn(
    visitor: Parameters<typeof clientOf>[0] & { readonly user: { readonly id: number } },
    servicePort: number,
    storage = new MemoryStorage(),
    files = new MemoryFiles(),
  ): Promise<Member> {
    // The client looks up cookies and token in the visitor at each request, so a later log-in of
    // the same visitor counts here too.
    const client = clientOf(visitor)
    const host = { endpoint: 'localhost', port: servicePort, tls: false }
    const provider = new AblyRealtimeProvider(host, client, () => `${visitor.user.id}`)
    // This has to be answered first, since the platform is built with the key from the settings.
    const { data } = await client.request(Origins.web + appServiceCalls.settings.path, {
      idempotent: true,
      retry: new ForeverRetry(),
    })
    const { permissionsPublicKey }: AppSettings = JSON.parse(data)
    const platform = await AudioCreationPlatform.withDefaultSlices({
      client,
      provider,
      storage,
      permissionsPublicKey,
      audioApi: new SilentAudioApi(),
      storageManagerFactory: files,
      catalogueParser: new DefaultJsonParser(),
    })
    const member = new Member(platform, provider)
    await member.become(visitor.user.id)
    return member
  }

  /** Tells the app who is signed in now. */
  async become(userId: number): Promise<void> {
    await this.store.perform(new SetUser(userOf(userId)))
  }

  get store() {
    return this.platform.store
  }

  get project(): Project {
    return this.store.get(ProjectState).project
  }

  /** The project without what is only previewed. */
  get committed(): Project {
    const { states } = this.store.get(LastCommittedUndoableState)
    // Relies on a ProjectState being among the states; without one, reading the project throws.
    return (states.find((state) => state instanceof ProjectState) as ProjectState).project
  }

  get history(): HistoryState {
    return this.store.get(HistoryState)
  }

  /** The project as it would be stored. */
  get stored(): string {
    return encodeJson(writeProject(this.project))
  }

  async open(projectId: string): Promise<void> {
    await this.store.perform(new LoadProject(projectId), 'persist')
    // Both must hold: the id tells this project from one that was open before, and version 0
    // doesn't count as opened.
    await this.until(() => this.project.id === projectId && this.project.version >= 1)
  }

  /** Waits for a state of the store; after two minutes it won't come any more. */
  until(holds: () => boolean): Promise<void> {
    return new Promise((resolve, reject) => {
      // The message contains the source text of the condition, so a failing test shows which one
      // never came true.
      const patience = setTimeout(() => reject(new Error(`Still not: ${holds}`)), 120_000)
      const subscription = this.store.rootStateStream.subscribe(() => {
        if (!holds()) return
        // A timer left running would keep the Node process alive for the rest of its time.
        clearTimeout(patience)
        resolve()
        // A stream may call back while subscribe is still running, when the constant has no value
        // yet and reading it would throw. The microtask runs after the assignment.
        queueMicrotask(() => subscription.unsubscribe())
      })
    })
  }

  close(): Promise<void> {
    return this.platform.dispose()
  }
}

/**
 * Makes everything up from the id: 7 gives "user7" with the full name "User 7", whatever the
 * account at the service says.
 */
const userOf = (id: number) =>
  new User({
    id,
    username: `user${id}`,
    educational: false,
    fullName: `User ${id}`,
    shortName: 'User',
    lastName: `${id}`,
    profileIcon: '',
    created: 0,
    countryCode: 'SE',
    roles: [],
    aadcRestricted: false,
    activated: true,
  })
