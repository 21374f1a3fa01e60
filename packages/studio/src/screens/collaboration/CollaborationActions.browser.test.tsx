/*
 * Checks in a real browser what somebody sees who shares a song, and in which order the faces
 * beside its title lie. The first test drives `CollaborationActions` through its sheets with
 * services that answer by script, and gathers in one list what the snack bar is told. The second
 * fills a store with five people, two of them present, and reads the pile that `Collaborators`
 * draws.
 */
import { SyncState } from '@quavella/acp/sync/SyncState'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { Slice } from '@quavella/freedux/Slice'
import { user1 } from '@quavella/qv_api_client/users/User1'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { CollaboratorSlice, SetCollaborators } from '../../song/collaboration/CollaboratorState.ts'
import { ModalHost } from '../../ui/modal/ModalHost.tsx'
import { StoreContext } from '../../ui/store/useSubState.ts'
import { CollaborationActions } from './CollaborationActions.tsx'
import { Collaborators } from './Collaborators.tsx'

test('whoever shares the link of a song hears when it was copied, can copy it by hand, or hears why there is none', async () => {
  const { store } = await createHistoryStore(new CollaboratorSlice())
  const link = 'https://www.quavella.test/join/1'
  const publicInvite = vi.fn().mockResolvedValue(link)
  // The first press hears 'copied', the second 'refused'. The third does not come this far, as
  // `publicInvite` fails before it.
  const shareUri = vi.fn().mockResolvedValueOnce('copied').mockResolvedValueOnce('refused')
  const messages: string[] = []
  const needs = {
    store,
    inviteService: { publicInvite },
    shareService: { shareUri },
    snackBarService: {
      showSnackBar: async (message: string) => void messages.push(message),
      showSnackBarAndReportError: (message: string) => void messages.push(message),
    },
  } as unknown as ConstructorParameters<typeof CollaborationActions>[0]
  const screen = await render(<ModalHost />)
  void new CollaborationActions(needs).openInvite()
  // Only the start of the name is matched, since the row has a subtitle after its title.
  const share = screen.getByRole('button', { name: /^Share collaboration link/ })
  await share.click()
  await expect.poll(() => messages).toEqual(['Link copied'])

  await share.click()
  const field = screen.getByRole('textbox', { name: 'Share collaboration link' })
  await expect.element(field).toHaveFocus()
  await expect.poll(() => getSelection()?.toString()).toBe(link)
  // Still the one message of the first press: a refusal opens the field and says nothing in the
  // snack bar.
  expect(messages).toHaveLength(1)
  // Closes the sheet with the field, so that the row below it can be pressed again.
  await userEvent.keyboard('{Escape}')

  publicInvite.mockRejectedValueOnce(new Error('No rights'))
  await share.click()
  await expect.poll(() => messages[1]).toContain('unexpected error')
})

class TwoPresent extends Slice {
  /**
   * Ids of present users are strings. With the index as user id, '2' and '4' are Cid and Eve.
   */
  override readonly subStates = [new SyncState({ presentUserIds: new Set(['2', '4']), isCutOff: false })]
}

test('the faces beside the title are those who are there, before those who are away', async () => {
  const { store } = await createHistoryStore(new CollaboratorSlice(), new TwoPresent())
  const people = ['Ada', 'Bob', 'Cid', 'Dee', 'Eve'].map((fullName, id) => ({
    user: user1.read({ id, fullName, profileIcon: '' }),
    roles: '',
  }))
  await store.perform(new SetCollaborators(people))
  const screen = await render(
    <StoreContext value={store}>
      <Collaborators actions={{} as CollaborationActions} />
    </StoreContext>,
  )
  // The first one lies on top.
  await expect.poll(() => screen.getByTestId('avatar-pile-button').element().textContent).toBe('AEC')
})
