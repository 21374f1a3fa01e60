/*
 * Renders rows in a real browser, because what is checked depends on hit testing and layout. One
 * test sends taps to different parts of a row, the others measure boxes after long texts have been
 * cut.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { fingers, middleOf } from '../../testing/fingers.ts'
import { IconButton } from '../controls/IconButton.tsx'
import { Switch } from '../controls/Switch.tsx'
import { ListRow } from './ListRow.tsx'

test('a row takes every press that its own buttons leave', async () => {
  const log = vi.fn()
  const screen = await render(
    <ListRow
      style={{ width: 360 }}
      start={<IconButton icon="play" aria-label="Play" onPress={() => log('play')} />}
      title="My song"
      subtitle="Yesterday"
      end={
        <div>
          <span>3:45</span>
          <Switch aria-label="Switch" value={false} onChange={() => log('switch')} />
        </div>
      }
      onPress={() => log('row')}
    />,
  )
  const places = [screen.getByText('My song'), screen.getByText('3:45'), screen.getByLabelText('Play')]
  for (const place of [...places, screen.getByLabelText('Switch')]) {
    await fingers(middleOf(place.element()))
    await fingers()
  }
  // The title and the time have no handler of their own, so both taps reach the row's button; the
  // other two stay with their controls and don't log `row` as well.
  await expect.poll(() => log.mock.calls.flat()).toEqual(['row', 'row', 'play', 'switch'])
  // The name joins title and subtitle, which the row's button takes from the text block by
  // `aria-labelledby`.
  await expect.element(screen.getByRole('button', { name: 'My song Yesterday' })).toBeInTheDocument()
})

test('long texts leave the end of a row in sight', async () => {
  const long = 'Long '.repeat(50)
  const screen = await render(
    <div style={{ width: 300 }}>
      <ListRow title={long} subtitle={long} end={<span>3:45</span>} checked onPress={() => {}} />
    </div>,
  )
  const row = screen.getByRole('radio', { checked: true }).element().getBoundingClientRect()
  const end = screen.getByText('3:45').element().getBoundingClientRect()
  // Neither text may widen the row beyond its 300 pixel parent or wrap and make it taller.
  expect([row.width, row.height]).toEqual([300, 56])
  expect(end.right).toBeLessThan(row.right)
})

// One word of each writing direction, as `dir="auto"` decides from the text which end is cut.
test.each(['Night', 'לילה'])('a long name shows its first word, %s', async (word) => {
  const title = (
    <>
      <b>{word}</b>
      {` ${word}`.repeat(50)}
    </>
  )
  const screen = await render(<ListRow style={{ width: 300 }} title={title} />)
  const first = screen.getByText(word).element()
  const [seen, place] = [first, first.parentElement as Element].map((part) => part.getBoundingClientRect())
  // The fallbacks make a missing box fail the comparison instead of passing it.
  expect(seen?.left).toBeGreaterThanOrEqual(place?.left ?? Infinity)
  expect(seen?.right).toBeLessThanOrEqual(place?.right ?? 0)
})
