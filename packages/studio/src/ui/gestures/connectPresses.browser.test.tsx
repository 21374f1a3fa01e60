/*
 * Connects the presses anew for each test and checks with simulated fingers what gets pressed and
 * how often. A call of fingers lists where the fingers are now: one that is missing from the next
 * call has lifted, and its position in the list tells which finger it is. Two times run side by
 * side, the manual clock handed to connectPresses and real time, which the pauses wait for, so a
 * test may have to move both. Counts are mostly read after a pause, since a press too many could
 * come late as the browser's own click.
 */
import { Menu } from '@base-ui/react/menu'
import { type CSSProperties, type ReactElement, type ReactNode, useState } from 'react'
import { afterEach, beforeEach, expect, type Mock, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { type Finger, fingers, middleOf } from '../../testing/fingers.ts'
import { ManualClock } from '../../testing/ManualClock.ts'
import { Button } from '../controls/Button.tsx'
import { ControlsToggle } from '../controls/ControlsToggle.tsx'
import { Pressable } from '../controls/Pressable.tsx'
import { Switch } from '../controls/Switch.tsx'
import { Tooltip } from '../controls/Tooltip.tsx'
import { displayClock } from '../motion/FrameClock.ts'
import { PageFrame } from '../router/PageFrame.tsx'
import { connectPresses } from './connectPresses.ts'
import type { GestureHandlers } from './Gestures.ts'
import { HorizontalZoomListener } from './HorizontalZoomListener.tsx'
import { useGestures } from './useGestures.ts'

/** However slowly the taps of a test come, they are as quick as it says. */
let clock: ManualClock
let disconnect: () => void
beforeEach(() => {
  // A new clock for each test, so that no tap of an earlier test counts as recent.
  clock = new ManualClock()
  disconnect = connectPresses(clock)
})
afterEach(() => disconnect())

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))
/**
 * A corner that the layouts below keep free with their padding, so a finger can rest there without
 * touching a control.
 */
const resting = [5, 5] as const

/** How often a button was pressed, also by a click that the browser makes a little later. */
async function countPresses(press: Mock) {
  await pause(100)
  return press.mock.calls.length
}

test('whatever a second finger taps answers once, while the first one rests', async () => {
  const log = vi.fn()
  window.addEventListener('hashchange', () => log('link'), { once: true })
  const screen = await render(
    <div style={{ display: 'grid', gap: 8, paddingTop: 40, width: 300 }}>
      <Button minimumDuration={0} onPress={() => log('button')}>
        Button
      </Button>
      <ControlsToggle icon="audio" text="Label" value={false} onChange={() => log('label')} />
      <a href="#place">Show the place</a>
      <Button onPress={undefined}>Disabled</Button>
      <Switch aria-label="Switch" value={false} onChange={() => log('switch')} />
      <input aria-label="Field" onFocus={() => log('field')} />
      <Menu.Root onOpenChange={(isOpen) => log(`menu ${isOpen}`)} modal={false}>
        <Menu.Trigger aria-label="Menu">…</Menu.Trigger>
      </Menu.Root>
    </div>,
  )
  await fingers(resting)
  for (const control of [
    ...['Button', 'Label', 'Show the place', 'Disabled'].map((text) =>
      screen.getByText(text, { exact: true }),
    ),
    ...['Switch', 'Field', 'Menu'].map((label) => screen.getByLabelText(label)),
  ]) {
    // The resting finger is listed first in both calls, so it stays down while only the second one
    // lands and lifts.
    await fingers(resting, middleOf(control.element()))
    await fingers(resting)
  }
  await fingers()
  // Seven controls are tapped but six entries come, since the disabled button adds none. Polling
  // leaves time for answers that arrive after the tap, such as the change of the hash.
  await expect
    .poll(() => log.mock.calls.flat())
    .toEqual(['button', 'label', 'link', 'switch', 'field', 'menu true'])
})

test.each([0, 500, 1500])(
  'of three quick taps only the first one presses something, though the page hangs for %i ms',
  async (slowness) => {
    const presses: string[] = []
    const Changing = () => {
      const [name, setName] = useState('Delete')
      const press = (next: string) => () => {
        presses.push(name)
        // Without a frame.
        clock.now += slowness
        setName(next)
      }
      // The key changes with the name, so React puts a new element in the same place instead of
      // renaming the old button. The next tap there meets a button that has only just come.
      return (
        <>
          <button type="button" key={name} style={{ height: 60, width: 60 }} onClick={press('Volume')}>
            {name}
          </button>
          <button type="button" style={{ height: 60, width: 60 }} onClick={() => presses.push('Duplicate')}>
            Duplicate
          </button>
        </>
      )
    }
    const screen = await render(<Changing />)
    const tap = async (name: string) => {
      await fingers(middleOf(screen.getByText(name).element()))
      await fingers()
      // Taps follow each other 50 ms apart on the manual clock, however long the browser takes
      // over them.
      clock.advance(50)
    }
    await tap('Delete')
    await expect.element(screen.getByText('Volume')).toBeVisible()
    for (let times = 0; times < 2; times++) await tap('Volume')
    // The two taps on Volume have left no entry, also when the clock jumped by 500 or 1500 ms
    // during the first press.
    expect(presses).toEqual(['Delete'])
    // What lay there before is pressed as quickly as fingers are.
    for (let times = 0; times < 3; times++) await tap('Duplicate')
    expect(presses).toEqual(['Delete', 'Duplicate', 'Duplicate', 'Duplicate'])
    // Once 400 ms more have passed, the same button is no longer new and answers.
    clock.advance(400)
    await tap('Volume')
    expect(presses.at(-1)).toBe('Volume')
  },
)

