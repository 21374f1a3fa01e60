import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { OutputGuard } from '../dsp/OutputGuard.ts'
import { limiterLatency } from '../dsp/PeakLimiter.ts'
import { isSilent } from '../dsp/sound.ts'
import { WorkshopSupplier } from '../effects/Supplier.ts'
import { Engine } from '../runtime/Engine.ts'
import { rehearse } from '../runtime/rehearse.ts'
import type { Port, SoundsAddress, WorkshopAddress } from './ports.ts'

declare const sampleRate: number
declare const currentTime: number
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void
declare class AudioWorkletProcessor {
  readonly port: Port<FlatCommand | SoundsAddress | WorkshopAddress, FlatEvent>
}

/** 64 MB: what plays within some seconds, also with many tracks, and what was played last. */
const mostSamples = 2 ** 24

const noInput: readonly Float32Array[] = []

/**
 * The engine as the node "engine" of an audio context: commands come and events go through the node's port, live
 * input through its first input. The node needs one output of two channels.
 */
class EngineProcessor extends AudioWorkletProcessor {
  private readonly effects = new WorkshopSupplier()
  private readonly engine = new Engine(
    sampleRate,
    (event, transfer) => this.port.postMessage(event, transfer ?? []),
    {
      effects: this.effects,
      order: (wanted, transfer) => this.sounds?.postMessage(wanted, transfer),
      mostSamples,
    },
  )
  private readonly guard = new OutputGuard(sampleRate)
  private sounds: SoundsAddress['port'] | undefined
  /** Nothing sounds, and nobody may be recording: the work of a moment is neither heard nor leaves a gap in a take. */
  private idle = true
  private quietFrames = sampleRate
  /** As last reported. */
  private silent = true
  /** A piece of the rehearsal that waits until the engine is idle. */
  private postponed: (() => void) | undefined

  constructor() {
    super()
    this.port.onmessage = ({ data }) => {
      if (data.type === 'Sounds') this.openSounds(data)
      else if (data.type === 'Workshop') this.openWorkshop(data)
      else this.engine.handle(data)
    }
  }

  /** Taken apart in the usual way, its arguments would leave waste behind with every block. */
  process(inputs: readonly Float32Array[][], outputs: readonly Float32Array[][]): boolean {
    const input = inputs[0] ?? noInput
    const left = outputs[0]?.[0]
    const right = outputs[0]?.[1]
    if (!left || !right) return true
    const { length } = left
    this.engine.render(input, left, right, length, currentTime + limiterLatency / sampleRate)
    this.guard.process(left, right, length)
    const isQuiet = isSilent(left, right, length)
    this.idle = isQuiet && input.length === 0
    this.reportSilence(isQuiet, length)
    if (this.postponed) this.playWhenIdle(this.postponed)
    return true
  }

  private reportSilence(isQuiet: boolean, frames: number): void {
    this.quietFrames = isQuiet ? this.quietFrames + frames : 0
    const silent = this.quietFrames >= sampleRate
    if (silent === this.silent) return
    this.silent = silent
    this.port.postMessage({ type: 'OutputReport', silent })
  }

  private playWhenIdle(play: () => void): void {
    this.postponed = this.idle ? undefined : play
    if (this.idle) play()
  }

  private openSounds({ port }: SoundsAddress): void {
    this.sounds = port
    port.onmessage = ({ data }) => this.engine.supply(data)
  }

  private openWorkshop({ port }: WorkshopAddress): void {
    if (port) port.onmessage = ({ data }) => this.effects.receive(data)
    this.effects.connect(port && ((errand, transfer) => port.postMessage(errand, transfer)))
    if (port) rehearse(sampleRate, this.effects, (play) => this.playWhenIdle(play))
  }
}

registerProcessor('engine', EngineProcessor)
