import type { FileToWrite, Refusal } from './writeWorker.ts'

let worker: Worker | undefined

/** Replaces a file as a whole, for browsers that let only workers write. */
export async function writeInWorker(file: FileToWrite): Promise<void> {
  const current = worker ?? new Worker(new URL('./writeWorker.ts', import.meta.url), { type: 'module' })
  worker = current
  const { port1, port2 } = new MessageChannel()
  const { promise, resolve, reject } = Promise.withResolvers<Refusal | undefined>()
  port1.onmessage = ({ data }) => resolve(data)
  current.onerror = () => {
    worker = undefined
    reject(new Error('What writes files could not be loaded'))
  }
  current.postMessage(file, [port2])
  const refusal = await promise.finally(() => port1.close())
  if (refusal) throw new DOMException(refusal.message, refusal.name)
}
