import { type MessagePort, workerData } from 'node:worker_threads'
import type { EffectOrder } from '../effects/Supplier.ts'
import { transferOf, Workshop } from '../effects/Workshop.ts'

const { sampleRate, port }: { readonly sampleRate: number; readonly port: MessagePort } = workerData
const workshop = new Workshop(sampleRate)

port.on('message', (order: EffectOrder) => {
  const parts = workshop.prepare(order)
  port.postMessage(parts, transferOf(parts))
})
