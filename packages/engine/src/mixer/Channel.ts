import { type FlatAutomation, type FlatChannel, plainChannel } from '@quavella/korvane_flat/FlatProject'
import { decibelsToGain } from '../dsp/decibels.ts'
import type { Outlet } from '../dsp/reverbs/Outlet.ts'
import { SmoothedValue } from '../dsp/SmoothedValue.ts'
import { scale } from '../dsp/sound.ts'
import { peak } from '../kernels/kernels.ts'
import type { AutomationPlayer } from '../players/AutomationPlayer.ts'
import type { Clock } from '../time/Clock.ts'
import type { Supplier } from '../workshop/Supplier.ts'
import { Chain } from './Chain.ts'
import type { Hall } from './Hall.ts'
import { StereoGain } from './StereoGain.ts'

const sendOff = -20
const inaudible = 1e-5
/** No effect is silent for longer than this before it sounds again. */
const sleepAfterSeconds = 10

/**
 * Tracks keep their power while they are panned, which takes 3 dB off each side at the centre; buses and the
 * master pass the centre unchanged.
 */
type PanLaw = 'constant power' | 'balance'

interface Send {
  readonly level: SmoothedValue
  readonly gain: StereoGain
}

/** One strip of the mixer: pre-gain, inserts, then volume, pan and mute. */
export class Channel {
  settings: FlatChannel = plainChannel
  isAutomated = false
  /** What `process` leaves still has to pass the fader, and for the buses one of the sends instead. */
  readonly fader = new StereoGain()
  readonly sends: Send[] = []
  private readonly clock: Clock
  private readonly panLaw: PanLaw
  private readonly hall: Hall | undefined
  private readonly chain: Chain
  private readonly preGain: SmoothedValue
  private readonly volume: SmoothedValue
  private readonly pan: SmoothedValue
  private readonly gate: SmoothedValue
  private leftShare = 0
  private rightShare = 0
  private quietFrames = 0
  private fresh = true
  /** What comes first is not the beginning of a sound. */
  private late = false

  /** Without a hall its reverbs have only rooms of their own. */
  constructor(clock: Clock, panLaw: PanLaw, supplier: Supplier, hall?: Hall) {
    this.clock = clock
    this.panLaw = panLaw
    this.hall = hall
    this.chain = new Chain(clock, supplier)
    this.preGain = new SmoothedValue(clock.sampleRate, 1)
    this.volume = new SmoothedValue(clock.sampleRate, 1)
    this.pan = new SmoothedValue(clock.sampleRate, 0.5)
    this.gate = new SmoothedValue(clock.sampleRate, 1)
  }

  change(changes: Partial<FlatChannel>): void {
    const settings = { ...this.settings, ...changes }
    this.settings = settings
    this.preGain.glideTo(decibelsToGain(settings.preGain))
    this.volume.glideTo(decibelsToGain(settings.volume))
    this.pan.glideTo(settings.pan)
    while (this.sends.length < settings.sends.length)
      this.sends.push({ level: new SmoothedValue(this.clock.sampleRate, 0), gain: new StereoGain() })
    this.sends.forEach(({ level }, i) => void level.glideTo(sendGain(settings.sends[i] ?? sendOff)))
    this.chain.bypass(settings.fxBypassed)
    if (changes.inserts) this.chain.change(changes.inserts)
  }

  /** Mute, or the solo of others. */
  silence(silent: boolean): void {
    this.gate.glideTo(silent ? 0 : 1)
  }

  /** Whether the silence has been reached. */
  get silent(): boolean {
    return this.muted || this.asleep
  }

  /** Nothing of what comes in is heard. */
  get muted(): boolean {
    return this.gate.value === 0 && this.gate.still
  }

  /** Forgets all sound while nobody hears it. */
  forget(): void {
    this.chain.reset()
    this.fresh = true
  }

  /** What comes next has begun before, and fades in. */
  joinLate(): void {
    this.late = true
  }

  /** Takes the automation's value, its own parameters within `frames`. */
  follow({ value, lane: { insert, parameter } }: AutomationPlayer, frames: number): void {
    if (insert !== undefined) this.chain.setControl(insert, parameter, value)
    else if (parameter === 'volume') this.volume.glideTo(decibelsToGain(value), frames)
    else if (parameter === 'pan') this.pan.glideTo(value, frames)
    else if (parameter === 'send0') this.sends[0]?.level.glideTo(sendGain(value), frames)
  }

