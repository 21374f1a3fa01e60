/*
 * One member sends broken, huge and deeply nested edits to a song, and the others must still be
 * able to open it and to undo them all. For each song, outlast sets up the tracks, lets
 * makeTrouble run until its time is over, disables what the journal has taken from the
 * troublemaker, and compares what the members store. The service is a process of its own with
 * limited memory and serves all songs in turn, so damage from one song would also show in the
 * next.
 */
import { findDisabled } from '@quavella/acp/history/fates'
import { SetJournalEntryEnabled } from '@quavella/acp/history/historyCommands'
import { journalForms } from '@quavella/acp/testing/journalForms'
import { spoil } from '@quavella/acp/testing/spoil'
import { traverseCommand } from '@quavella/freedux/Command'
import { Origins } from '@quavella/qapirequest/Origins'
import type { JsonObject } from '@quavella/qutils/json'
import { LongList } from '@quavella/qutils/LongList'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { journalCalls, snapshotCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readEntry } from '../journal/replayJournal.ts'
import { Member } from '../testing/Member.ts'
import { findDifferences, keepIfFailing } from '../testing/Recording.ts'
import { createRandom, seconds, seed } from '../testing/random.ts'
import { TestProcess } from '../testing/TestProcess.ts'

/**
 * The seed is also part of the record of a song, so the choices of a failing run can be made
 * again.
 */
const random = createRandom(seed)
const pick = <Item>(items: readonly Item[]): Item => items[random(items.length)] as Item

/** With little memory, as on a small machine. */
const service = new TestProcess('--max-old-space-size=400')
type Person = Awaited<ReturnType<TestProcess['signIn']>>
let people: Person[]
beforeAll(async () => {
  await service.start()
  Origins.web = `http://localhost:${service.port}`
  people = await Promise.all(['ada', 'ben', 'eve'].map((name) => service.signIn(name)))
})
afterAll(() => service.close())

const forms: readonly JsonObject[] = journalForms.map((form) => JSON.parse(form))
/**
 * The type has to be among the journal forms, as the cast hides a form that is not found.
 */
const formOf = (type: string) => forms.find((form) => form.type === type) as JsonObject
/**
 * Gives 2,000 commands that differ only in their id, such as AddNoteRegion0 to AddNoteRegion1999.
 * They travel together in one entry.
 */
const many = (type: string, idName: string) =>
  Array.from({ length: 2000 }, (_, index) => ({ ...formOf(type), [idName]: `${type}${index}` }))
/**
 * Picks a form first and then one of its spoilt variants, so a form with many variants is not
 * chosen more often than others.
 */
const spoilAny = () => JSON.stringify([pick([...spoil(pick(forms))])])

/** Commands as no app would send them. */
const mischief: readonly (() => string)[] = [
  ...Array(20).fill(spoilAny),
  () => JSON.stringify([{ ...formOf('SetProjectTitle'), title: 'x'.repeat(random(7_900_000)) }]),
  () => `[{"type":"SetRegionMetadata","metadata":${'['.repeat(20_000)}${']'.repeat(20_000)}}]`,
  () => JSON.stringify(many('AddNoteRegion', 'regionId')),
  () => JSON.stringify(many('AddChannelFx', 'fxId')),
]

/** A refusal is an answer, too. */
const answered = (request: Promise<unknown>) =>
  request.catch((error: Error) => {
    // A message that ends in ' 400' or ' 413' counts as a refusal and passes. One that ends in '
    // 500', or a connection that breaks, ends the test.
    if (!/ 4\d\d$/.test(error.message)) throw error
  })

