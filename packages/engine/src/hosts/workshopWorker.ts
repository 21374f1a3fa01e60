import type { EffectOrder, EffectParts } from '../effects/Supplier.ts'
import { transferOf, Workshop } from '../effects/Workshop.ts'

interface Port {
  onmessage: ((message: { readonly data: EffectOrder }) => void) | null
  postMessage(parts: EffectParts, transfer: ArrayBuffer[]): void
}

declare function addEventListener(
  type: 'message',
  listener: (message: { readonly data: { readonly sampleRate: number; readonly port: Port } }) => void,
): void

/** The workshop of a live engine. Its first message is the sample rate and the port that leads to the engine. */
addEventListener('message', ({ data: { sampleRate, port } }) => {
  const workshop = new Workshop(sampleRate)
  port.onmessage = ({ data }) => {
    const parts = workshop.prepare(data)
    port.postMessage(parts, transferOf(parts))
  }
})
