import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { ModalHost } from '../../ui/modal/ModalHost.tsx'
import { ExportService } from './ExportService.tsx'
import { ExportSlice, ExportState } from './ExportState.ts'

test('an export waits until the service has what was just sung', async () => {
  const { store } = await createHistoryStore(new ExportSlice())
  const sending = new Set(['song'])
  const mix = new File([], 'Song.mp3')
  const getProject1 = vi.fn().mockResolvedValue({ mixStatus: 'ready' })
  const shareXFiles = vi.fn()
  const needs = {
    audioEngineService: {
      store,
      getController: () => ({ isSending: (id: string) => sending.has(id) }),
    },
    projectApi: { getProject1 },
    shareService: { shareXFiles },
    snackBarService: { showLastingSnackBar: async () => () => {} },
    streamClient: { downloadMix: async () => mix },
  } as unknown as ConstructorParameters<typeof ExportService>[0]
  const screen = await render(<ModalHost />)
  void new ExportService(needs).showExportSheet('song')
  await screen.getByRole('button', { name: /MP3/ }).click()
  const isExporting = () => store.rootStateStream.value.get(ExportState).isExporting
  await expect.poll(isExporting).toBe(true)
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect(getProject1).not.toHaveBeenCalled()
  sending.clear()
  await vi.waitFor(() => expect(shareXFiles).toHaveBeenCalledWith([mix]), 5000)
  await expect.poll(isExporting).toBe(false)
})
