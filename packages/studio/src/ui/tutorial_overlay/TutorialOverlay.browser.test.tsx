/*
 * Tests the engine's search for a target by itself under fake timers, then the drawn overlay with
 * real input in a browser. The second test goes through placement, taps, drags, scrolling and
 * dismissal in turn on one step, so its later checks build on the state left by the earlier ones.
 */
import { createRef } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { middleOf, swipe } from '../../testing/fingers.ts'
import { TutorialOverlay } from './TutorialOverlay.tsx'
import { TutorialOverlayEngine } from './TutorialOverlayEngine.ts'

afterEach(() => void vi.useRealTimers())

const stepFor = (message: string, target = createRef<HTMLButtonElement>()) => ({
  target,
  message,
  placement: 'below' as const,
  showBarrier: true,
  onDismiss: vi.fn(),
})

test('waits two seconds for its target and then gives up', () => {
  vi.useFakeTimers()
  const engine = new TutorialOverlayEngine()
  const step = stepFor('Late')
  engine.show(step)
  // The engine looks every 32 ms, so its last look was at 480.
  vi.advanceTimersByTime(500)
  expect(engine.read()).toBeUndefined()
  const target = document.body.appendChild(document.createElement('button'))
  step.target.current = target
  // This reaches the look at 512, the first one to find the button.
  vi.advanceTimersByTime(12)
  expect(engine.read()).toBe(step)

  // A hidden element has no client rectangles, so the engine treats it as not on screen.
  target.hidden = true
  const lost = stepFor('Lost', step.target)
  // Showing a step dismisses the one before it, which is what calls its `onDismiss`.
  engine.show(lost)
  expect(step.onDismiss).toHaveBeenCalledOnce()
  // The look at 1984 still plans another; the one at 2016 is past the limit and gives up, so the
  // target's return goes unnoticed.
  vi.advanceTimersByTime(2016)
  target.hidden = false
  vi.advanceTimersByTime(1000)
  engine.dismiss()
  // The step given up was already forgotten, so dismissing does not call its `onDismiss`.
  expect([engine.read(), lost.onDismiss.mock.calls.length, vi.getTimerCount()]).toEqual([undefined, 0, 0])
  target.remove()
})

test('points at its target, follows it, and lets only taps in the hole through', async () => {
  const engine = new TutorialOverlayEngine()
  const press = vi.fn()
  const step = { ...stepFor('Add your first loop'), onTapBarrier: () => press('barrier') }
  const screen = await render(
    <>
      <div data-testid="list" style={{ height: 300, overflow: 'auto' }}>
        <div style={{ height: 900, paddingTop: 100 }}>
          <button type="button" ref={step.target} onClick={() => press('target')}>
            Loops
          </button>
          <button type="button" onClick={() => press('other')}>
            Presets
          </button>
        </div>
      </div>
      <TutorialOverlay engine={engine} />
    </>,
  )
  const list = screen.getByTestId('list').element()
  const button = screen.getByRole('button', { name: 'Loops' })
  const tooltip = () =>
    screen.getByText(step.message).element().parentElement?.getBoundingClientRect().top ?? 0
  engine.show(step)
  await expect.element(screen.getByText(step.message)).toBeVisible()
  // With 0 digits the distance may differ from 17 by less than half a pixel.
  await expect.poll(() => tooltip() - button.element().getBoundingClientRect().bottom).toBeCloseTo(17, 0)

  await userEvent.click(button)
  // The barrier covers this button, so `force` is needed to skip the wait for it to be clickable.
  // The click lands on the barrier, and Escape then counts as a second tap there.
  await userEvent.click(screen.getByRole('button', { name: 'Presets' }), { force: true })
  await userEvent.keyboard('{Escape}')
  expect(press.mock.calls).toEqual([['target'], ['barrier'], ['barrier']])

  // Both the swipe and the wheel start over the hole, where the list would scroll if they were let
  // through.
  const [x, y] = middleOf(button.element())
  await swipe([0, 20, 40, 60].map((distance) => [x, y - distance]))
  await userEvent.wheel(button, { delta: { y: 50 } })
  expect(list.scrollTop).toBe(0)

  // Scrolling by script is not held back; the tooltip catches up on a later frame, hence the
  // polling.
  list.scrollTop = 50
  await expect.poll(() => tooltip() - button.element().getBoundingClientRect().bottom).toBeCloseTo(17, 0)
  engine.dismiss()
  expect(step.onDismiss).toHaveBeenCalledOnce()
  await expect.element(screen.getByText(step.message)).not.toBeInTheDocument()
})