  /** Gives back a parameter that no automation moves any more. */
  restore({ insert, parameter }: FlatAutomation): void {
    if (insert === undefined) this.change({})
    else this.chain.restoreControl(insert, parameter)
  }

  /** Nobody will hear it again. */
  release(): void {
    this.chain.release()
  }

  get latency(): number {
    return this.chain.latency
  }

  /** Waits for channels whose inserts take `latency` frames in all. */
  alignTo(latency: number): void {
    this.chain.alignTo(latency)
  }

  /** Takes sound that is `frames` later than the project. */
  comesLate(frames: number): void {
    this.chain.comesLate(frames)
  }

  /**
   * Takes the sound up to the fader, in place. `fed` tells whether anything came in; without it a channel that has
   * rung out sleeps: false.
   */
  process(left: Float32Array, right: Float32Array, frames: number, fed: boolean): boolean {
    if (fed) {
      if (this.asleep) this.fresh = true
      this.quietFrames = 0
    } else if (this.asleep) return false
    if (this.fresh && this.chain.waits) {
      this.late = true
      return false
    }
    if (this.fresh) this.settle()
    this.applyGain(left, right, frames, this.preGain)
    const outlet = this.findOutlet()
    if (outlet) outlet.isOpen = true
    this.chain.process(left, right, frames)
    if (!fed) this.quietFrames = peak(left, right, frames) < inaudible ? this.quietFrames + frames : 0
    this.findGains(frames)
    if (outlet) this.hall?.take(outlet, this.fader, frames)
    return true
  }

  /**
   * A reverb at the end of the chain may sound in the hall, if nothing reaches for what comes out of it: it is heard in the
   * middle and goes to no bus, and no automation moves its level.
   */
  private findOutlet(): Outlet | undefined {
    const { hall, pan, sends } = this
    if (!hall || this.isAutomated || pan.value !== 0.5 || !pan.still) return undefined
    for (let i = 0; i < sends.length; i++)
      if (sends[i]?.level.value !== 0 || !sends[i]?.level.still) return undefined
    const outlet = this.chain.findOutlet()
    return outlet?.room && hall.has(outlet.room) ? outlet : undefined
  }

  private get asleep(): boolean {
    return this.quietFrames > sleepAfterSeconds * this.clock.sampleRate
  }

  private applyGain(left: Float32Array, right: Float32Array, frames: number, gain: SmoothedValue): void {
    const from = gain.value
    const to = gain.skip(frames)
    scale(left, frames, from, to)
    scale(right, frames, from, to)
  }

  private findGains(frames: number): void {
    const level = this.volume.skip(frames) * this.gate.skip(frames)
    if (!this.pan.still || frames === 0) this.findShares(this.pan.skip(frames))
    this.fader.glideTo(level * this.leftShare, level * this.rightShare)
    for (let i = 0; i < this.sends.length; i++) {
      const send = this.sends[i] as Send
      const share = level * send.level.skip(frames)
      send.gain.glideTo(share * this.leftShare, share * this.rightShare)
    }
  }

  private findShares(pan: number): void {
    const keepsPower = this.panLaw === 'constant power'
    this.leftShare = keepsPower ? Math.cos((pan * Math.PI) / 2) : Math.min(1, 2 - 2 * pan)
    this.rightShare = keepsPower ? Math.cos(((1 - pan) * Math.PI) / 2) : Math.min(1, 2 * pan)
  }

  /** What was set while nothing sounded holds at once. */
  private settle(): void {
    this.fresh = false
    for (const value of [this.preGain, this.volume, this.pan, this.gate]) value.settle()
    for (const { level } of this.sends) level.settle()
    this.chain.settle()
    if (this.late) this.fadeIn()
    this.findGains(0)
  }

  /** Before the inserts: an echo of a sound that sets in at once would click. */
  private fadeIn(): void {
    const level = this.preGain.value
    this.late = false
    this.preGain.jumpTo(0)
    this.preGain.glideTo(level)
  }
}

const sendGain = (decibels: number) => (decibels <= sendOff ? 0 : decibelsToGain(decibels))
