import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { ProjectWorkers, urgency } from './ProjectWorkers.ts'

/** Writes down who has had a turn. */
const script = new URL(
  `data:text/javascript,${encodeURIComponent(`
    import { appendFileSync } from 'node:fs'
    import { workerData } from 'node:worker_threads'
    appendFileSync(workerData.dataFolder + '/turns', workerData.projectId + ' ')
  `)}`,
)

function startWorkers(most: number, kept: number) {
  const folder = mkdtempSync(join(tmpdir(), 'quavella-'))
  const workers = new ProjectWorkers(folder, { result: 'turn', script, most, kept })
  onTestFinished(async () => {
    await workers.close()
    rmSync(folder, { recursive: true })
  })
  return { workers, turns: () => readFileSync(join(folder, 'turns'), 'utf8').split(' ').slice(0, -1) }
}

test('those come first that somebody waits for, in the order in which they were asked for', async () => {
  const { workers, turns } = startWorkers(1, 0)
  for (const id of ['first', 'left', 'seen', 'exported', 'wanted']) workers.request(id)
  workers.request('seen', urgency.missed)
  expect(workers.hasten('exported', urgency.awaited)).toBe(true)
  workers.request('wanted', urgency.awaited)
  workers.request('exported')
  expect(workers.hasten('other', urgency.awaited)).toBe(false)
  await expect.poll(() => workers.isAtWork('left')).toBe(false)
  expect(turns()).toEqual(['first', 'exported', 'wanted', 'seen', 'left'])
})

test('work that nobody waits for leaves a turn free', async () => {
  const { workers, turns } = startWorkers(2, 1)
  for (const id of ['first', 'left']) workers.request(id)
  workers.request('awaited', urgency.awaited)
  await expect.poll(() => workers.isAtWork('left')).toBe(false)
  expect(turns().at(-1)).toBe('left')
})
