import type { FlatInsert } from '@quavella/korvane_flat/FlatProject'
import { SmoothedValue } from '../dsp/SmoothedValue.ts'
import { clear, copy, isBroken, mix, scale } from '../dsp/sound.ts'
import type { Effect } from '../effects/Effect.ts'
import { Aligner } from './Aligner.ts'

/** One effect of a channel with its switch. Switched off it costs nothing, but keeps its delay. */
export class Insert {
  readonly id: number
  readonly name: string
  /** No longer in the channel's list; it only fades out. */
  removed = false
  private readonly effect: Effect | undefined
  private readonly share: SmoothedValue
  private readonly dryLeft = new Float32Array(128)
  private readonly dryRight = new Float32Array(128)
  private readonly dryDelay = new Aligner()
  private controls: Readonly<Record<string, number>> = {}
  private on = true
  private bypassed = false
  /** The share that it has last set out for. */
  private heading = 1
  private warmUp = 0

  /** Without an effect, sound passes through. */
  constructor({ id, name }: FlatInsert, effect: Effect | undefined, sampleRate: number) {
    this.id = id
    this.name = name
    this.effect = effect
    this.share = new SmoothedValue(sampleRate, 1)
    this.dryDelay.setDelay(this.latency)
  }

  get latency(): number {
    return this.effect?.latency ?? 0
  }

  setControls(controls: Readonly<Record<string, number>>): void {
    for (const [name, value] of Object.entries(controls))
      if (value !== this.controls[name]) this.setControl(name, value)
    this.controls = controls
  }

  /** Takes back what an automation has made of a control. */
  restoreControl(name: string): void {
    const own = this.controls[name]
    if (own !== undefined) this.setControl(name, own)
  }

  setControl(name: string, value: number): void {
    if (name === 'on') {
      this.on = value >= 0.5
      this.switch()
    } else this.effect?.setParam(name, value)
  }

  bypass(bypassed: boolean): void {
    this.bypassed = bypassed
    this.switch()
  }

  /** Fades the effect out of the sound for good. */
  remove(): void {
    this.removed = true
    this.dryDelay.setDelay(0)
    this.switch()
  }

  get gone(): boolean {
    return this.removed && (!this.effect || (this.share.value === 0 && this.dryDelay.still))
  }

  /** Begins silent and fades in, for an effect that comes while its channel sounds. */
  appear(): void {
    this.share.jumpTo(0)
    this.heading = 0
    this.switch()
  }

  /** Takes over the switches without a fade, before the first sound. */
  settle(): void {
    this.heading = this.wanted
    this.share.jumpTo(this.wanted)
    this.dryDelay.settle()
    this.warmUp = 0
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    const { effect, share, dryLeft, dryRight } = this
    if (!effect) return
    const from = share.value
    const to = share.skip(frames)
    if (from === 0 && to === 0 && this.warmUp === 0) {
      this.dryDelay.process(left, right, frames)
      return
    }
    const blends = from < 1 || to < 1
    if (blends || effect.latency > 0) {
      copy(left, dryLeft, frames)
      copy(right, dryRight, frames)
      this.dryDelay.process(dryLeft, dryRight, frames)
    }
    effect.process(left, right, frames)
    if (isBroken(left, right, frames)) {
      effect.reset()
      clear(left, right, frames)
    }
    if (!blends) return
    scale(left, frames, from, to)
    scale(right, frames, from, to)
    mix(dryLeft, left, frames, 1 - from, 1 - to)
    mix(dryRight, right, frames, 1 - from, 1 - to)
    if (this.warmUp > 0) this.finishWarmUp(frames)
  }

  /** An effect with latency has nothing to give at first, so it runs unheard until it has. */
  private switch(): void {
    if (this.wanted === this.heading) return
    this.heading = this.wanted
    const starts = this.wanted === 1 && this.share.value === 0
    if (starts) this.effect?.reset()
    this.warmUp = starts ? this.latency : 0
    if (this.warmUp === 0) this.share.glideTo(this.heading)
  }

  private finishWarmUp(frames: number): void {
    this.warmUp = Math.max(0, this.warmUp - frames)
    if (this.warmUp === 0) this.share.glideTo(this.heading)
  }

  private get wanted(): number {
    return this.on && !this.bypassed && !this.removed ? 1 : 0
  }
}
