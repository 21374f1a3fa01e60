/*
 * Measures how long a snapshot of a long journal takes, in this process and in a worker, next to
 * merely reading and parsing the entries. The journal is filled once, with a regular pattern of
 * edits, and all measurements read it. Snapshots are deleted before each run that makes one.
 */
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestStudio } from '../testing/TestStudio.ts'
import { Journal } from './Journal.ts'
import { SnapshotMaker } from './SnapshotMaker.ts'
import { Snapshots } from './Snapshots.ts'
import { takeSnapshot } from './takeSnapshot.ts'

const projectId = 'evening'
const count = 5000

const studio = new TestStudio()
afterAll(() => studio.close())
beforeAll(async () => {
  const ada = await studio.signIn('ada')
  await ada.post(projectCalls.create.path, { id: projectId, title: 'Evening', opData: '[]' })
  // Creating the project was entry 1, so one fewer is added and the journal ends exactly at count,
  // the number that the worker's run waits for.
  const entries = Array.from({ length: count - 1 }, (_, step) => ({
    clientUuid: `e${step}`,
    name: 'Edit',
    opData: JSON.stringify([describeEdit(step)]),
  }))
  new Journal(studio.database).append(projectId, ada.user, entries)
})

/** Twenty tracks, on which notes are placed, moved, trimmed and mixed. */
function describeEdit(step: number): object {
  // Step 145 belongs to track 5 and to 'region 5 1', as the region changes every hundred steps.
  const trackId = `track ${step % 20}`
  const shown = { name: trackId, typeCode: 'k', transcriptVisible: false }
  if (step < 20) return { type: 'AddTrack', trackId, ...shown, userInitiated: true }
  const region = { trackId, regionId: `region ${step % 20} ${Math.floor(step / 100)}` }
  const window = { length: 4, dataStartBeat: 0, dataEndBeat: 4, fadeInBeats: 0, fadeOutBeats: 0 }
  const content = { name: 'Take', muted: false, noteData: { clientId: region.regionId } }
  const channelId = { type: 'track', id: trackId }
  const edits = [
    { type: 'SetTrackSolo', trackId, solo: step % 2 === 0 },
    { type: 'AddNoteRegion', ...region, ...window, ...content, startBeat: step / 5 },
    { type: 'SetRegionStartBeat', ...region, startBeat: step / 4 },
    { type: 'SetRegionLength', ...region, length: 3 },
    { type: 'SetParam', channelId, path: 'channelparam.volume', value: -3 },
  ]
  // The kind of edit changes every twenty steps, once for each track. Step 125 gives 6 % 5 = 1 and
  // adds 'region 5 1', and step 145 gives 7 % 5 = 2 and moves it, so a region exists before it is
  // changed.
  return edits[Math.floor(step / 20) % edits.length] as object
}

test(`a snapshot of ${count} journal entries`, { timeout: 60_000 }, async ({ bench }) => {
  const { database, folder } = studio
  const journal = new Journal(database)
  const snapshots = new Snapshots(database)
  // With a snapshot at the last entry, taking another does nothing, and later runs would measure
  // no work.
  const forget = () => void database.run('DELETE FROM snapshots')
  await bench.compare(
    bench(
      'read the entries (reference)',
      () => void journal.entries(projectId, 1, count, count).map(({ opData }) => JSON.parse(opData)),
    ),
    bench('replay and keep', async () => {
      forget()
      await takeSnapshot(database, projectId)
    }),
    bench('in a worker of its own, as the service does', async () => {
      forget()
      const maker = new SnapshotMaker(database, folder)
      maker.request(projectId)
      // The request returns before the snapshot is there. Polling every 5 ms can add about that
      // much to the measured time.
      await expect.poll(() => snapshots.newest(projectId, count, count), { interval: 5 }).toBeDefined()
      await maker.close()
    }),
    { time: 500, iterations: 3 },
  )
})
