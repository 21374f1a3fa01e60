/*
 * Two members edit a song at random while a proxy refuses part of their saves, and in the end both
 * must store what the journal of the service says. For each song, editTogether sets the faults and
 * runs work for both people at once. It compares only after each app has had all of its edits
 * acknowledged. The random numbers, the proxy and the service are shared by all songs.
 */
import { setTimeout as wait } from 'node:timers/promises'
import { RandomEdits } from '@quavella/acp/testing/RandomEdits'
import { Origins } from '@quavella/qapirequest/Origins'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { Journal } from '../journal/Journal.ts'
import { Projects } from '../projects/Projects.ts'
import { FaultProxy, refuseSaving } from '../testing/FaultProxy.ts'
import { Member } from '../testing/Member.ts'
import { findDifferences, keepIfFailing } from '../testing/Recording.ts'
import { createRandom, seconds, seed } from '../testing/random.ts'
import { TestStudio } from '../testing/TestStudio.ts'

const random = createRandom(seed)
const edits = new RandomEdits(random)

const studio = new TestStudio()
const projects = new Projects(studio.database)
const journal = new Journal(studio.database)
let port: number
/**
 * The port is not known yet at this point, so the proxy gets a function that reads it later.
 */
const proxy = new FaultProxy(() => port)
type Person = Awaited<ReturnType<TestStudio['signIn']>>
let people: readonly Person[]
beforeAll(async () => {
  port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  // Both origins lead to the proxy, so requests to either pass the place where saves are refused.
  Origins.web = Origins.storage = await proxy.listen()
  people = await Promise.all(['ada', 'ben'].map((name) => studio.signIn(name)))
})
afterAll(() => {
  proxy.close()
  return studio.close()
})

async function work(projectId: string, end: number, person: Person): Promise<Member> {
  const member = await Member.signIn(person, port)
  await member.open(projectId)
  while (Date.now() < end) {
    await edits.perform(member.store, person.user.id)
    // Three of four edits follow without a wait, so that several are on their way when a save is
    // refused.
    await wait(random(4) === 0 ? random(150) : 0)
  }
  await edits.finish(member.store)
  // The faults are still in place here, so a member finishes only if the app gets its edits
  // through in spite of the refusals.
  await member.until(() => member.history.unacknowledged.length === 0)
  return member
}

/** Gives how many saves were refused. */
async function editTogether(projectId: string, end: number): Promise<number> {
  const [owner, other] = people as [Person, Person]
  projects.create(projectId, 'Song', owner.user)
  projects.join(projectId, other.user.id, '')
  let refused = 0
  // The first save is refused in any case, so no song passes without a refusal, and later ones
  // with a chance of one in four. The increment both counts and makes the result true.
  const isRefused = () => (refused === 0 || random(4) === 0) && ++refused > 0
  proxy.faults = Array(100_000).fill(refuseSaving(isRefused))
  const members = await Promise.all(people.map((person) => work(projectId, end, person)))
  proxy.faults = []

  const recording = () => {
    // Read anew for each comparison, since the apps may still add entries while the polling goes
    // on.
    const last = journal.highestNumber(projectId)
    const present = Object.fromEntries(members.map(({ stored }, index) => [`Person ${index + 1}`, stored]))
    return { seed, entries: journal.entries(projectId, 1, last, last), snapshots: [], people: present }
  }
  // The app itself goes on for a while, and tells where notes are that it has sent.
  const compare = () => findDifferences(recording())
  await keepIfFailing(recording, () => expect.poll(compare).toEqual([]))
  await Promise.all(members.map((member) => member.close()))
  return refused
}

const title = 'whatever is refused, its author comes to the project of all others'
test(title, { timeout: 3_600_000 }, async ({ annotate }) => {
  const end = Date.now() + seconds * 1000
  let [songs, refused] = [0, 0]
  while (Date.now() < end) {
    // At most 30 seconds of editing for a song, so a long run covers many songs, each with a
    // journal of its own.
    refused += await editTogether(`song${++songs}`, Math.min(end, Date.now() + 30_000))
  }
  await annotate(`${refused} saves of ${songs} songs refused`)
})
