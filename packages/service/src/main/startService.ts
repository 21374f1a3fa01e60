import type { AddressInfo } from 'node:net'
import { networkInterfaces } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import { hour } from '@quavella/qutils/durations'
import type { FastifyInstance } from 'fastify'
import { leadToHttps } from '../requests/leadToHttps.ts'
import { readChoices } from '../settings/readChoices.ts'
import { isLocalAddress, isLocalName, type Settings } from '../settings/Settings.ts'
import { orExplain, SetupError } from '../settings/SetupError.ts'
import { readAppleKey } from '../signin/outsideProviders.ts'
import { DatabaseCare } from '../storage/DatabaseCare.ts'
import { describeDamage, isDamage } from '../storage/damage.ts'
import { prepareDataFolder } from '../storage/prepareDataFolder.ts'
import { createService } from './createService.ts'

/** Milliseconds that a stop waits for answers in flight. */
const longestStop = 10_000
/** Milliseconds that a start waits until a large database has been looked through. That goes on beside the service. */
const longestCheck = 3000

/** Where to listen: only whoever is called by other names, and has no proxy before it here, must be heard outside. */
function reachOf({ hosts, proxies }: Pick<Settings, 'hosts' | 'proxies'>): string {
  if (hosts.every(isLocalName) || proxies?.every(isLocalAddress)) return 'localhost'
  const addresses = Object.values(networkInterfaces()).flat()
  return addresses.some((address) => address?.family === 'IPv6') ? '::' : '0.0.0.0'
}

/** Answers the port. */
export async function listen(
  service: FastifyInstance,
  settings: Pick<Settings, 'port' | 'hosts' | 'proxies'>,
): Promise<number> {
  const { port } = settings
  try {
    await service.listen({ port, host: reachOf(settings) })
    return (service.server.address() as AddressInfo).port
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    const problem =
      code === 'EADDRINUSE' ? 'is in use: stop what runs there, or' : `cannot be used (${message}):`
    throw new SetupError(`Port ${port} ${problem} set another port in QUAVELLA_PORT.`)
  }
}

async function stop(service: FastifyInstance) {
  await Promise.race([service.close(), wait(longestStop)])
  console.log('The service has stopped.')
  process.exit()
}

/** Keeps copies of the database, and stops the service when that is found damaged, or more would get lost. */
function watchDatabase(service: FastifyInstance, care: DatabaseCare, dataFolder: string) {
  let isStopping = false
  const stopWith = ({ message }: Error) => {
    if (isStopping) return
    isStopping = true
    console.error(message)
    process.exitCode = 1
    void stop(service)
  }
  service.addHook('onError', async (_, __, error) => {
    if (isDamage(error)) stopWith(new SetupError(describeDamage(dataFolder)))
  })
  const copy = () => care.copyDaily().catch(stopWith)
  service.addHook('onListen', async () => void copy())
  const copying = setInterval(copy, hour)
  service.addHook('preClose', async () => {
    clearInterval(copying)
    care.close()
  })
  care.check().catch(stopWith)
}

/** Runs the service until the process is told to end, and answers its port. */
export const startService = (settings: Settings): Promise<number> =>
  orExplain(async () => {
    prepareDataFolder(settings.dataFolder)
    // What is wrong there is said now, and not when somebody needs it.
    const { appleClient } = readChoices(settings.dataFolder)
    if (appleClient) readAppleKey(appleClient, settings.dataFolder)
    const care = new DatabaseCare(settings.dataFolder)
    await Promise.race([care.check(), wait(longestCheck)])
    const isSound = () => care.isSound().catch(() => false)
    const service = createService(settings, isSound)
    watchDatabase(service, care, settings.dataFolder)
    await service.ready()
    if (settings.certificate) leadToHttps(service.server, settings.hosts)
    const port = await listen(service, settings)
    for (const signal of ['SIGINT', 'SIGTERM']) process.once(signal, () => stop(service))
    console.log(`The service listens on port ${port} and keeps its data in ${settings.dataFolder}.`)
    return port
  })