test('a second quick tap presses nothing on a page that has just come, wherever it lands', async () => {
  const presses: string[] = []
  const Pages = () => {
    const [isSongOpen, setSongOpen] = useState(true)
    const button = (name: string, onPress = () => {}) => (
      <button
        type="button"
        style={{ height: 60, width: 90 }}
        onClick={() => {
          presses.push(name)
          onPress()
        }}
      >
        {name}
      </button>
    )
    return (
      <>
        <PageFrame isOnTop={!isSongOpen}>
          <div style={{ height: 60 }} />
          {button('Record')}
        </PageFrame>
        {isSongOpen && (
          <PageFrame isOnTop>
            {button('Go back', () => setSongOpen(false))}
            {button('Mute')}
          </PageFrame>
        )}
      </>
    )
  }
  const screen = await render(<Pages />)
  const tap = async (name: string) => {
    await fingers(middleOf(screen.getByText(name).element()))
    await fingers()
  }
  await pause(300)
  // However slowly this runs, the moment in which nobody has seen the new page yet ends only below.
  const steps: ((time: number) => void)[] = []
  // Holds back each step that asks for the next frame, so that nothing waiting for one goes on.
  // The function it returns stands in for the one that calls a step off.
  const frames = vi.spyOn(displayClock, 'onNextFrame').mockImplementation((step) => {
    steps.push(step)
    return () => {}
  })
  // Restores the clock even if an expectation fails before the restore further down.
  onTestFinished(() => frames.mockRestore())
  // What was in sight is pressed as quickly as fingers are.
  for (const name of ['Mute', 'Mute', 'Go back']) await tap(name)
  await expect.element(screen.getByText('Record')).toBeVisible()
  await tap('Record')
  expect(presses).toEqual(['Mute', 'Mute', 'Go back'])
  // This has to come before the loop: with the mock still in place, each step handed over would be
  // pushed onto the very list being walked, and the loop would not end.
  frames.mockRestore()
  for (const step of steps) displayClock.onNextFrame(step)
  // Both times move on, the manual clock of the presses and the real one.
  clock.advance(500)
  await pause(500)
  await tap('Record')
  await expect.poll(() => presses.at(-1)).toBe('Record')
  // The page goes with the test, and what comes in its place takes touches a moment later.
  await screen.unmount()
  await pause(500)
})

test.each(['div', 'button'] as const)(
  'a tap on a %s presses nothing that it has brought under the finger itself',
  async (Place) => {
    // The region mounts Trim on pointerup, which comes before the browser's click. Trim has the
    // same absolute place and comes later in the document, so it covers the region by the time a
    // click could arrive.
    const press = vi.fn()
    const place: CSSProperties = { position: 'absolute', left: 0, top: 0, height: 60, width: 60 }
    const Region = () => {
      const [isSelected, setSelected] = useState(false)
      return (
        <>
          <Place data-testid="region" style={place} onPointerUp={() => setSelected(true)} />
          {isSelected && (
            <button type="button" style={place} onClick={press}>
              Trim
            </button>
          )}
        </>
      )
    }
    const screen = await render(<Region />)
    const finger = middleOf(screen.getByTestId('region').element())
    await fingers(finger)
    await fingers()
    await expect.element(screen.getByText('Trim')).toBeVisible()
    expect(await countPresses(press)).toBe(0)
    // A later tap at the same place does press it, so the count of 0 above is not due to a button
    // that cannot be reached.
    clock.advance(400)
    await fingers(finger)
    await fingers()
    expect(await countPresses(press)).toBe(1)
  },
)

test('every finger presses its own button once, and shows it at once', async () => {
  const presses = [vi.fn(), vi.fn()] as const
  const screen = await render(
    presses.map((press, index) => (
      <Pressable key={index} style={{ '--pressed': 'rgb(1, 2, 3)' } as CSSProperties} onPress={press}>
        Button
      </Pressable>
    )),
  )
  const buttons = screen.getByRole('button').elements()
  // The style sets the pressed colour to one that is easy to recognise, so the computed background
  // tells whether a button looks pressed.
  const looks = () => buttons.map((button) => getComputedStyle(button).backgroundColor === 'rgb(1, 2, 3)')
  const [first, second] = buttons.map(middleOf)
  await fingers(first)
  expect(looks()).toEqual([true, false])
  await fingers(first, second)
  expect(looks()).toEqual([true, true])
  // The undefined keeps the second finger in its position, so only the first one lifts.
  await fingers(undefined, second)
  await expect.poll(looks).toEqual([false, true])
  await fingers()
  await expect.poll(looks).toEqual([false, false])
  expect(await Promise.all(presses.map(countPresses))).toEqual([1, 1])

  await fingers(first, first)
  await fingers()
  // The count includes the one press from before: 1 + 1 = 2, so two fingers on the same button
  // press it once together.
  expect(await countPresses(presses[0])).toBe(2)
})

