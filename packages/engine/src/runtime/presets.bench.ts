import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { test } from 'vitest'
import { sampleRate } from '../testing/EngineRun.ts'

const runs = 5
const realTime = (1000 * 128) / sampleRate

/** In an engine that has just started, as it is for whoever opens a song. */
async function browse(): Promise<Float64Array> {
  const worker = new Worker(new URL('../testing/browsePresets.ts', import.meta.url))
  const [times]: Float64Array[] = await once(worker, 'message')
  await worker.terminate()
  return (times ?? new Float64Array(1)).map((time) => time / realTime).sort()
}

// Other work of the machine makes blocks longer: on a busy one, `chrt -f 10` before the command keeps it away.
test('the slowest blocks while presets change', { timeout: 300_000 }, async () => {
  for (let run = 0; run < runs; run++) {
    const shares = await browse()
    const percent = (place: number) => `${Math.round(100 * (shares.at(place) ?? 0))} %`
    const late = shares.filter((share) => share > 0.25).length
    console.log(
      `Of ${shares.length} blocks ${late} take more than a quarter of their time: the slowest ${percent(-1)}, the tenth slowest ${percent(-10)}, half of them up to ${percent(shares.length >> 1)}`,
    )
  }
})
