/*
 * Measures two things against a running service: how long an edit takes from one member's store to
 * another's, and how long a project of 5,000 entries takes to open. Each stands beside a plain
 * request for the same service, so that the cost of the network can be told from that of the app.
 * Both tests share one studio, whose port is known only once it listens, so Origins.web is set
 * before any member signs in.
 */
import { LoadProject, SetBpm } from '@quavella/acp/project_management/commands/projectCommands'
import { Origins } from '@quavella/qapirequest/Origins'
import { encodeJson } from '@quavella/qutils/json'
import type { NewEntry } from '@quavella/qv_api_client/contract/journal'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { DefaultJournalApi } from '@quavella/qv_api_client/journals/DefaultJournalApi'
import { afterAll, beforeAll, test } from 'vitest'
import { Projects } from '../projects/Projects.ts'
import { Member } from '../testing/Member.ts'
import { clientOf, TestStudio } from '../testing/TestStudio.ts'

const studio = new TestStudio()
let port: number

beforeAll(async () => {
  // Port 0 lets the system choose a free one, which is then read from the address that listen
  // gives.
  port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  Origins.web = `http://localhost:${port}`
})
afterAll(() => studio.close())

test('an edit on its way to a collaborator', { timeout: 60_000 }, async ({ bench }) => {
  const [ada, ben] = [await studio.signIn('ada'), await studio.signIn('ben')]
  await ada.post(projectCalls.create.path, { id: 'duet', title: '', opData: '[]' })
  new Projects(studio.database).join('duet', ben.user.id, '')
  const [first, second] = [await Member.signIn(ada, port), await Member.signIn(ben, port)]
  await first.open('duet')
  await second.open('duet')
  // Each edit raises the tempo by one, to 61, 62 and so on. A value that was never there before
  // shows that this very edit has arrived, not an earlier one.
  let bpm = 60
  const edit = () => first.store.perform(new SetBpm({ newBpm: ++bpm }), 'persist', 'Tempo')
  // One edit makes the whole way before the measuring starts, so the time for getting connected is
  // not counted.
  await edit()
  await second.until(() => second.project.bpm === bpm)
  const client = clientOf(ada)
  await bench.compare(
    bench('a request to the service (reference)', () => client.request(`${Origins.web}/app/settings.json`)),
    bench('from one store to the other', async () => {
      await edit()
      await second.until(() => second.project.bpm === bpm)
      // Edits that follow while one is on its way are gathered.
      await first.until(() => first.history.unacknowledged.length === 0)
    }),
    { time: 2000, iterations: 20 },
  )
  await Promise.all([first.close(), second.close()])
})

test('opening a project of 5,000 entries', { timeout: 120_000 }, async ({ bench }) => {
  const eve = await studio.signIn('eve')
  await eve.post(projectCalls.create.path, { id: 'long', title: '', opData: '[]' })
  const api = new DefaultJournalApi(clientOf(eve))
  // The first 20 entries add the tracks 0 to 19, and the other 4,980 rename them in turn: step 47
  // gives track 7 the name 'Name 47'.
  const ops = (step: number) =>
    step < 20
      ? {
          type: 'AddTrack',
          trackId: `${step}`,
          name: '',
          typeCode: 't',
          userInitiated: true,
          transcriptVisible: false,
        }
      : { type: 'SetTrackName', trackId: `${step % 20}`, name: `Name ${step}` }
  const entries = Array.from(
    { length: 5000 },
    (_, step): NewEntry => ({
      projectId: 'long',
      sequenceNo: 0,
      opData: encodeJson([ops(step)]),
      clientUuid: `entry${step}`,
      name: '',
      externalUserId: eve.user.id,
    }),
  )
  // Ten batches of 500 are saved one after another, so the tracks are in the journal before the
  // entries that rename them.
  for (let start = 0; start < entries.length; start += 500) {
    await api.saveJournalEntries('long', '', entries.slice(start, start + 500), false)
  }
  const member = await Member.signIn(eve, port)
  await bench.compare(
    bench('fetching them (reference)', () => api.getAllJournalEntriesUpToSequenceNo('long', 1, 5001)),
    bench('fetching and opening', async () => {
      // Another project id is loaded at the end of each run, so that the next run has to open the
      // long project anew.
      await member.open('long')
      await member.store.perform(new LoadProject(''), 'persist')
    }),
    { time: 2000, iterations: 5 },
  )
  await member.close()
})
