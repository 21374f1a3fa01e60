import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { test } from 'vitest'
import { sampleRate } from '../testing/EngineRun.ts'

const runs = 8
const realTime = (1000 * 128) / sampleRate

/** Each run has an engine that has just started. What else the machine does makes blocks longer, never shorter. */
async function leastTimes(): Promise<Float64Array> {
  let times = new Float64Array(0)
  for (let run = 0; run < runs; run++) {
    const worker = new Worker(new URL('../testing/browsePresets.ts', import.meta.url))
    const [measured]: Float64Array[] = await once(worker, 'message')
    if (measured) times = measured.map((time, block) => Math.min(time, times[block] ?? time))
  }
  return times.sort()
}

test('the slowest block while presets change', { timeout: 300_000 }, async () => {
  const times = await leastTimes()
  const share = (place: number) => `${Math.round((100 * (times.at(place) ?? 0)) / realTime)} %`
  console.log(
    `Blocks take of their time: the slowest ${share(-1)}, the tenth slowest ${share(-10)}, half of them up to ${share(times.length >> 1)}`,
  )
})
