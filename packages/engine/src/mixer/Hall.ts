import { Cuts } from '../dsp/filters/Cuts.ts'
import { RingOut } from '../dsp/RingOut.ts'
import { Convolver, type Entrance } from '../dsp/reverbs/Convolver.ts'
import { impulseSpectrum } from '../dsp/reverbs/ImpulseSpectrum.ts'
import type { Cutoffs, Outlet, Room } from '../dsp/reverbs/Outlet.ts'
import type { Stock } from '../dsp/Stock.ts'
import { clear, copy, mix } from '../dsp/sound.ts'
import type { Effect } from '../effects/Effect.ts'
import { spaceOf } from '../effects/echoes/room.ts'
import { effectTypes } from '../effects/effectTypes.ts'
import type { Clock } from '../time/Clock.ts'
import type { Supplier } from '../workshop/Supplier.ts'
import type { StereoGain } from './StereoGain.ts'

/** Gives the reverberation of what stands in its entrances, and leaves them empty. */
interface Reverb {
  reset(): void
  process(left: Float32Array, right: Float32Array, frames: number): void
}

interface SharedReverb<Kind extends Reverb = Reverb> {
  readonly reverb: Kind
  readonly ringOut: RingOut
  fed: boolean
}

interface SharedRoom {
  readonly entrance: Entrance
  readonly shared: SharedReverb
  /** What it is made of. */
  readonly stock: Stock
}

/** Where tracks reverberate together: for those whose rooms sound alike it is no more work than for one. */
export class Hall {
  private readonly clock: Clock
  private readonly supplier: Supplier
  private readonly rooms = new Map<string, SharedRoom>()
  private readonly ordered = new Set<string>()
  /** In which block somebody has last asked for a room that isn't there. */
  private readonly asked = new Map<string, number>()
  private block = 0
  /** For all spaces, as long as there are any. */
  private spaces: SharedReverb<Convolver> | undefined
  private reverbs: SharedReverb[] = []
  private doors: Door[] = []
  private readonly left = new Float32Array(128)
  private readonly right = new Float32Array(128)

  constructor(clock: Clock, supplier: Supplier) {
    this.clock = clock
    this.supplier = supplier
  }

  /** Whether it has the room. One that it lacks is made, if that spares work. */
  has(room: Room): boolean {
    if (this.rooms.has(room.key)) return true
    if (!this.ordered.has(room.key) && this.sparesWork(room)) {
      this.ordered.add(room.key)
      this.supplier.order(room.effect, room.values, (stock) => {
        if (this.ordered.delete(room.key)) this.open(room, stock)
        else stock.release?.()
      })
    }
    return this.rooms.has(room.key)
  }

  /** Takes what has left a channel for its room. */
  take(outlet: Outlet, fader: StereoGain, frames: number): void {
    const { left, right, room, isFilled } = outlet
    const shared = this.rooms.get(room?.key ?? '')
    outlet.isOpen = false
    outlet.isFilled = false
    if (!room || !shared || !isFilled) return
    const door = this.doorTo(shared, room.cuts)
    shared.shared.fed = true
    door.fed = true
    fader.mix(left, right, door.left, door.right, frames, 0)
  }

  /** Adds the reverberation of all rooms. Tells whether anything sounds. */
  process(left: Float32Array, right: Float32Array, frames: number): boolean {
    let sounds = false
    this.block++
    for (let i = 0; i < this.doors.length; i++) this.doors[i]?.process(frames)
    for (let i = 0; i < this.reverbs.length; i++) {
      const shared = this.reverbs[i] as SharedReverb
      if (!shared.fed && shared.ringOut.isOver) continue
      shared.reverb.process(this.left, this.right, frames)
      shared.ringOut.listen(this.left, this.right, frames, shared.fed)
      shared.fed = false
      mix(this.left, left, frames, 1, 1)
      mix(this.right, right, frames, 1, 1)
      sounds = true
    }
    return sounds
  }

  /** Forgets all sound while nobody hears it. */
  forget(): void {
    this.doors = []
    for (const { reverb, ringOut } of this.reverbs) {
      reverb.reset()
      ringOut.isOver = true
    }
  }

