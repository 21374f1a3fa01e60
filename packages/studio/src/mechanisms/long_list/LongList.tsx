import {
  type ComponentProps,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import styles from './LongList.module.css'
import { placeRows, rowAt } from './rowPlaces.ts'

interface Props<Item> extends Omit<ComponentProps<'div'>, 'children'> {
  items: readonly Item[]
  /** In pixels. */
  heightOf: (item: Item) => number
  /** Each item has its own. */
  keyOf: (item: Item) => string
  children: (item: Item) => ReactNode
  /** The row that stays where the user sees it when other items come, in place of the topmost one. */
  keptKey?: string | undefined
  /** Comes with what is in view once the list stands still for a moment. */
  onRest?: (visible: readonly Item[]) => void
}

/** In milliseconds. */
const stillness = 200
/** Pixels above and below the view in which rows are made. They last for a while, in which scrolling costs nothing. */
const margin = 500
/** Where fewer are left, it is time for more. */
const leastMargin = 200

/** A list of any length, of which only the rows near the view exist. `ref` is the scrolling element. */
export function LongList<Item>({
  items,
  heightOf,
  keyOf,
  children,
  keptKey,
  onRest,
  ref,
  className = '',
  ...rest
}: Props<Item>) {
  const scroller = useRef<HTMLDivElement>(null)
  useImperativeHandle(ref, () => scroller.current as HTMLDivElement)
  const list = useMemo(() => ({ items, places: placeRows(items.map(heightOf)) }), [items, heightOf])
  const laidOut = useRef(list)
  const [range, setRange] = useState({ list, first: 0, last: -1 })

  const restTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const reportRest = useEffectEvent(() => {
    const { scrollTop, clientHeight } = scroller.current as HTMLDivElement
    const [first, last] = [scrollTop, scrollTop + clientHeight].map((place) => rowAt(list.places, place))
    onRest?.(items.slice(first, (last ?? 0) + 1))
  })
  useEffect(() => () => clearTimeout(restTimer.current), [])

  function follow() {
    const { scrollTop, clientHeight } = scroller.current as HTMLDivElement
    const rowsWithin = (pixels: number) => ({
      first: rowAt(list.places, scrollTop - pixels),
      last: rowAt(list.places, scrollTop + clientHeight + pixels),
    })
    clearTimeout(restTimer.current)
    if (onRest) restTimer.current = setTimeout(reportRest, stillness)
    const needed = rowsWithin(leastMargin)
    setRange((shown) =>
      shown.list === list && shown.first <= needed.first && shown.last >= needed.last
        ? shown
        : { list, ...rowsWithin(margin) },
    )
  }

  /** Rows that come or go above what the user looks at must not move it. */
  const keepPlace = useEffectEvent(() => {
    const element = scroller.current as HTMLDivElement
    const { items: former, places } = laidOut.current
    laidOut.current = list
    const topmost = former[rowAt(places, element.scrollTop)]
    const kept = keptKey ?? (topmost && element.scrollTop > 0 ? keyOf(topmost) : undefined)
    if (kept === undefined || former === items) return
    const [before, after] = [former, items].map((some) => some.findIndex((item) => keyOf(item) === kept))
    const [from, to] = [places[before ?? -1], list.places[after ?? -1]]
    if (from !== undefined && to !== undefined) element.scrollTop += to - from
  })
  const followNow = useEffectEvent(follow)
  useLayoutEffect(() => {
    keepPlace()
    followNow()
  }, [list])
  useEffect(() => {
    const size = new ResizeObserver(followNow)
    size.observe(scroller.current as HTMLDivElement)
    return () => size.disconnect()
  }, [])

  const rows = items.slice(range.first, range.last + 1)
  return (
    <div {...rest} ref={scroller} className={`${styles.scroller} ${className}`} onScroll={follow}>
      <ul className={styles.rows} style={{ height: list.places.at(-1) }}>
        {rows.map((item, place) => {
          const index = range.first + place
          const style = { height: heightOf(item), top: list.places[index] }
          return (
            <li
              key={keyOf(item)}
              aria-setsize={items.length}
              aria-posinset={index + 1}
              className={styles.row}
              style={style}
            >
              {children(item)}
            </li>
          )
        })}
      </ul>
    </div>
  )
}
