/*
 * Tries the sheet in a real browser, on a page 400 pixels high with a button filling the space
 * behind it. `setUp` renders that page and answers ways to change the sheet, to measure how much
 * of it stands there, and to see what was called. Since the sheet moves over time, the tests poll
 * for where it comes to rest.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { middleOf, swipe } from '../../testing/fingers.ts'
import { BottomSheet } from './BottomSheet.tsx'

/**
 * The two heights differ, so the measured height tells which sheet stands there.
 */
const heights = { inspector: 64, tool: 132 }
type Kind = keyof typeof heights

async function setUp(first?: Kind) {
  const onClosed = vi.fn()
  const onPress = vi.fn()
  const Page = ({ sheet }: { sheet: Kind | undefined }) => (
    <div style={{ position: 'relative', width: 360, height: 400 }}>
      <button type="button" style={{ width: '100%', height: '100%' }} onClick={onPress}>
        Timeline
      </button>
      <BottomSheet sheet={sheet} heightOf={(kind) => heights[kind]} onClosed={onClosed}>
        {(kind) => <p data-testid="content">{kind}</p>}
      </BottomSheet>
    </div>
  )
  const screen = await render(<Page sheet={first} />)
  const show = (sheet: Kind | undefined) => screen.rerender(<Page sheet={sheet} />)
  // This is looked up anew at each use, so it also follows content that leaves the page. Without
  // content, `standing` takes 400 as the top and answers 0.
  const content = screen.getByTestId('content')
  /** How much of the sheet stands on the page. */
  const standing = () => 400 - (content.query()?.parentElement?.getBoundingClientRect().top ?? 400)
  return { screen, show, content, standing, onClosed, onPress }
}

test('a sheet slides in, gives its place to another one, and is closed once it is out of sight', async () => {
  const { show, content, standing, onClosed } = await setUp()
  expect(standing()).toBe(0)
  await show('inspector')
  await expect.poll(standing).toBe(64)
  await show('tool')
  await expect.element(content).toHaveTextContent('tool')
  await expect.poll(standing).toBe(132)
  expect(onClosed).not.toHaveBeenCalled()
  await show(undefined)
  // The sheet is closing but still in sight, so it keeps its last content, and `onClosed` has to
  // wait until that is gone.
  await expect.element(content).toHaveTextContent('tool')
  expect(onClosed).not.toHaveBeenCalled()
  await expect.element(content).not.toBeInTheDocument()
  expect(onClosed).toHaveBeenCalledOnce()
})

test('each sheet that opens takes the focus, unless something in it has it', async () => {
  const { screen, show, content } = await setUp()
  screen.getByText('Timeline').element().focus()
  await show('inspector')
  const sheet = () => content.element().closest('section') as HTMLElement
  await expect.poll(() => document.activeElement === sheet()).toBe(true)
  sheet().tabIndex = -1
  // The focus goes back to the page, so that the next sheet has to take it again.
  screen.getByText('Timeline').element().focus()
  await show('tool')
  expect(document.activeElement).toBe(sheet())
  const control = content.element() as HTMLElement
  control.tabIndex = 0
  control.focus()
  await show('inspector')
  expect(document.activeElement).toBe(control)
})

test('a sheet stands there with the page, and one that comes while it closes stays: nothing was closed', async () => {
  const { show, content, standing, onClosed } = await setUp('inspector')
  expect(standing()).toBe(64)
  await show(undefined)
  await show('inspector')
  // Leaves time for a closing that went on regardless to end and to call `onClosed`.
  await new Promise((resolve) => setTimeout(resolve, 300))
  await expect.poll(standing).toBe(64)
  await expect.element(content).toHaveTextContent('inspector')
  expect(onClosed).not.toHaveBeenCalled()
})

test('a finger drags a sheet down, and the page above it stays in use', async () => {
  const { screen, content, standing, onClosed, onPress } = await setUp('tool')
  await expect.poll(standing).toBe(132)
  // The sheet covers the page from 268 pixels down, so a click at 200 lies above it.
  await screen.getByText('Timeline').click({ position: { x: 100, y: 200 } })
  expect(onPress).toHaveBeenCalledOnce()

  // Measured once for both drags, which works because the sheet is back at 132 before the second
  // one begins.
  const [x, y] = middleOf(content.element())
  // Distances count from the middle of the content, beginning at 0. The finger rests for 100 ms
  // before it lifts, so it leaves at a standstill.
  const drag = (...distances: number[]) =>
    swipe(
      [0, ...distances].map((distance) => [x, y + distance]),
      100,
    )
  // Pulled by 40 of its 132 pixels the sheet goes back up, while 100 pixels below close it.
  await drag(20, 40)
  await expect.poll(standing).toBe(132)
  expect(onClosed).not.toHaveBeenCalled()
  await drag(40, 80, 100)
  await expect.element(content).not.toBeInTheDocument()
  expect(onClosed).toHaveBeenCalledOnce()
})
