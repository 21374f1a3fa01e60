import { once } from 'node:events'
import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import type { SeedTasks } from './seedTasks.ts'

export interface Order {
  readonly name: keyof SeedTasks
  readonly input: readonly unknown[]
}

/** Does a task for each of some inputs, in as many threads as there are processors. Gives the results in order. */
export async function inParallel<Name extends keyof SeedTasks>(
  name: Name,
  inputs: readonly Parameters<SeedTasks[Name]>[],
): Promise<Awaited<ReturnType<SeedTasks[Name]>>[]> {
  const results: Awaited<ReturnType<SeedTasks[Name]>>[] = []
  const left = inputs.entries()
  const work = async () => {
    const worker = new Worker(new URL('./seedWorker.ts', import.meta.url))
    try {
      // All threads take from the same iterator.
      for (const [index, input] of left) {
        worker.postMessage({ name, input } satisfies Order)
        const [result] = await once(worker, 'message')
        results[index] = result
      }
    } finally {
      await worker.terminate()
    }
  }
  await Promise.all(Array.from({ length: Math.min(availableParallelism(), inputs.length) }, work))
  return results
}
