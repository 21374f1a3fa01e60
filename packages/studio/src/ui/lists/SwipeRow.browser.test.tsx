/*
 * Tries the ways to a row's actions: the button behind the row, taps while it is open, and the
 * menu from the keyboard. It also checks that the row's content survives when actions appear. Real
 * layout and scrolling matter here, because a row counts as open when it is scrolled sideways.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { fingers } from '../../testing/fingers.ts'
import { ListRow } from './ListRow.tsx'
import { SwipeRow } from './SwipeRow.tsx'

test('an action behind a row runs once, however quickly it is pressed again', async () => {
  const remove = vi.fn()
  const actions = [{ label: 'Delete', icon: 'delete', themeSet: 'negative', onPress: remove }] as const
  const screen = await render(
    <SwipeRow actions={actions} menuLabel="More">
      Night Bus
    </SwipeRow>,
  )
  const button = screen.getByText('Delete').element() as HTMLElement
  // Both clicks go out in the same task, so the second comes before any timer or later render
  // could disable the button.
  button.click()
  button.click()
  await expect.poll(() => remove).toHaveBeenCalled()
  expect(remove).toHaveBeenCalledTimes(1)
})

test('a tap beside the actions of a row only closes them, wherever it lands in the list', async () => {
  const open = vi.fn()
  const actions = [{ label: 'Delete', icon: 'delete', themeSet: 'negative', onPress() {} }] as const
  const screen = await render(
    <div style={{ width: 360 }}>
      {['Night Bus', 'Paper Boats'].map((title) => (
        <SwipeRow key={title} actions={actions} menuLabel="More">
          <ListRow title={title} onPress={() => open(title)} />
        </SwipeRow>
      ))}
    </div>,
  )
  const swiped = screen.getByText('Delete').first().element()
  // The list is 360 wide, so a closed row keeps its action at 360 or beyond; scrolling the row
  // brings the left edge below that.
  const isOpen = () => swiped.getBoundingClientRect().left < 360
  const tap = async (title: string) => {
    // Measured anew for each tap, since an open row has shifted its title.
    const { right, top } = screen.getByText(title).element().getBoundingClientRect()
    await fingers([right - 20, top + 10])
    await fingers()
  }
  // The first round taps the open row itself, the second its neighbour; both must close it.
  for (const title of ['Night Bus', 'Paper Boats']) {
    // Scrolls the row sideways as well, which stands in for the swipe.
    swiped.scrollIntoView()
    expect(isOpen()).toBe(true)
    await tap(title)
    await expect.poll(isOpen).toBe(false)
  }
  await tap('Paper Boats')
  // A single entry also proves that the two closing taps opened nothing.
  await expect.poll(() => open.mock.calls).toEqual([['Paper Boats']])
})

test('what a finger rests on stays there when the actions behind it come', async () => {
  const actions = [{ label: 'Delete', icon: 'delete', themeSet: 'negative', onPress() {} }] as const
  const song = <button type="button">Night Bus</button>
  const screen = await render(
    <SwipeRow actions={[]} menuLabel="More">
      {song}
    </SwipeRow>,
  )
  const touched = screen.getByRole('button', { name: 'Night Bus' }).element()
  await screen.rerender(
    <SwipeRow actions={actions} menuLabel="More">
      {song}
    </SwipeRow>,
  )
  await expect.element(screen.getByText('Delete')).toBeInTheDocument()
  // Compares the nodes themselves: an equal button mounted anew would fail, and a finger's touch
  // events would stay with the old one.
  expect(screen.getByRole('button', { name: 'Night Bus' }).element()).toBe(touched)
})

test('what a swipe brings is also within reach of the keyboard', async () => {
  const remove = vi.fn()
  const actions = [{ label: 'Delete', icon: 'delete', themeSet: 'negative', onPress: remove }] as const
  const screen = await render(
    <SwipeRow actions={actions} menuLabel="More, Night Bus">
      Night Bus
    </SwipeRow>,
  )
  const more = screen.getByRole('button', { name: 'More, Night Bus' })
  // The action behind the row has `tabIndex` -1 and the content is plain text, so the menu button
  // is the first stop.
  await userEvent.tab()
  await expect.element(more).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(screen.getByRole('menuitem', { name: 'Delete' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.poll(() => remove).toHaveBeenCalledOnce()
  // Focus has to return to the button that opened the menu, or keyboard users would lose their
  // place.
  await expect.element(more).toHaveFocus()
})
