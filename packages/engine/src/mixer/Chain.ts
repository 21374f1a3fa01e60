import type { FlatInsert } from '@quavella/korvane_flat/FlatProject'
import { Delay } from '../dsp/delays/Delay.ts'
import type { Outlet } from '../dsp/reverbs/Outlet.ts'
import { SmoothedValue } from '../dsp/SmoothedValue.ts'
import { blend, copy } from '../dsp/sound.ts'
import { effectTypes } from '../effects/effectTypes.ts'
import type { Clock } from '../time/Clock.ts'
import { MadeEffect } from '../workshop/MadeEffect.ts'
import type { Supplier } from '../workshop/Supplier.ts'
import { Insert } from './Insert.ts'

type Link = Insert | Delay

/** Effects that are ready, and behind them the delay for which they wait for other channels. */
class Row {
  readonly inserts: readonly Insert[]
  readonly delay: Delay
  readonly links: readonly Link[]
  /** Of the effects alone. */
  readonly latency: number

  constructor(inserts: readonly Insert[], delay: Delay) {
    this.inserts = inserts
    this.delay = delay
    this.links = [...inserts, delay]
    this.latency = inserts.reduce((frames, insert) => frames + insert.latency, 0)
  }
}

/** Until filters, detectors and envelopes of new effects have found their way into the sound. */
const settleSeconds = 0.03
const crossfadeSeconds = 0.02

/**
 * The effects of a channel in their order. New ones are made while the old ones sound on, then run unheard beside them
 * for a moment, and take over in a crossfade.
 */
export class Chain {
  private readonly clock: Clock
  private readonly supplier: Supplier
  private row = new Row([], new Delay(0))
  /** Takes over from `row`. */
  private coming: Row | undefined
  /** Comes after that. */
  private next: Row | undefined
  /** What the project wants; some of it is still being made. */
  private awaited: readonly Insert[] | undefined
  /** All whose effects take up memory. A `Map` would keep old ones alive until the next big garbage collection. */
  private readonly made: Insert[] = []
  private readonly share: SmoothedValue
  private warmUp = 0
  /** So many links of the coming row run already: all at once would take too long for one block. */
  private begun = 0
  private bypassed = false
  private lateness = 0
  private readonly left = new Float32Array(128)
  private readonly right = new Float32Array(128)

  constructor(clock: Clock, supplier: Supplier) {
    this.clock = clock
    this.supplier = supplier
    this.share = new SmoothedValue(clock.sampleRate, 0, crossfadeSeconds)
  }

  /** Inserts whose id and name stay keep their sound, as long as they stay behind the same ones. */
  change(settings: readonly FlatInsert[]): void {
    const before = this.newest
    let next = 0
    const inserts = settings.map((setting) => {
      for (let i = next; i < before.length; i++) {
        const insert = before[i] as Insert
        if (!insert.serves(setting)) continue
        next = i + 1
        insert.setControls(setting.controls)
        return insert
      }
      return new Insert(setting, this.clock.sampleRate, this.bypassed)
    })
    this.replace(inserts)
  }

  bypass(bypassed: boolean): void {
    if (bypassed === this.bypassed) return
    this.bypassed = bypassed
    for (const inserts of [this.row.inserts, this.coming?.inserts, this.next?.inserts, this.awaited])
      for (const insert of inserts ?? []) insert.bypass(bypassed)
  }

  /** Sets a control without changing the project's own value. */
  setControl(id: number, name: string, value: number): void {
    const newest = find(this.newest, id)
    if (newest?.isMadeFor(name, value) === false) {
      const remade = newest.remake(name, value)
      this.replace(this.newest.map((insert) => (insert === newest ? remade : insert)))
    }
    find(this.row.inserts, id)?.setControl(name, value)
    if (this.coming) find(this.coming.inserts, id)?.setControl(name, value)
    if (this.next) find(this.next.inserts, id)?.setControl(name, value)
    if (this.awaited) find(this.awaited, id)?.setControl(name, value)
  }

  /** Takes back what `setControl` has done. */
  restoreControl(id: number, name: string): void {
    const own = find(this.newest, id)?.ownControl(name)
    if (own !== undefined) this.setControl(id, name, own)
  }

  /** Whether effects are still being made. */
  get waits(): boolean {
    return this.awaited !== undefined
  }

  get latency(): number {
    return this.latest.latency
  }

  /** Waits for channels whose effects take `latency` frames in all. */
  alignTo(latency: number): void {
    const { inserts, delay } = this.latest
    const frames = latency - this.latency
    if (frames !== delay.latency) this.next = new Row(inserts, new Delay(frames))
  }

  /** Takes sound that is `frames` later than the project. */
  comesLate(frames: number): void {
    this.lateness = frames
    this.tellTime()
  }

  /** What was set while nothing sounded holds at once. */
  settle(): void {
    this.row = this.latest
    this.coming = undefined
    this.next = undefined
    for (const insert of this.row.inserts) insert.settle()
  }

  reset(): void {
    this.settle()
    for (const link of this.row.links) link.reset()
  }

  /** Frees all effects, and makes none that are still to come: nobody will hear this chain again. */
  release(): void {
    for (const insert of this.made.splice(0)) this.dismiss(insert.made)
    this.awaited = undefined
  }

