/*
 * Checks in a real browser that keyboard focus moves between the undo and redo buttons once one of
 * them runs out of steps. It renders the container with real actions on a test song, so each key
 * press goes through the store and back into the buttons.
 */
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { SetTrackName } from '@quavella/acp/project_management/commands/trackCommands'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { openSong } from '../../../testing/studioStore.ts'
import { StoreContext } from '../../../ui/store/useSubState.ts'
import { TransportActions } from './TransportActions.ts'
import { TransportControlsContainer } from './TransportControls.tsx'

test('the focus goes to the way back when there is nothing more to undo, or to redo', async () => {
  const { store, audioController } = await openSong({ keys: {} })
  await store.perform(new SetTrackName({ trackId: 'keys', name: 'Organ' }), 'persist', 'Rename track')
  const actions = new TransportActions({
    store,
    audioController,
    showMessage: () => {},
    position: () => 0,
    moveTo: async () => {},
  })
  const screen = await render(
    <StoreContext value={store}>
      <TransportControlsContainer actions={actions} isPlaying={false} togglePlay={() => {}} />
    </StoreContext>,
  )
  const [undo, redo] = [screen.getByTestId('undo-button'), screen.getByTestId('redo-button')]
  ;(undo.element() as HTMLElement).focus()
  const steps = () => store.get(HistoryState)
  const press = async (stack: 'undoStack' | 'redoStack') => {
    // Enter goes to whatever has the focus, so the button must keep it while steps remain. Undoing
    // is asynchronous: each round waits until the stack has shrunk, from two entries to 1 and then
    // 0, before the next press.
    for (let left = steps()[stack].length - 1; left >= 0; left--) {
      await userEvent.keyboard('{Enter}')
      await expect.poll(() => steps()[stack].length).toBe(left)
    }
  }
  await press('undoStack')
  await expect.element(redo).toHaveFocus()
  await press('redoStack')
  await expect.element(undo).toHaveFocus()
})
