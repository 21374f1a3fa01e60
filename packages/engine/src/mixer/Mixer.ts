import type { FlatChannel } from '@quavella/korvane_flat/FlatProject'
import { clear } from '../dsp/sound.ts'
import type { Clock } from '../runtime/Clock.ts'
import { Aligner } from './Aligner.ts'
import { Channel } from './Channel.ts'

interface Bus {
  readonly channel: Channel
  readonly left: Float32Array
  readonly right: Float32Array
  fed: boolean
}

/** Where the tracks meet: buses fed by their sends, then the master. */
export class Mixer {
  readonly master: Channel
  /** Frames by which the whole mix comes late. */
  latency = 0
  private readonly clock: Clock
  private buses: Bus[] = []
  /** The tracks' direct sound waits for the buses. */
  private readonly aligner = new Aligner()
  private readonly left = new Float32Array(128)
  private readonly right = new Float32Array(128)
  private fed = false
  private fresh = true

  constructor(clock: Clock) {
    this.clock = clock
    this.master = new Channel(clock, 'balance')
  }

  changeBuses(settings: readonly FlatChannel[]): void {
    this.buses = settings.map((channel, i) => {
      const bus = this.buses[i] ?? {
        channel: new Channel(this.clock, 'balance'),
        left: new Float32Array(128),
        right: new Float32Array(128),
        fed: false,
      }
      bus.channel.change(channel)
      bus.channel.silence(channel.muted)
      return bus
    })
  }

  changeMaster(changes: Partial<FlatChannel>): void {
    this.master.change(changes)
    this.master.silence(this.master.settings.muted)
  }

  /** Brings everything that sounds together back into time after a change of inserts. */
  align(tracks: readonly Channel[]): void {
    const slowest = (channels: readonly Channel[]) => Math.max(0, ...channels.map(({ latency }) => latency))
    const buses = this.buses.map(({ channel }) => channel)
    const trackLatency = slowest(tracks)
    const busLatency = slowest(buses)
    for (const track of tracks) track.alignTo(trackLatency)
    for (const bus of buses) bus.alignTo(busLatency)
    this.aligner.setDelay(busLatency)
    if (this.fresh) this.aligner.settle()
    this.latency = trackLatency + busLatency + this.master.latency
  }

  /** Takes the finished sound of a track. */
  add(channel: Channel, left: Float32Array, right: Float32Array, frames: number): void {
    this.fed = true
    channel.fader.mix(left, right, this.left, this.right, frames, 0)
    for (let i = 0; i < channel.sends.length && i < this.buses.length; i++) {
      const bus = this.buses[i] as Bus
      const gain = channel.sends[i]?.gain
      if (!gain || gain.silent) continue
      bus.fed = true
      gain.mix(left, right, bus.left, bus.right, frames, 0)
    }
  }

  /** Adds the mix to the output from index `at` on, and starts the next one. */
  finish(outLeft: Float32Array, outRight: Float32Array, at: number, frames: number): void {
    const { left, right } = this
    this.fresh = false
    this.aligner.process(left, right, frames)
    for (let i = 0; i < this.buses.length; i++) {
      const bus = this.buses[i] as Bus
      if (bus.channel.process(bus.left, bus.right, frames, bus.fed)) {
        this.fed = true
        bus.channel.fader.mix(bus.left, bus.right, left, right, frames, 0)
      }
      clear(bus.left, bus.right, frames)
      bus.fed = false
    }
    if (this.master.process(left, right, frames, this.fed))
      this.master.fader.mix(left, right, outLeft, outRight, frames, at)
    clear(left, right, frames)
    this.fed = false
  }
}
