/*
 * The tests drive a service with a fake studio and read what comes of it from the page. The
 * service puts a message into the messenger, the host draws it, and the bar's place, stacking and
 * text are looked up in the DOM. A host has to be rendered before a message is shown, since the
 * service drops and reports a message while no host has subscribed. Places and texts are polled,
 * because rendering and animations take time.
 */
import { Log } from '@quavella/qlogger/Log'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { DynamicSizeSheet } from '../modal/Modal.ts'
import { ModalHost } from '../modal/ModalHost.tsx'
import { openModal } from '../modal/showModal.ts'
import { SnackBarHost } from './SnackBarHost.tsx'
import { SnackBarMessenger } from './SnackBarMessenger.ts'
import { SnackBarService, type SnackBarStudio } from './SnackBarService.tsx'

/**
 * Edits are undone from the end of the array, and with none left `undo` answers undefined, which
 * the service takes as nothing to undo. Each call makes its own messenger, so a host of one test
 * does not count for another.
 */
function setUp({ footers = [], edits = [] }: { footers?: number[]; edits?: string[] } = {}) {
  const studio: SnackBarStudio = {
    studioEditors: footers.map((footerHeight) => ({ footerHeight })),
    undo: async () => edits.pop(),
  }
  const errors = { reportException: vi.fn(), reportMessage: vi.fn() }
  const messenger = new SnackBarMessenger()
  return { errors, messenger, service: new SnackBarService(async () => studio, errors, messenger) }
}

const heightAboveBottom = (element: Element) => innerHeight - element.getBoundingClientRect().bottom

// The last editor in the list decides: [0, 80] gives 80 + 8 = 88, and [80, 0] gives 0 + 8 = 8.
// Without an editor the margin is a fixed 136.
test.each([
  ['no editor', [], 136],
  ['the jam editor opened first', [0, 80], 88],
  ['another editor opened first', [80, 0], 8],
])('with %s it stands clear of the studio', async (_, footers, margin) => {
  const { service, messenger } = setUp({ footers })
  const screen = await render(<SnackBarHost messenger={messenger} />)
  await service.showSnackBar('Copied')
  const bar = screen.getByText('Copied').element().parentElement as Element
  await expect.poll(() => heightAboveBottom(bar)).toBe(margin)
})

// A rejected studio only costs the margin, which falls back to the 136 of no editor.
test('it also shows when the studio can not be loaded', async () => {
  const messenger = new SnackBarMessenger()
  const errors = { reportException: vi.fn(), reportMessage: vi.fn() }
  const screen = await render(<SnackBarHost messenger={messenger} />)
  await new SnackBarService(() => Promise.reject(new Error('No network')), errors, messenger).showSnackBar(
    'Offline',
  )
  await expect.element(screen.getByText('Offline')).toBeVisible()
})

test('a new message replaces the one before, and leaves after its time', async () => {
  const { service, messenger, errors } = setUp()
  const screen = await render(<SnackBarHost messenger={messenger} />)
  // Seven days still fit the 32-bit delay of `setTimeout`, which ends near 24.8 days; a longer one
  // would fire at once.
  await service.showSnackBar('Preparing', {
    duration: 604_800_000,
    trailing: <button type="button">Hide</button>,
  })
  const text = () => screen.getByRole('status').element().textContent
  await expect.poll(text).toBe('PreparingHide')
  await service.showSnackBar('Ready', { duration: 100 })
  await expect.poll(text).toBe('Ready')
  await expect.poll(text).toBe('')

  const error = new Error('No network')
  service.showSnackBarAndReportError('Import failed', error)
  await expect.element(screen.getByText('Import failed')).toBeVisible()
  expect(errors.reportException).toHaveBeenCalledWith(error, 'Import failed')
  service.hideCurrentSnackBar()
  await expect.element(screen.getByText('Import failed')).not.toBeInTheDocument()
})

test('a message shows above the sheet in which something failed, and below one that opens later', async () => {
  const { service, messenger } = setUp()
  const screen = await render(
    <>
      <SnackBarHost messenger={messenger} />
      <ModalHost />
    </>,
  )
  const sheet = () => openModal(new DynamicSizeSheet<void>(() => <div style={{ height: 300 }} />))
  const isOnTop = (text: string) => {
    const bar = screen.getByText(text).element()
    const { x, y } = bar.getBoundingClientRect()
    return bar.contains(document.elementFromPoint(x + 1, y + 1))
  }
  const { close } = sheet()
  const edge = () => screen.getByRole('dialog').element().getBoundingClientRect().top
  // The bar measures the sheet once, when it mounts, so the sheet must have reached its place
  // first. With room above the sheet, the margin becomes 300 + 12 = 312 instead of 12.
  await expect.poll(edge).toBe(innerHeight - 300)
  await service.showSnackBar('Failed', { duration: 60_000, bottomMargin: 12 })
  await expect.poll(() => isOnTop('Failed')).toBe(true)
  // What the sheet offers can still be pressed.
  expect(screen.getByText('Failed').element().getBoundingClientRect().bottom).toBeLessThan(edge())
  close()
  // A new id mounts a new bar, which asks again whether a modal is open. It keeps that answer
  // while it is drawn, so the later sheet covers it.
  await service.showSnackBar('Preparing', { duration: 60_000, bottomMargin: 12 })
  await expect.poll(() => isOnTop('Preparing')).toBe(true)
  const later = sheet()
  await expect.poll(() => isOnTop('Preparing')).toBe(false)
  later.close()
})

test('undoes the last edit once and says what came of it', async () => {
  const edits = ['Undo: Add track', 'Undo: Delete region']
  const { service, messenger } = setUp({ edits })
  const screen = await render(<SnackBarHost messenger={messenger} />)
  await service.showSnackBarWithUndo('Removed region')
  // The second click must not undo again: it would take 'Undo: Add track' as well and leave the
  // list empty.
  await screen.getByTestId('snackbar-undo').dblClick()
  await expect.element(screen.getByText('Undo: Delete region')).toBeVisible()
  expect(edits).toEqual(['Undo: Add track'])
})

test('keeps its message when there is nothing to undo', async () => {
  const { service, messenger } = setUp()
  const screen = await render(<SnackBarHost messenger={messenger} />)
  await service.showSnackBarWithUndo('Removed region')
  await screen.getByTestId('snackbar-undo').click()
  // Gives a wrong hide time to happen, yet stays far below the 4000 ms after which the message
  // leaves anyway.
  await new Promise((resolve) => setTimeout(resolve, 100))
  await expect.element(screen.getByText('Removed region')).toBeVisible()
})

test('reports a message that nothing can show', async () => {
  const { service, errors } = setUp()
  await service.showSnackBar('Copied')
  await service.showSnackBarWithUndo('Removed')
  const reports = [
    'Cannot show snackbar message Copied without resolvable Scaffold.',
    'Cannot show undoable snackbar message Removed without resolvable Scaffold.',
  ]
  // The mock keeps each call as an array of its arguments, hence the wrapping.
  expect(errors.reportMessage.mock.calls).toEqual(reports.map((report) => [report]))
  for (const report of reports) expect(Log.history.join()).toContain(report)
})