test.each([0, 400])('a finger that is alone for %i ms presses once', async (duration) => {
  const press = vi.fn()
  const screen = await render(<Pressable onPress={press}>Button</Pressable>)
  await fingers(middleOf(screen.getByRole('button').element()))
  await pause(duration)
  await fingers()
  expect(await countPresses(press)).toBe(1)
})

/**
 * Puts gestures on an element around the button, so both hear of the same finger.
 */
function Draggable({ children, ...handlers }: GestureHandlers & { children: ReactNode }) {
  return <div ref={useGestures(handlers)}>{children}</div>
}

/**
 * A handler that does nothing still matters: without onDrag, a finger that moves too far ends as
 * over and not as dragging.
 */
const ignore = () => {}
/**
 * A movement leaves its finger down, and the test lifts it afterwards. The other fingers follow it
 * in the list, so the moving one is the first to land.
 */
type Movement = (x: number, y: number, rest: readonly Finger[]) => Promise<void>
/**
 * 600 ms of real time outlast the 500 ms after which gestures report a long press.
 */
const rest600: Movement = async (x, y, rest) => {
  await fingers([x, y], ...rest)
  await pause(600)
}

test.each<[string, (button: ReactElement) => ReactNode, Movement]>([
  [
    'strays and comes back',
    (button) => button,
    async (x, y, rest) => {
      await fingers([x, y], ...rest)
      await fingers([x, y + 30], ...rest)
      await fingers([x, y], ...rest)
    },
  ],
  [
    'drags what the button lies on',
    (button) => <Draggable onDrag={ignore}>{button}</Draggable>,
    async (x, y, rest) => {
      await fingers([x, y], ...rest)
      // 10 px is more than the 8 px of slop, so this counts as a drag.
      await fingers([x + 10, y], ...rest)
    },
  ],
  [
    'presses long what the button lies on',
    (button) => <Draggable onLongPress={() => true}>{button}</Draggable>,
    rest600,
  ],
  ['asks what a button is for', (button) => <Tooltip text="Help">{button}</Tooltip>, rest600],
])('a finger that %s presses nothing, alone or not', async (_, surround, move) => {
  const press = vi.fn()
  const screen = await render(
    <div style={{ padding: 40 }}>{surround(<Pressable onPress={press}>Button</Pressable>)}</div>,
  )
  const place = middleOf(screen.getByRole('button').element())
  // The first round has the finger alone, the second has another one resting in the corner.
  for (const rest of [[], [resting]]) {
    await move(...place, rest)
    await fingers()
    expect(await countPresses(press)).toBe(0)
  }
  // A plain tap still works afterwards, and the total of 1 shows that no earlier touch was merely
  // late.
  await fingers(place)
  await fingers()
  expect(await countPresses(press)).toBe(1)
})

test('a finger that holds still in a pinch presses nothing', async () => {
  const press = vi.fn()
  const screen = await render(
    <HorizontalZoomListener zoom={1} onZoom={ignore}>
      <Pressable style={{ width: 200, height: 100 }} onPress={press}>
        Region
      </Pressable>
    </HorizontalZoomListener>,
  )
  const [x, y] = middleOf(screen.getByRole('button').element())
  await fingers([x, y])
  // The second finger lands on the same button. The listener then sends a pointercancel to the
  // target of the first one, which never moves and so could not be ruled out by its distance.
  await fingers([x, y], [x + 20, y])
  // 90 px from the middle is still within the button, which is 200 px wide.
  await fingers([x, y], [x + 90, y])
  await fingers([x, y])
  await fingers()
  expect(await countPresses(press)).toBe(0)
})

test('while one finger scrolls a list, another one presses', async () => {
  const press = vi.fn()
  const screen = await render(
    <>
      <div data-testid="list" style={{ height: 200, overflow: 'auto' }}>
        <div style={{ height: 1000 }} />
      </div>
      <Pressable onPress={press}>Button</Pressable>
    </>,
  )
  const list = screen.getByTestId('list').element()
  const [x, y] = middleOf(list)
  // Goes up in steps of 20 px from the middle of a list 200 px high, so the finger stays on the
  // list while it scrolls.
  for (const distance of [0, 20, 40, 60]) await fingers([x, y - distance])
  await fingers([x, y - 60], middleOf(screen.getByRole('button').element()))
  await fingers([x, y - 60])
  await fingers()
  // Shows that the first finger really scrolled; otherwise the press would prove nothing about
  // scrolling.
  expect(list.scrollTop).toBeGreaterThan(0)
  expect(await countPresses(press)).toBe(1)
})
