import { createServer, type IncomingMessage, type ServerResponse, request as send } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { setTimeout as wait } from 'node:timers/promises'

/** What happens to a request between client and service; `forward` lets the service act on it. */
export type Fault = (forward: () => Promise<IncomingMessage>, response: ServerResponse) => Promise<void>

export const cutAfterRequest: Fault = async (forward, response) => {
  await forward()
  response.destroy()
}
export const cutBeforeRequest: Fault = async (_, response) => {
  response.destroy()
}
export const answer503: Fault = async (_, response) => {
  response.writeHead(503).end('Back soon')
}

/** As a network does that wants its guests to log in first. */
export const answerPage: Fault = async (_, response) => {
  response.setHeader('Content-Type', 'text/html').end('<html>Log in</html>')
}

/** Answers saves in the service's place when it is their turn, as if it would never take them or otherwise. */
export const refuseSaving =
  (isRefused: () => boolean, status = 400, body = '{"name":"BadRequestException"}'): Fault =>
  async (forward, response) => {
    if (response.req.url?.endsWith('wrappedEntries') && isRefused()) response.writeHead(status).end(body)
    else await passOn(await forward(), response)
  }

/** An answer that breaks off does so for the client too. */
export function passOn(answer: IncomingMessage, response: ServerResponse): Promise<void> {
  response.writeHead(answer.statusCode ?? 0, answer.headers)
  return pipeline(answer, response)
}

/** Stands between clients and the service in tests, and harms what it is told to. */
export class FaultProxy {
  /** The next requests meet these; all others reach the service unharmed. */
  faults: Fault[] = []
  private readonly server
  private readonly getServicePort: () => number

  constructor(getServicePort: () => number) {
    this.getServicePort = getServicePort
    this.server = createServer((request, response) =>
      this.pass(request, response).catch(() => response.destroy()),
    )
  }

  /** Gives the origin to call. */
  async listen(): Promise<string> {
    await new Promise<void>((resolve) => this.server.listen(0, '127.0.0.1', resolve))
    return `http://localhost:${(this.server.address() as AddressInfo).port}`
  }

  close(): void {
    this.server.closeAllConnections()
    this.server.close()
  }

  private async pass(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // A request meets what holds when it begins, however long it takes.
    const fault = this.faults.shift()
    const body = await buffer(request)
    // On a busy machine it may arrive long after its client has gone.
    await wait(20)
    if (request.socket.readyState !== 'open') return
    const forward = () => {
      const { promise, resolve, reject } = Promise.withResolvers<IncomingMessage>()
      const { method = '', url = '', headers } = request
      send({ port: this.getServicePort(), method, path: url, headers }, resolve).on('error', reject).end(body)
      return promise
    }
    return fault ? fault(forward, response) : passOn(await forward(), response)
  }
}
