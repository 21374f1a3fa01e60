import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { rowAt } from './rowPlaces.ts'

interface PlacedItems<Item> {
  readonly items: readonly Item[]
  /** Where each row begins, and behind the last one where the list ends. */
  readonly places: readonly number[]
}

/** Some rows of one list, from the first to the last. */
interface Rows<Item> {
  readonly list: PlacedItems<Item>
  readonly first: number
  readonly last: number
}

/** Pixels above and below the view in which rows are made before they are needed. */
const margin = 500
/** So many come in one frame at each end. More would make it wait, fewer would not keep up with a fling. */
const rowsPerFrame = 3

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

/** The rows that exist: those in view at once, and little by little those around it. */
export function useRowsNearView<Item>(
  list: PlacedItems<Item>,
  scroller: RefObject<HTMLElement | null>,
): { rows: Rows<Item>; makeRowsSoon: () => void } {
  const [rows, setRows] = useState<Rows<Item>>({ list, first: 0, last: -1 })
  const frame = useRef(0)
  const makeRows = useEffectEvent(() => {
    cancelAnimationFrame(frame.current)
    frame.current = 0
    const { scrollTop, clientHeight } = scroller.current as HTMLElement
    const rowsWithin = (pixels: number) => ({
      first: rowAt(list.places, scrollTop - pixels),
      last: rowAt(list.places, scrollTop + clientHeight + pixels),
    })
    const [needed, wanted] = [rowsWithin(0), rowsWithin(margin)]
    const isNew = rows.list !== list
    if (!isNew && rows.first <= wanted.first && rows.last >= wanted.last) return
    const made = isNew ? needed : rows
    setRows({
      list,
      first: clamp(made.first - rowsPerFrame, wanted.first, needed.first),
      last: clamp(made.last + rowsPerFrame, needed.last, wanted.last),
    })
  })
  const makeRowsSoon = () => {
    frame.current ||= requestAnimationFrame(makeRows)
  }
  useLayoutEffect(makeRows, [list])
  useEffect(makeRowsSoon, [rows])
  // A frame may still come before effects that aren't tied to the layout have ended.
  useLayoutEffect(() => () => cancelAnimationFrame(frame.current), [])
  return { rows, makeRowsSoon }
}
