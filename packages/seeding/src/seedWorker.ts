/*
 * Waits in a worker thread for orders, runs the named task from seedTasks and posts back its
 * result.
 */
import { type MessagePort, parentPort } from 'node:worker_threads'
import type { Order } from './inParallel.ts'
import { seedTasks } from './seedTasks.ts'

const port = parentPort as MessagePort
port.on('message', async ({ name, input }: Order) => {
  const task = seedTasks[name] as (...input: unknown[]) => Promise<unknown>
  port.postMessage(await task(...input))
})
