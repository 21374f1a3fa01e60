/*
 * Takes one form through a finger, typing and a lone key, comparing what the browser thinks of the
 * focus with the ring that is drawn.
 */
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { fingers, middleOf } from '../../testing/fingers.ts'
import { followInputMethod } from './followInputMethod.ts'

test('whoever works with fingers sees no ring around a button, also after typing a name', async () => {
  onTestFinished(followInputMethod())
  const screen = await render(
    <form
      onSubmit={(event) => {
        event.preventDefault()
        event.currentTarget.querySelector('button')?.focus()
      }}
    >
      <input aria-label="Name" />
      <button type="submit">Done</button>
    </form>,
  )
  await fingers(middleOf(screen.getByRole('textbox').element()))
  await fingers()
  await expect.element(screen.getByRole('textbox')).toHaveFocus()
  await userEvent.keyboard('Tooth{Enter}')
  const button = screen.getByRole('button').element()
  // The browser does count this focus as visible, so the missing outline below is not for lack of
  // a match.
  expect(button.matches(':focus-visible')).toBe(true)
  expect(getComputedStyle(button).outlineStyle).toBe('none')
  // The target is now the button, not a text field, so this key clears `data-touched`.
  await userEvent.keyboard('{Shift}')
  expect(getComputedStyle(button).outlineStyle).toBe('solid')
})
