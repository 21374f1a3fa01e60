/*
 * Plays a long press and then a tap on an icon button, and checks that the first brings only the
 * tooltip and the second only the press.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { fingers, middleOf } from '../../testing/fingers.ts'
import { RoundIconButton } from './RoundIconButton.tsx'

test('a long press shows what a button is for, a tap presses it', async () => {
  const press = vi.fn()
  const screen = await render(<RoundIconButton icon="add" tooltip="Add a loop" onPress={press} />)
  const tooltip = screen.getByText('Add a loop')
  const place = middleOf(screen.getByRole('button').element())

  await fingers(place)
  await expect.element(tooltip).toBeVisible()
  // Without a place the finger lifts; the tooltip then goes by itself.
  await fingers()
  await expect.element(tooltip).not.toBeInTheDocument()
  expect(press).not.toHaveBeenCalled()

  await fingers(place)
  await fingers()
  // Polled, as the press need not have arrived when the finger lifts.
  await expect.poll(() => press.mock.calls.length).toBe(1)
  await expect.element(tooltip).not.toBeInTheDocument()
})
