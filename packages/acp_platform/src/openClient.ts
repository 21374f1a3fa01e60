import type { ClientOptions, RealtimeClient } from 'ably'
import { BaseRealtime, Crypto, FetchRequest, RealtimePresence, WebSocketTransport } from 'ably/modular'

/** With what the app needs of the package. All of it is half as large again, and phones are slow to start it. */
export const openClient = (options: ClientOptions): RealtimeClient =>
  new BaseRealtime({ ...options, plugins: { Crypto, FetchRequest, RealtimePresence, WebSocketTransport } })
