/*
 * Checks in a real browser, where focus and selection work as they do for users, that a refused
 * form puts the cursor behind the text of the field at fault.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { Input } from '../../../ui/controls/Input.tsx'
import { AccountForm } from './AccountForm.tsx'

test('whoever mends a refused text goes on at its end at once', async () => {
  const { container } = await render(
    <AccountForm submitText="Send" onSubmit={() => {}}>
      <Input initialText="nina@" validator={() => 'Enter valid email.'} />
    </AccountForm>,
  )
  const field = container.querySelector('input')
  // Unlike `submit()`, this validates the form and fires its submit event, on which both the focus
  // and the cursor depend.
  container.querySelector('form')?.requestSubmit()
  expect(document.activeElement).toBe(field)
  // "nina@" has 5 characters, so both ends at 5 mean an empty selection behind the last one. A
  // text still selected as a whole would give 0 and 5.
  expect([field?.selectionStart, field?.selectionEnd]).toEqual([5, 5])
})
