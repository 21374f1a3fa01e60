import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { Logger } from '@quavella/qlogger/Logger'
import { persevere } from '@quavella/qutils/pause'
import { ignored } from '@quavella/qutils/promises'
import type { JournalEntrySerializer } from '@quavella/qv_api_client/journals/JournalEntrySerializer'
import type { LiveCollaborationApi } from '@quavella/qv_api_client/projects/LiveCollaborationApi'
import type { Subscription } from 'rxjs'
import type { Presence } from './JournalUploader.ts'
import type { ConnectionState, Message, RealtimeProvider } from './RealtimeProvider.ts'

const logger = new Logger('RealtimeService', { scope: 'ACP' })

interface Options {
  readonly provider: RealtimeProvider
  readonly api: LiveCollaborationApi
  readonly serializer: JournalEntrySerializer
  readonly getSenderName: () => string
  readonly onEntries: (projectId: string, entries: readonly JournalEntry[]) => void
  /** Something may have been missed. */
  readonly onGap: (projectId: string) => void
  /** The ids of those who have the project open too. */
  readonly onPresence: (userIds: ReadonlySet<string>) => void
  readonly onConnection: (isConnected: boolean) => void
}

/** The live connection to the others in the open project. Without it the project works all the same. */
export class RealtimeService implements Presence {
  private readonly options: Options
  private readonly subscriptions: readonly Subscription[]
  /** Who is there, by their connections. */
  private readonly others = new Map<string, string>()
  private projectId = ''
  private opened = new AbortController()
  private hasEntered = false
  /** The user has the project before them. */
  private isAtWork = true
  private left = Promise.resolve()
  isPresent = false

  constructor(options: Options) {
    this.options = options
    const { provider } = options
    this.subscriptions = [
      provider.channelMessageStream.subscribe((message) => this.receive(message)),
      provider.presenceMessageStream.subscribe((message) => {
        this.follow(message)
        this.notice(message.name === 'enter')
      }),
      provider.connectionStateStream.subscribe((state) => this.followConnection(state)),
    ]
  }

  get connectionId(): string | undefined {
    return this.options.provider.connectionId
  }

  /** Leaves the old project before it joins the new one; "" only leaves. */
  async join(projectId: string): Promise<void> {
    this.opened.abort()
    this.opened = new AbortController()
    const { signal } = this.opened
    if (this.projectId !== '') this.left = this.leave()
    await this.left
    if (projectId === '' || signal.aborted) return
    this.projectId = projectId
    await persevere(signal, () => this.subscribe(projectId, signal))
  }

  /** Only who is at work is shown to the others. The project stays in step all the same. */
  async setAtWork(isAtWork: boolean): Promise<void> {
    if (isAtWork === this.isAtWork) return
    this.isAtWork = isAtWork
    if (isAtWork) return this.notice(true)
    if (!this.hasEntered) return
    this.hasEntered = false
    await ignored(this.options.provider.leaveChannel())
  }

  async dispose(): Promise<void> {
    for (const subscription of this.subscriptions) subscription.unsubscribe()
    await this.join('')
  }

  private async leave(): Promise<void> {
    this.projectId = ''
    this.isPresent = false
    this.hasEntered = false
    this.others.clear()
    this.options.onPresence(new Set())
    this.options.onConnection(true)
    await ignored(this.options.provider.unsubscribe())
  }

  private async subscribe(projectId: string, signal: AbortSignal): Promise<boolean> {
    const { api, provider } = this.options
    try {
      const key = await api.getKey(projectId)
      if (signal.aborted) return true
      await provider.subscribeToProject(projectId, key)
    } catch (error) {
      if (!signal.aborted) logger.warn(`No live connection to project ${projectId} yet`, error)
      return false
    }
    if (!signal.aborted) this.notice(true)
    return true
  }

  private followConnection(state: ConnectionState): void {
    if (this.projectId === '') return
    this.options.onConnection(state === 'connected')
    if (state === 'connected') this.notice(true)
    // The user may no longer come in: perhaps the project has been deleted.
    else if (state === 'failed') this.options.onGap(this.projectId)
  }

  private follow({ name, sender: { userId, connectionId } }: Message): void {
    if (name === 'leave') this.others.delete(connectionId)
    else this.others.set(connectionId, userId)
    this.options.onPresence(new Set(this.others.values()))
  }

  /** The others or the connection have changed; perhaps something was missed meanwhile. */
  private notice(hasGap: boolean): void {
    if (this.projectId === '') return
    if (hasGap) this.options.onGap(this.projectId)
    void this.updatePresence()
  }

  /** The user is shown to others, and entries go to them, only while somebody is there. */
  private async updatePresence(): Promise<void> {
    const { signal } = this.opened
    const { provider, getSenderName } = this.options
    const hasOthers = await provider.channelHasMultipleConnections(this.projectId)
    if (signal.aborted) return
    this.isPresent = hasOthers
    if (!hasOthers || this.hasEntered || !this.isAtWork) return
    this.hasEntered = true
    try {
      await provider.enterChannel(JSON.stringify({ senderName: getSenderName(), isGuest: false }))
    } catch (error) {
      if (signal.aborted) return
      this.hasEntered = false
      logger.warn('The others do not see this user yet', error)
    }
  }

  private receive({ name, data = null }: Message): void {
    const { projectId } = this
    if (projectId === '') return
    const { onEntries, onGap, serializer } = this.options
    try {
      if (name === 'journal_entry') onEntries(projectId, [serializer.fromAblyJson(data)])
      else onGap(projectId)
    } catch (error) {
      logger.error('An entry came that cannot be read', error)
      onGap(projectId)
    }
  }
}