  /** The outlet of a reverb behind which only levels change; none while effects change over. */
  findOutlet(): Outlet | undefined {
    const { inserts, delay } = this.row
    if (this.coming || this.next) return undefined
    let gain: number | undefined = 1
    for (let i = inserts.length - 1; i >= 0 && gain !== undefined; i--) {
      const insert = inserts[i] as Insert
      const { outlet } = insert
      if (outlet) {
        outlet.gainBehind = gain
        outlet.waitFor(delay.latency)
        return outlet
      }
      gain = insert.gain === undefined ? undefined : gain * insert.gain
    }
    return undefined
  }

  process(left: Float32Array, right: Float32Array, frames: number): void {
    if (this.next && !this.coming) this.begin(this.next)
    if (this.coming) this.exchange(this.coming, left, right, frames)
    else for (let i = 0; i < this.row.links.length; i++) this.row.links[i]?.process(left, right, frames)
  }

  /** What sounds, or will as soon as it can. */
  private get latest(): Row {
    return this.next ?? this.coming ?? this.row
  }

  private get newest(): readonly Insert[] {
    return this.awaited ?? this.latest.inserts
  }

  private replace(inserts: readonly Insert[]): void {
    const before = this.newest
    this.awaited = inserts
    this.clearUp()
    for (const insert of inserts) if (insert.awaited && !before.includes(insert)) this.order(insert)
    this.finish()
  }

  private order(insert: Insert): void {
    const { name, values } = insert
    const type = effectTypes.get(name)
    if (!type) {
      insert.complete(undefined)
      return
    }
    const take = (made: MadeEffect) => {
      // Somebody who tries one sound after the other has long gone on.
      if (!this.awaited?.includes(insert)) {
        this.dismiss(made)
        return
      }
      insert.complete(made.begin(this.clock, values), made)
      this.made.push(insert)
      this.finish()
    }
    if (!this.supplier.lend?.(type.kindOf(values), take))
      this.supplier.order(name, values, (stock) => take(new MadeEffect(type, stock, values)))
  }

  /** Nobody will hear the effect here again. */
  private dismiss(made: MadeEffect | undefined): void {
    if (made && !this.supplier.keep?.(made)) made.release()
  }

  private finish(): void {
    const { awaited, latest } = this
    if (!awaited || awaited.some((insert) => insert.awaited)) return
    this.awaited = undefined
    const isSame =
      awaited.length === latest.inserts.length && awaited.every((insert, i) => insert === latest.inserts[i])
    if (!isSame) this.next = new Row(awaited, latest.delay)
    this.tellTime()
  }

  private tellTime(): void {
    let { lateness } = this
    for (const insert of this.latest.inserts) {
      insert.lateness = lateness
      lateness += insert.latency
    }
  }

  private begin(row: Row): void {
    this.coming = row
    this.next = undefined
    this.share.jumpTo(0)
    this.begun = 0
    this.warmUp = 128 * row.links.length
    let settleFrames = 0
    for (let i = 0; i < row.links.length; i++) {
      const link = row.links[i] as Link
      if (this.row.links.includes(link)) continue
      this.warmUp += link.latency
      if (!(link instanceof Insert)) continue
      link.enter()
      settleFrames = settleSeconds * this.clock.sampleRate
    }
    this.warmUp += settleFrames
  }

  /** Frees what only those effects had that nobody will hear again. */
  private clearUp(): void {
    let kept = 0
    for (let i = 0; i < this.made.length; i++) {
      const insert = this.made[i] as Insert
      if (this.needs(insert)) this.made[kept++] = insert
      else this.dismiss(insert.made)
    }
    this.made.length = kept
  }

  private needs(insert: Insert): boolean {
    const { row, coming, next, awaited } = this
    return Boolean(
      row.inserts.includes(insert) ||
        coming?.inserts.includes(insert) ||
        next?.inserts.includes(insert) ||
        awaited?.includes(insert),
    )
  }

  /** Where the rows differ, both work side by side on the same sound. */
  private exchange(coming: Row, left: Float32Array, right: Float32Array, frames: number): void {
    if (this.warmUp <= 0) this.share.glideTo(1)
    this.warmUp -= frames
    this.begun++
    const from = this.share.value
    const to = this.share.skip(frames)
    const before = this.row.links
    const after = coming.links
    for (let i = 0, j = 0; i < before.length || j < after.length; ) {
      if (before[i] === after[j]) {
        before[i]?.process(left, right, frames)
        i++
        j++
        continue
      }
      copy(left, this.left, frames)
      copy(right, this.right, frames)
      for (; i < before.length && !after.includes(before[i] as Link); i++)
        before[i]?.process(left, right, frames)
      for (; j < after.length && !before.includes(after[j] as Link); j++)
        if (j < this.begun) after[j]?.process(this.left, this.right, frames)
      blend(this.left, left, frames, from, to)
      blend(this.right, right, frames, from, to)
    }
    if (to < 1) return
    this.row = coming
    this.coming = undefined
    this.clearUp()
  }
}

function find(inserts: readonly Insert[], id: number): Insert | undefined {
  for (let i = 0; i < inserts.length; i++) if (inserts[i]?.id === id) return inserts[i]
  return undefined
}
