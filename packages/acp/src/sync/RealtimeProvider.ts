import type { Json } from '@quavella/qutils/json'
import type { Observable } from 'rxjs'

export type ConnectionState =
  | 'uninitialized'
  | 'initialized'
  | 'connecting'
  | 'connected'
  | 'disconnected'
  | 'suspended'
  | 'closing'
  | 'closed'
  | 'failed'

/** What comes over a project's channel; presence messages are named "enter", "leave" and "present". */
export interface Message {
  readonly name: string
  readonly data: Json | undefined
  /** One user may have several connections. */
  readonly sender: { readonly userId: string; readonly connectionId: string }
}

/** The live connection to one project at a time. */
export interface RealtimeProvider {
  /** Gives the connection's id, "" when it has none. The key opens the channel's messages; nobody else may see it. */
  subscribeToProject(projectId: string, cipherKey: string): Promise<string>
  unsubscribe(): Promise<void>
  /** Shows the user to the others. */
  enterChannel(data: string): Promise<void>
  /** Hides the user again, and stays connected. */
  leaveChannel(): Promise<void>
  /** Whether anybody else is connected. */
  channelHasMultipleConnections(channelName: string): Promise<boolean>
  /** @public For whoever comes later than the last change of the stream. */
  readonly connectionState: ConnectionState
  readonly connectionStateStream: Observable<ConnectionState>
  readonly connectionId: string | undefined
  readonly channelMessageStream: Observable<Message>
  readonly presenceMessageStream: Observable<Message>
}
