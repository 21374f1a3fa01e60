/*
 * Renders the list in a real browser, since scrolling, heights and frames decide what it does. The
 * tests scroll it or give it other items, then compare where rows stand on the screen and what
 * onRest reports. They poll for what comes later: onRest waits until the list has been still for
 * 200 milliseconds.
 */
import { expect, onTestFinished, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { type KeptRow, LongList } from './LongList.tsx'

const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => from + index)
/**
 * Ten rows in a row take 20 + 9 × 40 = 380 pixels, from which the places below are reckoned.
 */
const heightOf = (number: number) => (number % 10 === 0 ? 20 : 40)

test('only rows near the view exist, and what one looks at stays there when others come above it', async () => {
  let visible: readonly number[] = []
  const list = (items: readonly number[], kept?: KeptRow) => (
    <LongList
      items={items}
      heightOf={heightOf}
      keyOf={String}
      kept={kept}
      onRest={(shown) => {
        visible = shown
      }}
      data-testid="list"
      style={{ height: 200 }}
    >
      {(number) => <p style={{ margin: 0 }}>{number}</p>}
    </LongList>
  )
  const items = numbers(0, 5000)
  const screen = await render(list(items))
  const scroller = screen.getByTestId('list').element()
  const topOf = (number: number) =>
    screen.getByText(String(number), { exact: true }).element().getBoundingClientRect().top -
    scroller.getBoundingClientRect().top
  expect(scroller.scrollHeight).toBe(500 * (20 + 9 * 40))
  expect(scroller.querySelectorAll('li').length).toBeLessThan(30)
  // Row 5 covers the pixels from 180 to 220, and with them the lower edge of the view at 200.
  await expect.poll(() => visible).toEqual([0, 1, 2, 3, 4, 5])

  // Row 1000 begins a stretch of ten.
  scroller.scrollTop = 100 * 380 + 5
  await expect.poll(() => visible[0]).toBe(1000)
  expect(topOf(1000)).toBe(-5)
  // A hundred more rows above are 3800 pixels, which scrollTop has to grow by.
  await screen.rerender(list(numbers(-100, 5000)))
  expect(topOf(1000)).toBe(-5)
  const before = topOf(1003)
  // Row 1000 is the topmost and stays in the list too, but 1001 and 1002 go. Holding on to 1000
  // would pull 1003 up by 80 pixels, so this shows that the kept key comes first.
  await screen.rerender(
    list(
      numbers(0, 5000).filter((number) => number % 3 === 1),
      { key: '1003' },
    ),
  )
  expect(topOf(1003)).toBe(before)
  await screen.rerender(list([7]))
  await expect.poll(() => visible).toEqual([7])
})

test.each([
  ['at its beginning', 0, 0],
  ['further down', 380, 760],
])('a list that stands %s as rows come above the one that stays ends there', async (_, start, end) => {
  const list = (items: readonly number[]) => (
    <LongList
      items={items}
      heightOf={heightOf}
      keyOf={String}
      kept={{ key: '13', returns: true }}
      start={start}
      data-testid="list"
      style={{ height: 200 }}
    >
      {(number) => number}
    </LongList>
  )
  const screen = await render(list(numbers(0, 100)))
  const scroller = screen.getByTestId('list').element()
  const places: number[] = []
  scroller.addEventListener('scroll', () => places.push(scroller.scrollTop))
  await screen.rerender(list([...numbers(1000, 1010), ...numbers(0, 100)]))
  await expect.poll(() => places.at(-1)).toBe(end)
  // The ten new rows are 380 pixels high. The first event already tells of the shift, even where
  // the list then glides back to 0.
  expect(places[0]).toBeGreaterThan(start)
})

test('a list can go at any moment, also right after other items came', async () => {
  const faults: unknown[] = []
  const note = (event: ErrorEvent) => {
    event.preventDefault()
    faults.push(event.error)
  }
  addEventListener('error', note)
  onTestFinished(() => removeEventListener('error', note))
  const list = (items: readonly number[]) => (
    <LongList items={items} heightOf={heightOf} keyOf={String} style={{ height: 200 }}>
      {(number) => number}
    </LongList>
  )
  const screen = await render(list(numbers(0, 5000)))
  await screen.rerender(list(numbers(0, 4000)))
  await screen.rerender(null)
  // A frame that was asked for before the list went has come by the end of these two. If it still
  // ran, it would find no scrolling element and its error would be noted.
  await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  expect(faults).toEqual([])
})
