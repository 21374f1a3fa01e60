import type { ClientOptions } from 'ably'

/** How the app connects, but for short waits. */
export const testClientOptions = (
  port: number,
  clientId: string,
  authCallback: NonNullable<ClientOptions['authCallback']>,
): ClientOptions => ({
  authCallback,
  clientId,
  autoConnect: false,
  echoMessages: false,
  useBinaryProtocol: false,
  endpoint: 'localhost',
  port,
  tls: false,
  transports: ['web_socket'],
  logLevel: 0,
  disconnectedRetryTimeout: 50,
})
