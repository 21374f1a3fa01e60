/*
 * Runs ProjectListActions in a browser against mocked services, with a ModalHost wherever an
 * action opens a dialog. Each test mocks only the services its path should reach, so an action
 * that begins to use another one fails here until it is added. The cases are a song that opens
 * after the user has left the list, a rename that fails once and then works, and an invite that
 * the server no longer knows.
 */
import { NotFoundException } from '@quavella/qapirequest/ApiException'
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { ModalHost } from '../../../ui/modal/ModalHost.tsx'
import { type ProjectListActionNeeds, ProjectListActions } from './ProjectListActions.ts'

/**
 * Shared by all the tests and not reset between them. Those that count refreshes or leave the list
 * spread it and replace that one member.
 */
const place = { push: vi.fn(), folderId: undefined, refresh: vi.fn(), isShown: () => true }

test('a song that takes long to open stays closed for whoever has gone elsewhere', async () => {
  const projectHasRegionDiscussions = vi.fn().mockResolvedValue(false)
  const services = {
    discussionService: { projectHasRegionDiscussions },
    playlistPlaybackService: { stopPlayback: vi.fn() },
  } as unknown as ProjectListActionNeeds
  const song = { id: 'song', title: 'Untitled', lastUpdated: new Date() }
  // The list counts as left from the start, but open looks at that only after it has asked about
  // discussions. Hence that call is expected and the push is not.
  await new ProjectListActions(services, { ...place, isShown: () => false }).open(song)
  expect(projectHasRegionDiscussions).toHaveBeenCalledWith('song')
  expect(place.push).not.toHaveBeenCalled()
  // Uses the same push mock, so this has to come after the check that it wasn't called.
  await new ProjectListActions(services, place).open(song)
  expect(place.push).toHaveBeenCalledWith('/studio', { projectId: 'song' })
})

test('whoever renames a project without a network is told, keeps what was typed, and can try again', async () => {
  const offline = new OfflineException({ message: '', uri: '/api/projects', statusCode: 0 })
  // Only the first call rejects. The second returns undefined, which counts as a success because
  // nothing looks at the result.
  const renameProject = vi.fn().mockRejectedValueOnce(offline)
  const showSnackBarAndReportError = vi.fn()
  const services = {
    deviceService: { isTablet: false },
    projectListService: { renameFromOutside: renameProject },
    snackBarService: { showSnackBarAndReportError },
  } as unknown as ProjectListActionNeeds
  const refresh = vi.fn()
  const actions = new ProjectListActions(services, { ...place, refresh })

  const screen = await render(<ModalHost />)
  actions.rename({ id: 'song', title: 'Untitled', lastUpdated: new Date() })
  const field = screen.getByRole('textbox')
  await field.fill('Paper Boats')
  await screen.getByRole('button', { name: 'Done' }).click()
  // The click resolves before the rejection has been dealt with, so the message is waited for.
  await expect
    .poll(() => showSnackBarAndReportError)
    .toHaveBeenCalledWith(expect.stringContaining('No internet'), offline)
  await expect.element(field).toHaveValue('Paper Boats')
  // The refresh comes after the work in change, so a rename that was refused never gets that far.
  expect(refresh).not.toHaveBeenCalled()

  // The same dialog is used again, without typing anew. This time it closes, which shows that it
  // waits for a true from the action.
  await screen.getByRole('button', { name: 'Done' }).click()
  await expect.element(field).not.toBeInTheDocument()
  expect(renameProject).toHaveBeenLastCalledWith('song', 'Paper Boats')
  expect(refresh).toHaveBeenCalledOnce()
})

test.each(['Accept', 'Decline'])(
  'an invite that was answered on another device goes from the list: %s',
  async (answer) => {
    const gone = new NotFoundException({ message: '', uri: '/api/projectinvite', statusCode: 404 })
    // One mock stands for both requests, so the same test body serves either button. No tracking
    // service is needed, as answerInvite returns before it logs.
    const refuse = vi.fn().mockRejectedValue(gone)
    const showSnackBarAndReportError = vi.fn()
    const services = {
      inviteService: { acceptInvite: refuse, declineInvite: refuse },
      snackBarService: { showSnackBarAndReportError },
    } as unknown as ProjectListActionNeeds
    const refresh = vi.fn()
    const inviter = { id: 1, fullName: 'Ada', profileIcon: '' }
    const screen = await render(<ModalHost />)
    const project = { id: 'song', title: 'Song', mixDuration: undefined, streamUrl: undefined }
    const invite = { id: 1, created: new Date(), inviter, project }
    new ProjectListActions(services, { ...place, refresh }).answer(invite)
    await screen.getByRole('button', { name: answer }).click()
    // Accepting normally opens the song; here the refusal leads to the refresh instead. Declining
    // refreshes in either case.
    await expect.poll(() => refresh).toHaveBeenCalledOnce()
    // The message comes from answerInvite alone. A second one would mean that the action told the
    // failure again.
    expect(showSnackBarAndReportError).toHaveBeenCalledOnce()
  },
)