  /** Frees all rooms, also those that are still being made: nobody will hear them again. */
  release(): void {
    for (const { stock } of this.rooms.values()) stock.release?.()
    this.rooms.clear()
    this.ordered.clear()
    this.spaces = undefined
    this.reverbs = []
    this.doors = []
  }

  /** Spaces share their work even with others; a network is only worth it for two who want the same. */
  private sparesWork(room: Room): boolean {
    const isWanted = this.asked.get(room.key) === this.block
    this.asked.set(room.key, this.block)
    return isWanted || spaceOf(room) !== undefined
  }

  private doorTo(room: SharedRoom, cutoffs: Cutoffs): Door {
    for (let i = 0; i < this.doors.length; i++) {
      const door = this.doors[i] as Door
      if (door.cutoffs.key === cutoffs.key) return door
    }
    const door = new Door(room, cutoffs, this.clock.sampleRate)
    this.doors = [...this.doors.filter(({ rests }) => !rests), door]
    return door
  }

  private open(room: Room, stock: Stock): void {
    this.clearUp()
    this.asked.clear()
    const space = spaceOf(room)
    if (space) {
      this.spaces ??= this.share(new Convolver())
      const spectrum = impulseSpectrum(stock, space, this.clock.sampleRate)
      const entrance = this.spaces.reverb.open(stock, spectrum)
      this.rooms.set(room.key, { entrance, shared: this.spaces, stock })
      return
    }
    const values = { ...room.values, mix: 1, lowcut: 0, highcut: 20_000 }
    const effect = effectTypes.get(room.effect)?.create(this.clock, stock, values)
    if (!effect) return
    const entrance = new WetEffect(effect)
    this.rooms.set(room.key, { entrance, shared: this.share(entrance), stock })
  }

  private share<Kind extends Reverb>(reverb: Kind): SharedReverb<Kind> {
    const shared = { reverb, ringOut: new RingOut(this.clock.sampleRate), fed: false }
    shared.ringOut.isOver = true
    this.reverbs.push(shared)
    return shared
  }

  /** Whoever tries many reverbs leaves rooms behind that nobody needs again. */
  private clearUp(): void {
    this.doors = this.doors.filter(({ rests }) => !rests)
    for (const [key, { shared, stock }] of this.rooms) {
      if (shared.fed || !shared.ringOut.isOver) continue
      this.rooms.delete(key)
      this.reverbs = this.reverbs.filter((other) => other !== shared)
      if (shared === this.spaces) this.spaces = undefined
      stock.release?.()
    }
  }
}

/** Where sound comes into a room. All that loses the same lows and highs on its way comes through one. */
class Door {
  readonly cutoffs: Cutoffs
  readonly left = new Float32Array(128)
  readonly right = new Float32Array(128)
  fed = false
  private readonly room: SharedRoom
  private readonly cuts: Cuts
  private readonly ringOut: RingOut

  constructor(room: SharedRoom, cutoffs: Cutoffs, sampleRate: number) {
    this.room = room
    this.cutoffs = cutoffs
    this.cuts = new Cuts(sampleRate)
    this.cuts.tune(cutoffs.low, cutoffs.high)
    this.ringOut = new RingOut(sampleRate)
  }

  get rests(): boolean {
    return !this.fed && this.ringOut.isOver
  }

  process(frames: number): void {
    if (this.rests) return
    const { left, right, room } = this
    this.cuts.process(left, right, frames)
    this.ringOut.listen(left, right, frames, this.fed)
    mix(left, room.entrance.left, frames, 1, 1)
    mix(right, room.entrance.right, frames, 1, 1)
    clear(left, right, frames)
    room.shared.fed = true
    this.fed = false
  }
}

/** A reverb of which no dry sound is heard. */
class WetEffect implements Reverb, Entrance {
  readonly left = new Float32Array(128)
  readonly right = new Float32Array(128)
  private readonly effect: Effect

  constructor(effect: Effect) {
    this.effect = effect
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    copy(this.left, left, frames)
    copy(this.right, right, frames)
    clear(this.left, this.right, frames)
    this.effect.process(left, right, frames)
  }

  reset(): void {
    clear(this.left, this.right, 128)
    this.effect.reset()
  }
}
