import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { hostname, networkInterfaces } from 'node:os'
import { SetupError } from '../settings/SetupError.ts'

/** The address from which this machine speaks to the network, and not to virtual machines on it. */
async function findMainAddress(): Promise<string | undefined> {
  const socket = createSocket('udp4')
  try {
    // Only chooses the way: nothing is sent.
    socket.connect(9, '192.0.2.1')
    await once(socket, 'connect')
    return socket.address().address
  } catch {
    return undefined
  } finally {
    socket.close()
  }
}

/** By what other devices in the network can call this machine: its addresses, the likeliest first, and its name. */
export async function findOwnNames(): Promise<string[]> {
  const main = await findMainAddress()
  const addresses = Object.values(networkInterfaces())
    .flatMap((ofOne = []) => ofOne)
    .filter(({ family, internal }) => family === 'IPv4' && !internal)
    .map(({ address }) => address)
    .sort((one, other) => Number(other === main) - Number(one === main))
  if (addresses.length === 0) {
    throw new SetupError('This machine is in no network. Connect it to the one that the phones are in.')
  }
  const name = hostname().toLowerCase().replace(/\..*/, '')
  return [...addresses, ...(/^[a-z\d-]+$/.test(name) ? [`${name}.local`] : [])]
}
