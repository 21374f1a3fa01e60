import { runWorkshop } from '../workshop/Workshop.ts'

declare function addEventListener(
  type: 'message',
  listener: (message: {
    readonly data: { readonly sampleRate: number; readonly port: Parameters<typeof runWorkshop>[1] }
  }) => void,
): void

/** The workshop of a live engine. Its first message is the sample rate and the port that leads to the engine. */
addEventListener('message', ({ data: { sampleRate, port } }) => runWorkshop(sampleRate, port))