async function makeTrouble({ request, save }: Person, projectId: string, end: number) {
  const range = new URLSearchParams({ minSequenceNo: '1', maxSequenceNo: '4294967296', count: '1000' })
  const everything = `${pathTo(journalCalls.entries.path, { projectId })}?${range}`
  while (Date.now() < end) {
    // One to five entries go into one save, so acceptable ones and bad ones can come together.
    const edits = Array.from({ length: 1 + random(5) }, () => ({
      clientUuid: createUuid(),
      opData: pick(mischief)(),
    }))
    await answered(save(projectId, edits))
    // Now and then, 20 requests for the journal run at once, which makes the service hold many
    // large answers in its little memory.
    if (random(20) === 0) await Promise.all(Array.from({ length: 20 }, () => answered(request(everything))))
    if (random(20) === 0) await answered(request(pathTo(snapshotCalls.makeLatest.path, { projectId }), {}))
  }
}

/**
 * Gives how many edits of the troublemaker were in force when the trouble ended.
 */
async function outlast(projectId: string, end: number) {
  const [ada, ben, eve] = people as [Person, Person, Person]
  service.projects.create(projectId, 'Song', ada.user)
  for (const { user } of [ben, eve]) service.projects.join(projectId, user.id, '')
  const song = [
    ...Object.entries({ a: 't', n: 'd', v: 'f' }).map(([trackId, typeCode]) => ({
      ...formOf('AddTrack'),
      trackId,
      typeCode,
    })),
    ...['AddAudioRegion', 'AddNoteRegion'].map(formOf),
  ]
  await ada.save(projectId, [{ clientUuid: `${projectId}-begin`, opData: JSON.stringify(song) }])
  const open = async (person: Person) => {
    const member = await Member.signIn(person, service.port)
    await member.open(projectId)
    return member
  }
  // Ada has the song open all through the trouble. What she stores now is kept as the state from
  // before it.
  const hers = await open(ada)
  const before = hers.stored
  await makeTrouble(eve, projectId, end)

  // Ben comes only after the trouble, so his app has to cope with the whole journal at opening.
  const his = await open(ben)
  // Reads the journal of the service anew at each call, and leaves out what is disabled by then.
  // Edits that the service refused do not appear in it.
  const findWrong = () => {
    const { entries } = service.record(projectId)
    const undone = findDisabled(LongList.of(entries.map(readEntry)))
    return entries.filter(({ author, clientUuid }) => author.id === eve.user.id && !undone.has(clientUuid))
  }
  const count = findWrong().length
  // Undoing that a track was removed brings back what made it, so once may not be enough.
  for (let round = 0; round < 5; round++) {
    // The latest edits come first, so each one is disabled before those that it may build on. All
    // become one command, and thus one step in Ben's history.
    const undo = traverseCommand(
      findWrong().toReversed(),
      ({ clientUuid }) => new SetJournalEntryEnabled({ journalEntryId: clientUuid, enabled: false }),
    )
    await his.store.perform(undo, 'persist', 'Undo')
    // findWrong looks at the service and not at Ben's app, so the undo has to be acknowledged
    // before the next round counts.
    await his.until(() => his.history.unacknowledged.length === 0)
  }
  expect(findWrong()).toEqual([])
  // Three ways to the same song: open during the trouble, opened after it, and opened after
  // everything was undone.
  const members = [hers, his, await open(ada)]
  const record = () => {
    const people = members.map(({ stored }, index) => [`Person ${index + 1}`, stored])
    // The state from before stands among the people, so the comparison has it beside what the
    // three members store now.
    return { seed, ...service.record(projectId), people: { Before: before, ...Object.fromEntries(people) } }
  }
  await keepIfFailing(record, () => expect.poll(() => findDifferences(record())).toEqual([]))
  await Promise.all(members.map((member) => member.close()))
  return count
}

const title = 'whatever one member sends, the others can open the song and undo it'
test(title, { timeout: 3_600_000 }, async ({ annotate }) => {
  const end = Date.now() + seconds * 1000
  let [songs, count] = [0, 0]
  while (Date.now() < end) {
    // A song gets at most 20 seconds of trouble, and the last one only what is left until the end.
    count += await outlast(`song${++songs}`, Math.min(end, Date.now() + 20_000))
  }
  await annotate(`${count} edits of ${songs} songs undone`)
})
