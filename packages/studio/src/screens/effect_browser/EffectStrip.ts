import { clamp } from '@quavella/qutils/numbers'
import type { RefObject } from 'react'
import { BehaviorSubject } from 'rxjs'
import { scrollTo } from '../../ui/controls/scroll_utils.ts'
import { AnimationValue } from '../../ui/motion/AnimationValue.ts'
import { easeInOutQuad } from '../../ui/motion/curves.ts'

const fullTravel = 97
/** A phone held sideways. */
const isLow = matchMedia('(max-height: 480px) and (orientation: landscape)')
/** By how many pixels the strip shrinks while the page below it scrolls. There it is small from the start. */
const travel = () => (isLow.matches ? 0 : fullTravel)

const reachOf = ({ scrollWidth, clientWidth }: HTMLElement) => Math.max(1, scrollWidth - clientWidth)

/** Moves the strip of effects, which shrinks while the page below it scrolls, and in which entries come and go. */
export class EffectStrip {
  readonly page: RefObject<HTMLDivElement | null> = { current: null }
  /** Only there while the track has effects. */
  readonly list: RefObject<HTMLDivElement | null> = { current: null }
  /** The entry that comes or goes. */
  readonly movingId = new BehaviorSubject<string | undefined>(undefined)
  /** How much of it there is. */
  private readonly growth = new AnimationValue({ value: 1, expandDuration: 300, collapseDuration: 300 })
  private expansion: number | undefined
  /** How far the strip is scrolled, from 0 to 1, also while it is so narrow that all entries fit. */
  private place = 0
  /** The offset that followed from it. With any other one somebody has scrolled. */
  private placedAt = 0

  /** Tells the styles of the page how far the strip is open. Answers how to stop. */
  connect(): () => void {
    const page = this.page.current
    const collapse = () => this.collapse()
    this.collapse()
    this.grow()
    page?.addEventListener('scroll', collapse, { passive: true })
    isLow.addEventListener('change', collapse)
    const stop = this.growth.onTick(() => this.grow())
    return () => {
      page?.removeEventListener('scroll', collapse)
      isLow.removeEventListener('change', collapse)
      stop()
    }
  }

  open(): void {
    this.page.current?.scrollTo(0, 0)
  }

  /** Leaves the page to what lies below the strip. */
  async close(): Promise<void> {
    if (this.page.current) await scrollTo(this.page.current, travel())
  }

  /** Brings the selected entry to the middle, once it shows as selected. */
  centerSelected(): void {
    requestAnimationFrame(() => {
      const entry = this.list.current?.querySelector('[aria-pressed="true"]')
      entry?.scrollIntoView({ behavior: 'instant', block: 'nearest', inline: 'center' })
    })
  }

  /** Lets an entry grow at the end once `add` has made it. */
  async append(id: string, add: () => Promise<void>): Promise<void> {
    this.growth.set(0)
    this.movingId.next(id)
    await add()
    const list = this.list.current
    if (list) await scrollTo(list, list.scrollWidth, { side: 'scrollLeft' })
    await this.growth.forwardTo(1, easeInOutQuad)
    this.movingId.next(undefined)
  }

  /** Lets an entry shrink before `remove` takes it away. */
  async drop(id: string, remove: () => Promise<void>): Promise<void> {
    this.movingId.next(id)
    await this.growth.backTo(0, easeInOutQuad)
    await remove()
    this.movingId.next(undefined)
    this.growth.set(1)
  }

  private collapse(): void {
    const { page, list } = this
    if (!page.current) return
    const expansion = clamp((travel() - page.current.scrollTop) / fullTravel, 0, 1)
    if (expansion === this.expansion) return
    this.expansion = expansion
    const strip = list.current
    if (strip && strip.scrollLeft !== this.placedAt) this.place = strip.scrollLeft / reachOf(strip)
    page.current.style.setProperty('--expansion', String(expansion))
    // All entries have another width now, and the same ones stay in view.
    if (!strip) return
    strip.scrollLeft = this.place * reachOf(strip)
    this.placedAt = strip.scrollLeft
  }

  private grow(): void {
    const list = this.list.current
    const isAtEnd = list && list.scrollLeft > list.scrollWidth - list.clientWidth - 1
    this.page.current?.style.setProperty('--growth', String(this.growth.value))
    // A new entry pushes on what comes after it.
    if (isAtEnd) list.scrollLeft = list.scrollWidth
  }
}
