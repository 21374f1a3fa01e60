import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { Engine } from '../runtime/Engine.ts'

declare const sampleRate: number
declare const currentTime: number
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void
declare class AudioWorkletProcessor {
  readonly port: {
    onmessage: ((message: { readonly data: FlatCommand }) => void) | null
    postMessage(event: FlatEvent, transfer?: ArrayBuffer[]): void
  }
}

/**
 * The engine as the node "engine" of an audio context: commands come and events go through the node's port, live
 * input through its first input. The node needs one output of two channels.
 */
class EngineProcessor extends AudioWorkletProcessor {
  private readonly engine = new Engine(sampleRate, (event, transfer) =>
    this.port.postMessage(event, transfer ?? []),
  )

  constructor() {
    super()
    this.port.onmessage = ({ data }) => this.engine.handle(data)
  }

  process([input = []]: readonly Float32Array[][], [output = []]: readonly Float32Array[][]): boolean {
    const [left, right] = output
    if (left && right) this.engine.render(input, left, right, left.length, currentTime)
    return true
  }
}

registerProcessor('engine', EngineProcessor)
