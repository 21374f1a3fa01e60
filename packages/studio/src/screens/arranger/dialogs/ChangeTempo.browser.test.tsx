import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { t } from '../../../i18n/strings.ts'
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
  onTestFinished(() => close())
  const edge = (element: Element) => element.getBoundingClientRect().bottom
  const last = screen.getByText(t.studio.adjustAudioTempo)
  const dialog = screen.getByRole('dialog')
  await expect.poll(() => dialog.element().getAnimations().length).toBe(0)
  // The row is higher than its text.
  expect(edge(dialog.element()) - edge(last.element())).toBeGreaterThanOrEqual(28)
  expect(dialog.element().scrollHeight).toBe(dialog.element().clientHeight)
})
