import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { Logger } from '@quavella/qlogger/Logger'
import { ignored } from '@quavella/qutils/promises'
import { Sequencer } from '@quavella/qutils/Sequencer'
import type { JournalEntrySerializer } from '@quavella/qv_api_client/journals/JournalEntrySerializer'
import type { LiveCollaborationApi } from '@quavella/qv_api_client/projects/LiveCollaborationApi'
import type { Subscription } from 'rxjs'
import type { Presence } from './JournalUploader.ts'
import { persevere } from './pause.ts'
import type { Message, RealtimeProvider } from './RealtimeProvider.ts'

const logger = new Logger('RealtimeService', { scope: 'ACP' })

interface Options {
  readonly provider: RealtimeProvider
  readonly api: LiveCollaborationApi
  readonly serializer: JournalEntrySerializer
  readonly getSenderName: () => string
  readonly onEntries: (projectId: string, entries: readonly JournalEntry[]) => void
  /** Something may have been missed. */
  readonly onGap: (projectId: string) => void
}

/** The live connection to the others in the open project. Without it the project works all the same. */
export class RealtimeService implements Presence {
  private readonly options: Options
  private readonly sequencer = new Sequencer()
  private readonly subscriptions: readonly Subscription[]
  private projectId = ''
  private opened = new AbortController()
  private hasEntered = false
  isPresent = false

  constructor(options: Options) {
    this.options = options
    const { provider } = options
    this.subscriptions = [
      provider.channelMessageStream.subscribe((message) => this.receive(message)),
      provider.presenceMessageStream.subscribe(({ name }) => {
        if (name === 'enter') options.onGap(this.projectId)
        void this.updatePresence()
      }),
      provider.connectionStateStream.subscribe((state) => {
        if (state !== 'connected' || this.projectId === '') return
        options.onGap(this.projectId)
        void this.updatePresence()
      }),
    ]
  }

  get connectionId(): string | undefined {
    return this.options.provider.connectionId
  }

  /** Leaves the old project before it joins the new one; "" only leaves. */
  join(projectId: string): void {
    this.opened.abort()
    this.opened = new AbortController()
    const { signal } = this.opened
    void this.sequencer.run(async () => {
      await this.leave()
      if (projectId !== '') await persevere(signal, () => this.subscribe(projectId))
    })
  }

  async dispose(): Promise<void> {
    this.opened.abort()
    for (const subscription of this.subscriptions) subscription.unsubscribe()
    await this.sequencer.run(() => this.leave())
  }

  private async leave(): Promise<void> {
    if (this.projectId === '') return
    this.projectId = ''
    this.isPresent = false
    this.hasEntered = false
    await ignored(this.options.provider.unsubscribe())
  }

  private async subscribe(projectId: string): Promise<boolean> {
    const { api, provider, onGap } = this.options
    this.projectId = projectId
    try {
      await provider.subscribeToProject(projectId, await api.getKey(projectId))
    } catch (error) {
      logger.warn(`No live connection to project ${projectId} yet`, error)
      return false
    }
    onGap(projectId)
    await this.updatePresence()
    return true
  }

  /** The user is shown to others, and entries go to them, only while somebody is there. */
  private async updatePresence(): Promise<void> {
    const { projectId } = this
    const { provider, getSenderName } = this.options
    const hasOthers = await provider.channelHasMultipleConnections(projectId)
    if (projectId !== this.projectId || projectId === '') return
    this.isPresent = hasOthers
    if (!hasOthers || this.hasEntered) return
    this.hasEntered = true
    await provider
      .enterChannel(JSON.stringify({ senderName: getSenderName(), isGuest: false }))
      .catch((error) => {
        this.hasEntered = false
        logger.warn('The others do not see this user yet', error)
      })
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
