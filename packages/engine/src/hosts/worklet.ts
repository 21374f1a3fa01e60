import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { OutputGuard } from '../dsp/dynamics/OutputGuard.ts'
import { limiterLatency } from '../dsp/dynamics/PeakLimiter.ts'
import { isSilent } from '../dsp/sound.ts'
import { Engine } from '../runtime/Engine.ts'
import { rehearse } from '../runtime/rehearse.ts'
import { WorkshopSupplier } from '../workshop/Supplier.ts'
import { LaterWork } from './LaterWork.ts'
import type { DeviceStopped, Port, SoundsAddress, WorkshopAddress } from './ports.ts'

declare const sampleRate: number
declare const currentFrame: number
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void
declare class AudioWorkletProcessor {
  readonly port: Port<FlatCommand | SoundsAddress | WorkshopAddress | DeviceStopped, FlatEvent>
}

/** 64 MB: what plays within some seconds, also with many tracks, and what was played last. */
const mostSamples = 2 ** 24

const noInput: readonly Float32Array[] = []

/**
 * The engine as the node "engine" of an audio context: commands come and events go through the node's port, live
 * input through its first input. The node needs one output of two channels.
 */
class EngineProcessor extends AudioWorkletProcessor {
  private readonly later = new LaterWork()
  private readonly effects = new WorkshopSupplier(this.later.add)
  private readonly engine = new Engine(sampleRate, (event, transfer) => this.tell(event, transfer), {
    effects: this.effects,
    order: (wanted, transfer) => this.sounds?.postMessage(wanted, transfer),
    mostSamples,
  })
  private readonly guard = new OutputGuard(sampleRate)
  private sounds: SoundsAddress['port'] | undefined
  /** Nothing sounds, and nobody may be recording: the work of a moment is neither heard nor leaves a gap in a take. */
  private idle = true
  private quietFrames = sampleRate
  /** As last reported. */
  private silent = true
  /** Changes of projects that came and have not been made yet. */
  private changesWaiting = 0
  private answersLater = false
  /** A piece of the rehearsal that waits until the engine is idle. */
  private postponed: (() => void) | undefined

  constructor() {
    super()
    this.port.onmessage = ({ data }) => {
      this.later.disturb()
      if (data.type === 'Sounds') this.openSounds(data)
      else if (data.type === 'Workshop') this.openWorkshop(data)
      else if (data.type === 'DeviceStopped') this.rest()
      else this.handle(data)
    }
  }

  /** What still rings would be the first that is heard next time, perhaps in another song. */
  private rest(): void {
    this.later.stop()
    this.engine.rest()
    this.guard.reset()
  }

  /** To take a change, to make it and to answer take equally long, and nobody notices when they come one after the other. */
  private handle(command: FlatCommand): void {
    if (command.type === 'ProjectChange') {
      this.changesWaiting++
      this.later.add(() => this.change(command))
      return
    }
    this.makeChanges()
    this.engine.handle(command)
  }

  /** What comes after a change has to find it made. */
  private makeChanges(): void {
    if (this.changesWaiting > 0) this.later.finish()
  }

  private change(command: FlatCommand): void {
    this.changesWaiting--
    this.answersLater = true
    this.engine.handle(command)
    this.answersLater = false
  }

  private tell(event: FlatEvent, transfer: readonly ArrayBuffer[] = []): void {
    if (this.answersLater) this.later.add(() => this.port.postMessage(event, transfer))
    else this.port.postMessage(event, transfer)
  }

  /** Taken apart in the usual way, its arguments would leave waste behind with every block. */
  process(inputs: readonly Float32Array[][], outputs: readonly Float32Array[][]): boolean {
    const input = inputs[0] ?? noInput
    const left = outputs[0]?.[0]
    const right = outputs[0]?.[1]
    if (!left || !right) return true
    const { length } = left
    this.later.goOn(!this.idle)
    this.engine.render(input, left, right, length, currentFrame + limiterLatency)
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
    port.onmessage = ({ data }) => {
      this.later.disturb()
      this.makeChanges()
      this.engine.supply(data)
    }
  }

  private openWorkshop({ port }: WorkshopAddress): void {
    if (port)
      port.onmessage = ({ data }) => {
        this.later.disturb()
        this.effects.receive(data)
      }
    this.effects.connect(port && ((errand, transfer) => port.postMessage(errand, transfer)))
    if (port) rehearse(sampleRate, this.effects, (play) => this.playWhenIdle(play))
  }
}

registerProcessor('engine', EngineProcessor)
