import { setPriority } from 'node:os'
import { type MessagePort, parentPort } from 'node:worker_threads'
import type { Answer, Order } from './SoundWorkers.ts'
import { makeSound } from './soundTasks.ts'

// On Linux each thread has a priority of its own: answers to requests come first.
if (process.platform === 'linux') setPriority(5)

const port = parentPort as MessagePort
port.on('message', async ({ name, task, path }: Order) => {
  const answer: Answer = await makeSound(name, task, path).then(
    () => ({}),
    ({ message, code }) => ({ message, code }),
  )
  port.postMessage(answer)
})
