/*
 * Checks the tempo dialog in a real browser, for its layout and for its touch handling. The first
 * test opens it as a modal at several screen sizes and measures whether all of it fits. The second
 * renders it alone, swipes the ruler and taps "Done" right away, to see which tempo is handed out.
 */
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { t } from '../../../i18n/strings.ts'
import { fingers, middleOf, swipe } from '../../../testing/fingers.ts'
import { Modal } from '../../../ui/modal/Modal.ts'
import { ModalHost } from '../../../ui/modal/ModalHost.tsx'
import { openModal } from '../../../ui/modal/showModal.ts'
import { ChangeTempo } from './ChangeTempo.tsx'

test.each<[string, number, number, isDialog: boolean]>([
  ['a phone', 390, 844, false],
  ['a phone on its side', 667, 340, false],
  ['a phone as fine as a tablet', 390, 844, true],
  ['a tablet', 1024, 768, true],
])('all of it is in sight on %s', async (_, width, height, isDialog) => {
  await page.viewport(width, height)
  const screen = await render(<ModalHost />)
  const content = (close: () => void) => <ChangeTempo songBpm={92} onClose={close} onDone={async () => {}} />
  const { close } = openModal(Modal.fullscreenForDevice<void>(content, isDialog))
  // The modal outlives the test otherwise, and the next size would find two dialogs.
  onTestFinished(() => close())
  const edge = (element: Element) => element.getBoundingClientRect().bottom
  const last = screen.getByText(t.studio.adjustAudioTempo)
  const dialog = screen.getByRole('dialog')
  // While the dialog still moves in, its edges can't be measured reliably.
  await expect.poll(() => dialog.element().getAnimations().length).toBe(0)
  // The row is higher than its text.
  expect(edge(dialog.element()) - edge(last.element())).toBeGreaterThanOrEqual(28)
  // Equal heights mean that nothing is hidden behind scrolling.
  expect(dialog.element().scrollHeight).toBe(dialog.element().clientHeight)
})

test('"Done" takes the tempo that a quick swipe of the ruler leads to', async () => {
  await page.viewport(390, 844)
  const done: number[] = []
  const take = async (bpm: number) => void done.push(bpm)
  const screen = await render(<ChangeTempo songBpm={60} onClose={() => {}} onDone={take} />)
  const ruler = screen.getByRole('slider')
  const [x, y] = middleOf(ruler.element())
  const button = middleOf(screen.getByText(t.studio.done).element())
  // 100 pixels to the left, which raises the tempo.
  await swipe([60, 45, 20, -10, -40].map((way) => [x + way, y]))
  // The tempo at the end of the swipe, before the ruler has run on to where the momentum takes it.
  const passed = Number(ruler.element().getAttribute('aria-valuenow'))
  // One finger on the button and then none make a tap, without waiting for the ruler to come to
  // rest.
  await fingers(button)
  await fingers()
  await expect.poll(() => done).toHaveLength(1)
  // Well past the tempo at the lift, so "Done" took the ruler's goal and not the value it was just
  // passing.
  expect(done[0]).toBeGreaterThan(passed + 5)
  // Time enough for a ruler that still runs to move on: it has to rest on the very tempo that was
  // handed out.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  await expect.element(ruler).toHaveAttribute('aria-valuenow', String(done[0]))
})
