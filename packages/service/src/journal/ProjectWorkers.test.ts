/*
 * Runs ProjectWorkers with real child processes to check in which order projects get their turn,
 * how many run side by side and what becomes of a turn that ends badly. The first three tests
 * share `startWorkers`: the script it writes appends a project's id to one file per turn, and the
 * tests read the order from there. The last test goes without it and kills a parent process to see
 * its child end.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { User } from '../accounts/User.ts'
import { Projects } from '../projects/Projects.ts'
import { TestStudio } from '../testing/TestStudio.ts'
import { Journal } from './Journal.ts'
import { ProjectWorkers, urgency } from './ProjectWorkers.ts'

/** Writes down who has had a turn. The songs "endless" and "giant" end as those do that take all time or memory. */
const script = `
  import { appendFileSync } from 'node:fs'
  const [folder, projectId] = process.argv.slice(2)
  appendFileSync(folder + '/turns', projectId + ' ')
  while (projectId === 'endless') {}
  if (projectId === 'giant') process.abort()
`

function startWorkers(most: number, kept = 0) {
  const studio = new TestStudio()
  const { database, folder } = studio
  const file = join(folder, 'script.mjs')
  writeFileSync(file, script)
  const work = { result: 'turn', script: pathToFileURL(file), most, kept, longest: 4000 }
  const workers = new ProjectWorkers(database, folder, work)
  onTestFinished(async () => {
    await workers.close()
    await studio.close()
  })
  // `begin` draws a fresh UUID, so this raises the project's highest number by one, and a project
  // that took too much may be tried again.
  const edit = (id: string, owner: User) => new Journal(database).begin(id, owner, '[]')
  const add = async (name: string, ...ids: readonly string[]) => {
    const owner = await studio.createUser(name)
    for (const id of ids) {
      new Projects(database).create(id, id, owner)
      edit(id, owner)
    }
    return owner
  }
  return {
    workers,
    add,
    edit,
    // A space follows each id, so the last piece is empty and dropped: "first left " gives `first`
    // and `left`. Reading throws until some turn has made the file.
    turns: () => readFileSync(join(folder, 'turns'), 'utf8').split(' ').slice(0, -1),
  }
}

test('those come first that somebody waits for, in the order in which they were asked for', async () => {
  const { workers, add, turns } = startWorkers(1)
  const ids = ['first', 'left', 'seen', 'exported', 'wanted']
  await add('ada', ...ids)
  for (const id of ids) workers.request(id)
  workers.request('seen', urgency.missed)
  expect(workers.hasten('exported', urgency.awaited)).toBe(true)
  workers.request('wanted', urgency.awaited)
  // Asking with less urgency takes nothing away: `exported` keeps its 2 and its place before
  // `wanted`, which also has 2. `seen` has 1 and `left` 0.
  workers.request('exported')
  expect(workers.hasten('other', urgency.awaited)).toBe(false)
  await expect.poll(() => workers.isAtWork('left')).toBe(false)
  expect(turns()).toEqual(['first', 'exported', 'wanted', 'seen', 'left'])
})

test('work that nobody waits for leaves a turn free', async () => {
  const { workers, add, turns } = startWorkers(2, 1)
  for (const id of ['first', 'left', 'awaited']) await add(id, id)
  for (const id of ['first', 'left']) workers.request(id)
  // Of 2 turns 1 is kept, so `left` cannot start while anything runs. This one takes the second
  // turn beside `first`, and `left` has to wait for the end of both.
  workers.request('awaited', urgency.awaited)
  await expect.poll(() => workers.isAtWork('left')).toBe(false)
  expect(turns().at(-1)).toBe('left')
})

test('what takes all time or memory holds up only its owner, and is not tried again until it has changed', async () => {
  const errors = vi.spyOn(console, 'error').mockReturnValue()
  onTestFinished(() => errors.mockRestore())
  const { workers, add, edit, turns } = startWorkers(2)
  const eve = await add('eve', 'endless', 'giant')
  await add('ada', 'song')
  const ended = ['endless', 'giant'].map((id) => workers.make(id))
  // Asked for during its own turn at an unchanged number, so this order is dropped when the turn
  // is killed.
  workers.request('endless')
  await workers.make('song')
  // The second turn was free, but `giant` has the same owner as `endless`, which runs until its 4
  // seconds are over.
  expect(turns()).not.toContain('giant')
  await Promise.all(ended)
  expect(errors.mock.calls.flat()).toEqual(
    ['endless', 'giant'].map((id) => `The turn of project ${id} failed: it took too much time or memory`),
  )

  // Both resolve without a new process, as their numbers are still those at which they failed.
  await Promise.all(['endless', 'giant'].map((id) => workers.make(id)))
  expect(turns()).toHaveLength(3)
  edit('endless', eve)
  workers.request('endless')
  expect(workers.isAtWork('endless')).toBe(true)
}, 20_000)

test('no turn outlives a service that was killed, however busy it is', async () => {
  const module = JSON.stringify(new URL('./ProjectWorkers.ts', import.meta.url))
  const turn = `import { readTask } from ${module}; readTask(); console.log(process.pid); for (;;) {}`
  const start = `require('node:child_process').spawn(process.execPath, ['--input-type=module', '-e', process.argv[1]],
    { stdio: 'inherit' })`
  const service = spawn(process.execPath, ['-e', start, turn], { stdio: ['ignore', 'pipe', 'inherit'] })
  const [pid] = await once(service.stdout, 'data')
  const isRunning = () => {
    try {
      return process.kill(Number(pid), 0)
    } catch {
      return false
    }
  }
  expect(isRunning()).toBe(true)
  // The main thread of the child is stuck in its loop; the thread that `readTask` started looks
  // for the parent once a second.
  service.kill('SIGKILL')
  await expect.poll(isRunning, { timeout: 10_000 }).toBe(false)
})
