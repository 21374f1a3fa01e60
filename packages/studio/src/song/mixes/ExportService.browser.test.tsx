/*
 * Follows an export in the browser from the press on the MP3 row to the shared file or the message
 * about a failure. The tests go through exportSong, which builds the service on stubs and returns
 * once the store says that an export is under way. They steer it by what the stubs answer about
 * sending, mix status and orders, and then watch the spies for sharing and messages.
 */
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { NotFoundException } from '@quavella/qapirequest/ApiException'
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { t } from '../../i18n/strings.ts'
import { ModalHost } from '../../ui/modal/ModalHost.tsx'
import { ExportService } from './ExportService.tsx'
import { ExportSlice, ExportState } from './ExportState.ts'

const mix = new File([], 'Song.mp3')

/** Exports a song as MP3, with a service that answers as it is told. */
async function exportSong(answers: {
  readonly getProject1: () => Promise<{ readonly mixStatus: string }>
  readonly orderLatestVersion?: () => Promise<void>
  readonly isSending?: () => boolean
}) {
  const { store } = await createHistoryStore(new ExportSlice())
  const shareXFiles = vi.fn()
  const showSnackBarAndReportError = vi.fn()
  const { getProject1, orderLatestVersion, isSending = () => false } = answers
  // The cast allows for stubbing just a part of the needs. Without an orderLatestVersion in the
  // answers there is nothing to order with, so such tests report a mix that is ready.
  const needs = {
    audioEngineService: { store, getController: () => ({ isSending }) },
    defaultSnapshotApi: { orderLatestVersion },
    projectApi: { getProject1 },
    shareService: { shareXFiles },
    snackBarService: { showLastingSnackBar: async () => () => {}, showSnackBarAndReportError },
    streamClient: { downloadMix: async () => mix },
  } as unknown as ConstructorParameters<typeof ExportService>[0]
  const screen = await render(<ModalHost />)
  // Not awaited, because the sheet still has to be pressed and the tests act while the export
  // runs.
  void new ExportService(needs).showExportSheet('song')
  await screen.getByRole('button', { name: /MP3/ }).click()
  const isExporting = () => store.get(ExportState).isExporting
  // The export must last long enough to be seen here, so the first answers of a test should not
  // let it finish at once.
  await expect.poll(isExporting).toBe(true)
  return { isExporting, shareXFiles, showSnackBarAndReportError }
}

test('an export waits until the service has what was just sung', async () => {
  const sending = new Set(['song'])
  const getProject1 = vi.fn().mockResolvedValue({ mixStatus: 'ready' })
  const { isExporting, shareXFiles } = await exportSong({ getProject1, isSending: () => sending.has('song') })
  // Leaves time for a status request that should not happen while the song is still being sent.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(getProject1).not.toHaveBeenCalled()
  sending.clear()
  await expect.poll(() => shareXFiles).toHaveBeenCalledWith([mix])
  await expect.poll(isExporting).toBe(false)
})

// The last two columns list calls, each as an array of arguments: [[[mix]]] is one call with one
// argument, the list [mix]. The failure hits only the first status request, so after a 503 the
// second one finds the mix ready.
test.each([
  ['goes on when the service is busy for a moment', 503, [[[mix]]], []],
  ['says at once that there is no network', 0, [], [[t.app.errorNoNetworkMessage]]],
])('an export that has just begun %s', async (_, statusCode, shared, messages) => {
  const failure = new OfflineException({ message: '', uri: '', statusCode })
  const getProject1 = vi.fn().mockResolvedValue({ mixStatus: 'ready' }).mockRejectedValueOnce(failure)
  // For a moment, in which the test sees that it has begun.
  const isSending = vi.fn(() => false).mockReturnValueOnce(true)
  const { isExporting, shareXFiles, showSnackBarAndReportError } = await exportSong({
    getProject1,
    isSending,
  })
  await expect.poll(isExporting).toBe(false)
  expect(shareXFiles.mock.calls).toEqual(shared)
  expect(showSnackBarAndReportError.mock.calls.map(([message]) => [message])).toEqual(messages)
})

const refused = new Error('The service is busy')

test('an export ends when the song is deleted while it is mixed', async () => {
  const gone = new NotFoundException({ message: '', uri: '', statusCode: 404 })
  // The first answer leads to an order for a mix; all later ones say that the song is gone.
  const getProject1 = vi.fn().mockRejectedValue(gone).mockResolvedValueOnce({ mixStatus: 'none' })
  const { isExporting, showSnackBarAndReportError } = await exportSong({
    getProject1,
    orderLatestVersion: async () => {},
  })
  await expect.poll(isExporting).toBe(false)
  expect(showSnackBarAndReportError).toHaveBeenCalledWith(t.organizer.exportFailed, gone)
})

// Each result belongs to one order: an error is thrown, 'none' leaves the song without a mix, and
// undefined makes the mix ready.
test.each([
  ['is refused once', [refused, undefined], [mix]],
  ['leads to nothing once', ['none', undefined], [mix]],
  ['is refused twice', [refused, refused], undefined],
] as const)('an order for a mix that %s is given twice at most', async (_, results, shared) => {
  let mixStatus = 'none'
  let orders = 0
  const { isExporting, shareXFiles, showSnackBarAndReportError } = await exportSong({
    getProject1: async () => ({ mixStatus }),
    async orderLatestVersion() {
      const result = results[orders++]
      if (result instanceof Error) throw result
      mixStatus = result ?? 'ready'
    },
  })
  await expect.poll(isExporting).toBe(false)
  // Counted on its own, since a third order would read undefined past the end of the results and
  // simply succeed.
  expect(orders).toBe(2)
  expect(shareXFiles.mock.calls).toEqual(shared ? [[shared]] : [])
  expect(showSnackBarAndReportError.mock.calls).toEqual(shared ? [] : [[t.organizer.exportFailed, refused]])
})
