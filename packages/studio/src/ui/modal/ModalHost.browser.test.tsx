/*
 * Opens modals through showModal and openModal, which need no component, and looks at what a
 * rendered ModalHost makes of them. The tests cover what a caller gets back, who may dismiss a
 * modal, and how large each kind becomes. showModal answers with a promise of the result,
 * openModal with a handle that has `close`. Most modals are found by their role and name, so those
 * tests also depend on the title being tied to the dialog.
 */
import { BehaviorSubject } from 'rxjs'
import { afterEach, expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { LocaleSettings, t } from '../../i18n/strings.ts'
import { middleOf, swipe } from '../../testing/fingers.ts'
import { Prompt } from '../controls/Prompt.tsx'
import { useModalTitleId } from '../controls/useModalTitleId.ts'
import { CtaDialog, Dialog, DynamicSizeSheet, FullScreenSheet, Modal } from './Modal.ts'
import { ModalHost } from './ModalHost.tsx'
import { ProgressIndicatorArea } from './ProgressIndicatorArea.tsx'
import { closeModals, openModal, showModal, shownModals } from './showModal.ts'

// The list of open modals is imported and belongs to no rendered host, so one left open would
// reach into the next test. It is polled because some tests end right after calling close.
afterEach(() => expect.poll(shownModals.read).toEqual([]))

/**
 * Takes its id from the modal around it, which is how the dialog gets its name. It has to be
 * rendered within a modal's content.
 */
function Title({ text }: { text: string }) {
  return <h2 id={useModalTitleId()}>{text}</h2>
}

const sheet = (text: string) =>
  new DynamicSizeSheet<string>((close) => (
    <>
      <Title text={text} />
      <button type="button" onClick={() => close('chosen')}>
        Choose
      </button>
    </>
  ))

/**
 * Moves a finger 120 pixels down from the middle of the element, in steps, as a drag and not a
 * jump.
 */
function swipeDown(element: Element) {
  const [x, y] = middleOf(element)
  return swipe([0, 10, 30, 60, 90, 120].map((distance) => [x, y + distance]))
}

test('answers what the content chose, or nothing when it is dismissed', async () => {
  const screen = await render(<ModalHost />)
  const dialog = screen.getByRole('dialog', { name: 'Export' })

  // Not awaited yet: the promise is only done once the modal closes, which the click below brings
  // about.
  const chosen = showModal(sheet('Export'))
  await dialog.getByRole('button').click()
  expect(await chosen).toBe('chosen')
  await expect.element(dialog).not.toBeInTheDocument()

  const dismissals = {
    escape: () => userEvent.keyboard('{Escape}'),
    // The point lies in the upper left corner, away from the sheet at the bottom. It is forced
    // because something else than the body may lie on top there.
    tapOutside: () => userEvent.click(document.body, { position: { x: 5, y: 5 }, force: true }),
    swipe: () => swipeDown(dialog.getByRole('heading').element()),
  }
  for (const dismiss of Object.values(dismissals)) {
    const dismissed = showModal(sheet('Export'))
    await expect.element(dialog).toBeVisible()
    await new Promise((resolve) => setTimeout(resolve, 300))
    await dismiss()
    // Dismissing fulfils the promise without a value and does not reject it, so callers check for
    // undefined.
    expect(await dismissed).toBeUndefined()
    await expect.element(dialog).not.toBeInTheDocument()
  }
})

test('only the top one of several is dismissed', async () => {
  const screen = await render(<ModalHost />)
  const answers: string[] = []
  showModal(sheet('First')).then(() => answers.push('first'))
  await expect.element(screen.getByRole('dialog', { name: 'First' })).toBeVisible()
  showModal(sheet('Second')).then(() => answers.push('second'))
  const second = screen.getByRole('dialog', { name: 'Second' })
  await expect.element(second).toBeVisible()
  // A click inside the sheet must not count as one outside of it, nor as one for the sheet below.
  await second.getByRole('heading').click()
  await userEvent.keyboard('{Escape}')
  await expect.element(second).not.toBeInTheDocument()
  // The first sheet has to be still open here, as its answer would stand in this list too.
  expect(answers).toEqual(['second'])
  await userEvent.keyboard('{Escape}')
  await expect.poll(() => answers).toEqual(['second', 'first'])
})

test('a screen fills a phone and is a dialog on a tablet', async () => {
  const screen = await render(<ModalHost />)
  // Higher than the dialog may become, so that the limit on its height shows.
  const content = () => <div style={{ height: 1000 }}>Details</div>
  expect(Modal.fullscreenForDevice(content, false)).toBeInstanceOf(FullScreenSheet)
  void showModal(Modal.fullscreenForDevice(content, true), { backgroundColor: 'rgb(1, 2, 3)' })
  const dialog = screen.getByRole('dialog')
  await expect.element(dialog).toHaveStyle({ background: 'rgb(1, 2, 3)' })
  const { offsetWidth, offsetHeight } = dialog.element() as HTMLElement
  // In a window 500 pixels wide and 400 high that makes 450 by 352, in a large one 600 by 400.
  expect([offsetWidth, offsetHeight]).toEqual([
    Math.min(600, Math.round(innerWidth * 0.9)),
    Math.min(400, innerHeight - 48),
  ])
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()

  // Limits that would make a dialog too wide and too low. A full-screen sheet has to ignore them
  // and fill the window exactly.
  const dialogConstraints = { minWidth: innerWidth + 200, maxHeight: 200 }
  void showModal(Modal.fullscreenForDevice(content, false), { dialogConstraints })
  await expect.element(dialog).toBeVisible()
  expect([dialog.element().clientWidth, dialog.element().clientHeight]).toEqual([innerWidth, innerHeight])
  await userEvent.keyboard('{Escape}')
})

test.each([
  [320, 568],
  [412, 915],
  [915, 412],
])('on %d × %d pixels a dialog is within the screen, whatever its limits', async (width, height) => {
  // The size of the viewport outlasts a test, so it is put back even when an expectation fails.
  const before = [innerWidth, innerHeight] as const
  await page.viewport(width, height)
  onTestFinished(() => page.viewport(...before))
  const screen = await render(<ModalHost />)
  // Each of the three screens is too narrow or too low for these least sizes, so the screen has to
  // win over them.
  const dialogConstraints = { minWidth: 600, minHeight: 600, maxHeight: 900 }
  const { close } = openModal(new Dialog(() => 'Rename'), { dialogConstraints })
  const dialog = screen.getByRole('dialog')
  await expect.element(dialog).toBeVisible()
  const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = dialog.element() as HTMLElement
  // Strictly more than 0 here and strictly less below: some room has to remain on all four sides.
  expect(Math.min(offsetLeft, offsetTop)).toBeGreaterThan(0)
  expect(offsetLeft + offsetWidth).toBeLessThan(width)
  expect(offsetTop + offsetHeight).toBeLessThan(height)
  close()
})

test('a page in a dialog names it and is as high as it', async () => {
  const screen = await render(<ModalHost />)
  const ignore = () => {}
  const prompt = <Prompt title="Rename" value="" onChange={ignore} onConfirm={ignore} onCancel={ignore} />
  const { close } = openModal(new Dialog(() => prompt), { dialogConstraints: { maxHeight: 200 } })
  const dialog = screen.getByRole('dialog', { name: 'Rename' })
  await expect.element(dialog).toBeVisible()
  const { clientHeight, scrollHeight } = dialog.element()
  // Equal heights mean that nothing overflows: the page fits itself into the 200 pixels and the
  // dialog has nothing to scroll.
  expect([clientHeight, scrollHeight]).toEqual([200, 200])
  close()
})

test('a confirmation has a title and actions', async () => {
  const screen = await render(<ModalHost />)
  // The content has no Title here. The name of the dialog comes from the title that CtaDialog is
  // given.
  const answer = showModal(
    new CtaDialog<boolean>({
      title: 'Delete project?',
      content: () => 'For good.',
      actions: (close) => (
        <button type="button" onClick={() => close(true)}>
          Delete
        </button>
      ),
    }),
  )
  await screen.getByRole('dialog', { name: 'Delete project?' }).getByRole('button').click()
  expect(await answer).toBe(true)
})

test('a progress sheet stays until its cancel button or its caller closes it', async () => {
  const screen = await render(<ModalHost />)
  // Hands its present value to whoever subscribes, so the bar stands at 0 before the first step is
  // reported.
  const progress = new BehaviorSubject(0)
  const show = () =>
    ProgressIndicatorArea.showAsModalBottomSheet({
      title: 'Changing tempo...',
      progress,
      // The button closes nothing by itself, it only calls this with the means to do so.
      onCancel: (close) => close(),
    })
  const bar = screen.getByRole('progressbar', { name: 'Changing tempo...' })

  const first = show()
  await expect.element(bar).toHaveAttribute('aria-valuenow', '0')
  progress.next(0.5)
  await expect.element(bar).toHaveAttribute('aria-valuenow', '0.5')
  // The three ways that dismiss an ordinary sheet, one after the other. The wait after them leaves
  // time for a closing that must not come.
  await userEvent.keyboard('{Escape}')
  await userEvent.click(document.body, { position: { x: 5, y: 5 }, force: true })
  await swipeDown(screen.getByRole('heading').element())
  await new Promise((resolve) => setTimeout(resolve, 300))
  await expect.element(bar).toBeVisible()
  await screen.getByRole('button', { name: 'Cancel' }).click()
  await first.closed
  await expect.element(bar).not.toBeInTheDocument()

  // The caller's way to close it. That it really goes is checked after the test, where no modal
  // may be left.
  show().close()
})

test('an open modal changes its language', async () => {
  const screen = await render(<ModalHost />)
  // The text is read inside the function. A string taken beforehand could not change while the
  // dialog is open.
  const { close } = openModal(new Dialog(() => t.common.cancel))
  await expect.element(screen.getByText('Cancel')).toBeVisible()
  await LocaleSettings.setLocale('sv')
  await expect.element(screen.getByText('Avbryt')).toBeVisible()
  // The language is shared as well, and other tests look for English names such as Cancel.
  await LocaleSettings.setLocale('en')
  close()
})

test('all modals can be closed at once, also those that nobody can dismiss', async () => {
  const screen = await render(<ModalHost />)
  const answers = []
  for (const name of ['First', 'Second']) {
    // The promises are gathered and not awaited, since neither is done before closeModals. Each
    // sheet is visible before the next one opens.
    answers.push(showModal(sheet(name), { isPersistent: true }))
    await expect.element(screen.getByRole('dialog', { name })).toBeVisible()
  }
  closeModals()
  expect(await Promise.all(answers)).toEqual([undefined, undefined])
  await expect.element(screen.getByRole('dialog')).not.toBeInTheDocument()
})
