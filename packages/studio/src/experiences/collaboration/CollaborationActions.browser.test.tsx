/*
 * Opens the invite dialog in a real browser page and presses its share button twice, once with a
 * link to share and once with a failing service.
 */
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { CollaboratorSlice } from '../../creator/collaboration/CollaboratorState.ts'
import { ModalHost } from '../../mechanisms/modal/ModalHost.tsx'
import { CollaborationActions } from './CollaborationActions.tsx'

test('whoever shares the link of a song hears when it was copied, or why there is none', async () => {
  const { store } = await createHistoryStore(new CollaboratorSlice())
  const link = 'https://www.quavella.test/join/1'
  // The first press gets the link and the second a rejection, so the order of the clicks below
  // matters.
  const publicInvite = vi.fn().mockResolvedValueOnce(link).mockRejectedValueOnce(new Error('No rights'))
  const messages: string[] = []
  const needs = {
    store,
    inviteService: { publicInvite },
    shareService: { shareUri: async () => 'copied' },
    snackBarService: {
      // Both ways of showing a message write to the same list, so the test does not depend on
      // which one is used.
      showSnackBar: async (message: string) => void messages.push(message),
      showSnackBarAndReportError: (message: string) => void messages.push(message),
    },
  } as unknown as ConstructorParameters<typeof CollaborationActions>[0]
  const screen = await render(<ModalHost />)
  // Not awaited, because the test still has to press the button in the dialog.
  void new CollaborationActions(needs).openInvite()
  const share = screen.getByRole('button', { name: /^Share collaboration link/ })
  await share.click()
  await expect.poll(() => messages).toEqual([`Copied "${link}"`])
  await share.click()
  // The second entry is missing until the rejection has been handled, so the check is repeated
  // until it is there.
  await expect.poll(() => messages[1]).toContain('unexpected error')
})
