/*
 * Checks the order in which `EngineDevice` pauses, resumes and suspends the engine when visits
 * overlap. The fake engine writes down each call and holds `resume` until the test opens the
 * device.
 */
import { expect, test, vi } from 'vitest'
import { connectForTest } from '../../testing/listening.ts'
import { EngineDevice } from './EngineDevice.ts'

/** Tells what the engine is asked for; the device opens when it is let. */
function openStudio() {
  // All resumes share this promise: once it is resolved, later ones finish without delay.
  const opened = Promise.withResolvers<void>()
  const calls: string[] = []
  const audioController = {
    pause: async () => void calls.push('pause'),
    suspend: async () => void calls.push('suspend'),
    resume: () => {
      calls.push('resume')
      return opened.promise
    },
  }
  const snackBarService = { showSnackBarAndReportError: vi.fn() }
  // Each visit has a new `EngineDevice`, so visits know of each other only through its static
  // fields.
  const visit = () => connectForTest(new EngineDevice({ audioController, snackBarService }))
  return { calls, visit, open: opened.resolve }
}

test('a song that is left stops at once, also while the device still opens', async () => {
  const { calls, visit, open } = openStudio()
  const leave = visit()
  await expect.poll(() => calls).toEqual(['resume'])
  leave()
  // Not polled, because the pause is called before `leave` returns. The suspend still waits for
  // the device to open.
  expect(calls).toEqual(['resume', 'pause'])
  open()
  await expect.poll(() => calls).toEqual(['resume', 'pause', 'suspend'])
})

test('whoever comes back before the device has been given back keeps it', async () => {
  const { calls, visit, open } = openStudio()
  const leave = visit()
  await expect.poll(() => calls).toEqual(['resume'])
  leave()
  const leaveAgain = visit()
  open()
  // The first visit's suspend is missing: when its turn came, the second visit already wanted the
  // device.
  await expect.poll(() => calls).toEqual(['resume', 'pause', 'resume'])
  leaveAgain()
  await expect.poll(() => calls.at(-1)).toBe('suspend')
})
