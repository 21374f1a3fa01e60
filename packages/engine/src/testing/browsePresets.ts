import { parentPort } from 'node:worker_threads'
import type { FlatInsert } from '@quavella/korvane_flat/FlatProject'
import { effectTypes } from '../effects/effectTypes.ts'
import { type EffectOrder, WorkshopSupplier } from '../effects/Supplier.ts'
import { Workshop } from '../effects/Workshop.ts'
import { rehearse } from '../runtime/rehearse.ts'
import { audioRegion, channel, EngineRun, sampleRate, sine, unity } from './EngineRun.ts'

const presets = 60
const effectsEach = 6
const blocksBetween = 60

/** Somebody tries one preset after the other while eight tracks play. Posts the milliseconds of every block. */
function browse(): Float64Array {
  const orders: EffectOrder[] = []
  const workshop = new Workshop(sampleRate)
  const supplier = new WorkshopSupplier()
  rehearse(sampleRate, supplier, (play) => play())
  supplier.connect((order) => void orders.push(order))

  const run = new EngineRun({ effects: supplier })
  run.audio(1, [sine(440, 4 * sampleRate), sine(550, 4 * sampleRate)])
  const region = audioRegion({ dataEnd: 4, length: 2 ** 53 })
  run.open(Array.from({ length: 8 }, () => ({ channel: channel(unity), audioRegions: [region] })))
  run.ask({ type: 'TransportPlay', runtime: 1 })

  const names = [...effectTypes.keys()]
  let lastId = 0
  const choose = () => {
    const inserts = Array.from({ length: effectsEach }, (): FlatInsert => {
      const id = ++lastId
      return { id, name: names[(id * 29) % names.length] as string, controls: { type: id % 11 } }
    })
    run.ask({
      type: 'ProjectChange',
      runtime: 1,
      difference: { tracks: [{ id: 1, channel: { inserts } }] },
    })
  }

  return Float64Array.from({ length: presets * blocksBetween }, (_, block) => {
    // The workshop needs longer than a block for most effects.
    const order = orders.shift()
    const parts = order && structuredClone(workshop.prepare(order))
    const begun = performance.now()
    if (block % blocksBetween === 0) choose()
    if (parts) supplier.receive(parts)
    run.render(128)
    return performance.now() - begun
  })
}

parentPort?.postMessage(browse())
