import {
  type ComponentProps,
  memo,
  type ReactNode,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react'
import { scrollTo } from '../controls/scroll_utils.ts'
import styles from './LongList.module.css'
import { placeRows, rowAt } from './rowPlaces.ts'
import { useRowsNearView } from './useRowsNearView.ts'

/** A row that stays where the user sees it when other items come. */
export interface KeptRow {
  readonly key: string
  /** Only for a moment: a list that stood at its beginning glides back there, to what has come above the row. */
  readonly returns?: boolean
}

interface Props<Item> extends Omit<ComponentProps<'div'>, 'children'> {
  items: readonly Item[]
  /** In pixels. */
  heightOf: (item: Item) => number
  /** Each item has its own. */
  keyOf: (item: Item) => string
  children: (item: Item) => ReactNode
  /** In place of the topmost row. */
  kept?: KeptRow | undefined
  /** Where it opens, in pixels from its beginning. */
  start?: number
  /** Comes with what is in view once the list stands still for a moment. */
  onRest?: (visible: readonly Item[]) => void
}

/** In milliseconds. */
const stillness = 200

interface RowProps<Item> {
  item: Item
  place: number
  /** How many rows the list has. */
  count: number
  top: number
  height: number
  children: (item: Item) => ReactNode
}

/** Only rows that come are rendered when the list moves. */
const Row = memo(function Row<Item>({ item, place, count, top, height, children }: RowProps<Item>) {
  return (
    <li aria-setsize={count} aria-posinset={place + 1} className={styles.row} style={{ top, height }}>
      {children(item)}
    </li>
  )
}) as <Item>(props: RowProps<Item>) => ReactNode

/** A list of any length, of which only the rows near the view exist. `ref` is the scrolling element. */
export function LongList<Item>({
  items,
  heightOf,
  keyOf,
  children,
  kept,
  start = 0,
  onRest,
  ref,
  className = '',
  ...rest
}: Props<Item>) {
  const scroller = useRef<HTMLDivElement>(null)
  useImperativeHandle(ref, () => scroller.current as HTMLDivElement)
  const list = useMemo(() => ({ items, places: placeRows(items.map(heightOf)) }), [items, heightOf])
  const laidOut = useRef(list)

  const restTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const reportRest = useEffectEvent(() => {
    const { scrollTop, clientHeight } = scroller.current as HTMLDivElement
    const [first, last] = [scrollTop, scrollTop + clientHeight].map((place) => rowAt(list.places, place))
    onRest?.(items.slice(first, (last ?? 0) + 1))
  })

  /** Rows that come or go above what the user looks at must not move it. */
  const keepPlace = useEffectEvent(() => {
    const element = scroller.current as HTMLDivElement
    const { items: former, places } = laidOut.current
    laidOut.current = list
    const topmost = former[rowAt(places, element.scrollTop)]
    const isAtStart = element.scrollTop === 0
    const key = kept?.key ?? (topmost && !isAtStart ? keyOf(topmost) : undefined)
    if (key === undefined || former === items) return
    const [before, after] = [former, items].map((some) => some.findIndex((item) => keyOf(item) === key))
    const [from, to] = [places[before ?? -1], list.places[after ?? -1]]
    if (from !== undefined && to !== undefined) element.scrollTop += to - from
    if (kept?.returns && isAtStart) void scrollTo(element, 0)
  })
  useLayoutEffect(keepPlace, [list])
  // Before the first rows are made: those at the beginning would be for nothing.
  const open = useEffectEvent(() => {
    ;(scroller.current as HTMLDivElement).scrollTop = start
  })
  useLayoutEffect(open, [])
  const { rows, makeRowsSoon } = useRowsNearView(list, scroller)
  function follow() {
    makeRowsSoon()
    clearTimeout(restTimer.current)
    restTimer.current = setTimeout(reportRest, stillness)
  }
  const followNow = useEffectEvent(follow)
  useLayoutEffect(() => {
    // It also answers when it begins.
    const size = new ResizeObserver(() => followNow())
    size.observe(scroller.current as HTMLDivElement)
    return () => {
      size.disconnect()
      clearTimeout(restTimer.current)
    }
  }, [list])

  const { items: shown, places } = rows.list
  return (
    <div {...rest} ref={scroller} className={`${styles.scroller} ${className}`} onScroll={follow}>
      <ul className={styles.rows} style={{ height: list.places.at(-1) }}>
        {shown.slice(rows.first, rows.last + 1).map((item, index) => {
          const place = rows.first + index
          return (
            <Row
              key={keyOf(item)}
              item={item}
              place={place}
              count={shown.length}
              top={places[place] as number}
              height={heightOf(item)}
            >
              {children}
            </Row>
          )
        })}
      </ul>
    </div>
  )
}
