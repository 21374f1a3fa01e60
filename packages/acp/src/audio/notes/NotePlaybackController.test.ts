/*
 * Starts and stops notes while the engine rejects the first call of each kind, and checks that the
 * caller still gets ids and no exception.
 */
import { Project } from '@quavella/qproject/project/Project'
import { expect, test, vi } from 'vitest'
import { createAudioStore } from '../../testing/audioStore.ts'
import { NotePlaybackController } from './NotePlaybackController.ts'

test('a note has its id at once, and the player hears of no engine error', async () => {
  const { slice, api } = await createAudioStore(Project.empty)
  const controller = slice.getController(NotePlaybackController) as NotePlaybackController
  const start = vi.spyOn(api, 'startNote').mockRejectedValueOnce(new Error('Busy'))
  const stop = vi.spyOn(api, 'stopNote').mockRejectedValueOnce(new Error('Busy'))

  // Neither start is awaited, so the ids can't depend on an answer from the engine.
  const [first, second] = [controller.startNote('t', 60, 0.7), controller.startNote('t', 64, 0.7)]
  expect(second).toBe(first + 1)
  controller.stopNote('t', first)
  expect(start.mock.calls).toMatchObject([
    [{ trackId: 't' }, first, 60, 0.7],
    [{ trackId: 't' }, second, 64, 0.7],
  ])
  // No stop type was passed, so this is the default.
  expect(stop.mock.calls).toMatchObject([[{ trackId: 't' }, first, 'RELEASE']])
})
