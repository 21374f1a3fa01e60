/*
 * Renames a song through the real prompt, with a service that fails once. It checks that names
 * nobody could see are refused, that a long one is cut, and that the song and the service end up
 * with the same title.
 */
import { longestLine } from '@quavella/qv_api_client/contract/fields'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { openSong } from '../../testing/studioStore.ts'
import { ModalHost } from '../../ui/modal/ModalHost.tsx'
import { ProjectActions } from './ProjectActions.tsx'

test('a song has one name for all, which one can see', async () => {
  const { store, audioController, project } = await openSong()
  // Only the first call fails, so the second press on the same button gets through.
  const renameProject = vi.fn().mockRejectedValueOnce(new Error('Offline'))
  const showSnackBarAndReportError = vi.fn()
  const actions = new ProjectActions({
    store,
    audioController,
    deviceService: { isTablet: false },
    projectListService: { renameProject, refreshFolderSearchSkeletons: vi.fn() },
    snackBarService: { showSnackBarAndReportError },
  } as unknown as ConstructorParameters<typeof ProjectActions>[0])
  const screen = await render(<ModalHost />)
  // Not awaited, since the prompt still has to be filled in.
  void actions.rename()
  const [field, done] = [screen.getByRole('textbox'), screen.getByRole('button', { name: 'Done' })]
  // The last one has characters, but none that shows.
  for (const unseen of ['', '   ', '\u202e\u200b']) {
    await field.fill(unseen)
    await expect.element(done).toBeDisabled()
  }
  // The leading space counts towards the limit before it is dropped. With a limit of 10, the space
  // and nine letters would be kept, and nine letters remain.
  await field.fill(` ${'y'.repeat(3 * longestLine)}`)
  await done.click()
  await expect.poll(() => showSnackBarAndReportError.mock.calls.length).toBe(1)
  // It is safe on the device, though the service doesn't know it yet.
  expect(project().title).toBe('y'.repeat(longestLine - 1))

  // The prompt is still open after the failure and still holds the name, so pressing again is
  // enough.
  await done.click()
  await expect.element(field).not.toBeInTheDocument()
  const title = 'y'.repeat(longestLine - 1)
  expect([renameProject.mock.lastCall, project().title]).toEqual([[project().id, title], title])
})
