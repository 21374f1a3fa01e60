/*
 * Runs Input, and the password, search and prompt components beside it, in a real browser, because
 * focus, selection, form sending and computed styles decide the results. Each test renders its own
 * fields, drives them by keyboard, click or touch, and then reads the element or the calls of a
 * mock. What happens after a delay or a render is polled for, not read at once.
 */
import { Form } from '@base-ui/react/form'
import { expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { fingers, middleOf } from '../../testing/fingers.ts'
import { Input } from './Input.tsx'
import { PasswordInput } from './PasswordInput.tsx'
import { Prompt } from './Prompt.tsx'
import { SearchInput } from './SearchInput.tsx'

test('typing takes the place of the initial text, and the clear button goes with the text', async () => {
  const submit = vi.fn()
  const screen = await render(<Input initialText="Lead" clearButton autoFocus onSubmitted={submit} />)
  // The field has the focus when it mounts, so Input selects "Lead" and the first letter replaces
  // it. Otherwise the submitted text would hold both words.
  await userEvent.keyboard('Bass{Enter}')
  expect(submit).toHaveBeenCalledWith('Bass')
  await screen.getByRole('button', { name: 'Clear' }).click()
  await expect.element(screen.getByRole('textbox')).toHaveValue('')
  // No name is given, so this fails for a button of whatever label. The focus check after it
  // matters because the pressed button has just left the page.
  await expect.element(screen.getByRole('button')).not.toBeInTheDocument()
  await expect.element(screen.getByRole('textbox')).toHaveFocus()
})

test('Enter confirms a prompt as its button does: once, also when the key stays down', async () => {
  const confirm = vi.fn()
  const page = (onConfirm?: () => void) => (
    <Prompt title="New folder" value="" onChange={() => {}} onConfirm={onConfirm} onCancel={() => {}} />
  )
  const screen = await render(page())
  // The prompt has no onConfirm yet, so this Enter has nothing to run; the three after the
  // rerender must come to a single call.
  await userEvent.keyboard('{Enter}')
  await screen.rerender(page(confirm))
  await userEvent.keyboard('{Enter}{Enter}{Enter}')
  await expect.poll(() => confirm).toHaveBeenCalledOnce()
})

test('a click into a field selects its name, the next one places the cursor', async () => {
  const screen = await render(<Input aria-label="Name" initialText="Lead" />)
  const field = screen.getByRole('textbox')
  // Length of the selection: 4 when all of "Lead" is selected, 0 when there is just a cursor.
  const selected = () => {
    const { selectionStart, selectionEnd } = field.element() as HTMLInputElement
    return Number(selectionEnd) - Number(selectionStart)
  }
  await field.click()
  expect(selected()).toBe(4)
  // Input listens for the first focus only, and the field still has it, so this click is left to
  // the browser, which places the cursor.
  await field.click()
  expect(selected()).toBe(0)
})

test('a field shrinks with its place', async () => {
  const screen = await render(
    <div style={{ display: 'flex', width: 120 }}>
      <PasswordInput aria-label="Password" />
    </div>,
  )
  // Measures the flex row, not the field: a field that kept its natural width would stick out and
  // make scrollWidth more than 120.
  const { scrollWidth } = screen.container.firstElementChild as Element
  expect(scrollWidth).toBe(120)
})

test('a form is sent once its fields are valid', async () => {
  const send = vi.fn()
  const screen = await render(
    <Form onFormSubmit={send}>
      <Input name="user" label="Username" validator={(text) => (text ? undefined : 'Enter your username.')} />
      <PasswordInput name="password" aria-label="Password" initialText="secret" />
      <button type="submit">Log in</button>
    </Form>,
  )
  const logIn = screen.getByRole('button', { name: 'Log in' })
  // The username is still empty, so the validator answers with a message and the form must hold
  // back its values.
  await logIn.click()
  await expect.element(screen.getByText('Enter your username.')).toBeVisible()
  expect(send).not.toHaveBeenCalled()
  await screen.getByLabelText('Username').fill('ada')
  await logIn.click()
  // The first argument holds the texts by the name of their field, including the password that
  // nobody has touched.
  expect(send.mock.calls[0]?.[0]).toEqual({ user: 'ada', password: 'secret' })
})

test('a password shows on demand and keeps its text', async () => {
  const screen = await render(<PasswordInput label="Password" initialText="secret" />)
  // Exact, because a label that merely contains the word would match too.
  const field = screen.getByLabelText('Password', { exact: true })
  await expect.element(field).toHaveAttribute('type', 'password')
  await screen.getByRole('button').click()
  await expect.element(field).toHaveAttribute('type', 'text')
  await expect.element(field).toHaveValue('secret')
})

test('a search waits for a pause in the typing, but not when the field is cleared', async () => {
  const search = vi.fn()
  const outdated = vi.fn()
  const screen = await render(<SearchInput hintText="Search loops" onChange={outdated} />)
  const field = screen.getByRole('searchbox')
  await userEvent.type(field, 'hop')
  // The handler is exchanged while the search is still waiting. The pause must end in a call of
  // the newest one, with the whole word and not once per letter.
  await screen.rerender(<SearchInput hintText="Search loops" onChange={search} />)
  await expect.poll(() => search.mock.calls).toEqual([['hop']])
  expect(outdated).not.toHaveBeenCalled()

  const clear = screen.getByRole('button', { name: 'Clear' }).element() as HTMLElement
  // Presses the clear button in a task right after the next letter arrives, while the search for
  // that letter is still waiting. The empty text must then be reported and the waiting search
  // dropped.
  field.element().addEventListener('input', () => setTimeout(() => clear.click()), { once: true })
  await userEvent.type(field, 's')
  await expect.poll(() => search.mock.calls).toEqual([['hop'], ['']])
  // Gives a search that was not dropped the time to arrive, since a count taken at once could not
  // show it.
  await new Promise((resolve) => setTimeout(resolve, 600))
  expect(search).toHaveBeenCalledTimes(2)
})

test('showing a password leaves the cursor in it, and with it the keyboard on screen', async () => {
  const screen = await render(<PasswordInput label="Password" initialText="secret" />)
  const field = screen.getByLabelText('Password', { exact: true })
  const input = field.element() as HTMLInputElement
  await field.click()
  // Puts the cursor after "sec", so that the hyphen typed later proves it has stayed there:
  // "sec-ret".
  input.setSelectionRange(3, 3)
  const blur = vi.fn()
  // Listens from here on, as a blur followed by a new focus would leave no trace in the final
  // state.
  input.addEventListener('blur', blur)
  await fingers(middleOf(screen.getByRole('button').element()))
  await fingers()
  await expect.element(field).toHaveAttribute('type', 'text')
  expect(blur).not.toHaveBeenCalled()
  await userEvent.keyboard('-')
  await expect.element(field).toHaveValue('sec-ret')
})

test('no field has letters for which Safari enlarges the page, however small the user has texts', async () => {
  const { style } = document.documentElement
  // With the usual root size of 16 pixels, 75% would give letters of 12, and the field must stay
  // at 16. At 150% it must grow along to 24.
  style.fontSize = '75%'
  // The root element outlives the test, so its size has to be put back for the others, also after
  // a failure.
  onTestFinished(() => void style.removeProperty('font-size'))
  const screen = await render(<Input aria-label="Name" />)
  const field = screen.getByRole('textbox').element()
  expect(getComputedStyle(field).fontSize).toBe('16px')
  style.fontSize = '150%'
  expect(getComputedStyle(field).fontSize).toBe('24px')
})
