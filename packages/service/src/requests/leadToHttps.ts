import { createServer } from 'node:http'
import type { Server, Socket } from 'node:net'
import { nameOf } from './checkOrigin.ts'

/** How every secure connection begins. */
const handshake = 22
/** Milliseconds that somebody may take to begin. */
const timeToBegin = 60_000

/** Sends whoever calls a server for https with http to the right address, where they would get an empty answer. */
export function leadToHttps(server: Server, hosts: readonly string[]): void {
  const plain = createServer(({ headers: { host = '' }, url }, response) => {
    response.setHeader('Connection', 'close')
    if (hosts.includes(nameOf(host))) response.writeHead(307, { Location: `https://${host}${url}` })
    else response.statusCode = 400
    response.end()
  })
  const secure = server.listeners('connection')
  server.removeAllListeners('connection')
  server.on('connection', (socket: Socket) => {
    const end = () => socket.destroy()
    // It may break off before it has anybody to listen to it.
    socket.on('error', end)
    socket.setTimeout(timeToBegin, end)
    socket.once('data', (start) => {
      socket.pause()
      socket.unshift(start)
      if (start[0] === handshake) {
        socket.setTimeout(0, end)
        for (const listen of secure) listen.call(server, socket)
      } else {
        plain.emit('connection', socket)
        socket.resume()
      }
    })
  })
}
