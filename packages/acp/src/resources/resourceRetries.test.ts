/*
 * Checks the download retry of notes by running a scripted task through a real `TaskOrchestrator`
 * on fake timers, so that minutes of waiting pass at once.
 */
import { OfflineException } from '@quavella/qapirequest/RemoteException'
import { TaskOrchestrator } from '@quavella/qutils/TaskOrchestrator'
import { expect, onTestFinished, test, vi } from 'vitest'
import { noteDataRetry } from './resourceRetries.ts'

const offline = new OfflineException({ message: '', uri: '/notes', statusCode: 0 })

/** Runs a download that meets these failures one after the other; answers its outcome and how often it ran. */
async function download(failures: readonly Error[]) {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const begun = Date.now()
  let runs = 0
  const run = async () => {
    const failure = failures[runs++]
    if (failure) throw failure
    return 'notes'
  }
  const answer = new TaskOrchestrator(1).run({ id: 'notes', run }, { retry: noteDataRetry.download })
  // The handler is attached before the timers run, otherwise a failure in between would count as
  // an unhandled rejection.
  const outcome = answer.catch((error: Error) => error.message)
  await vi.runAllTimersAsync()
  return { outcome: await outcome, runs, seconds: (Date.now() - begun) / 1000 }
}

test('a download that has no connection waits for one, and asks seldom', async () => {
  // Forty offline failures exceed the limit of 30 retries, yet the ordinary failure after them is
  // still retried.
  const { outcome, seconds } = await download([...Array(40).fill(offline), new Error('Late')])
  expect(outcome).toBe('notes')
  expect(seconds).toBeGreaterThan(150)
  // The first run and 30 retries make 31.
  expect(await download(Array(99).fill(new Error('Broken')))).toMatchObject({ outcome: 'Broken', runs: 31 })
})
