/*
 * Lets three simulated people edit one project with random delays, then checks that all ways of
 * arriving at it agree. Each round builds a recording: the shared journal, snapshots replayed from
 * its first 30, 60 and 90 percent, and what each person ended up with. The recording is then
 * searched for differences, and rounds follow with the next seed until the time is up.
 */
import { writeProject } from '@quavella/acp/project_management/stored/writeProject'
import { RandomEdits } from '@quavella/acp/testing/RandomEdits'
import { encodeJson } from '@quavella/qutils/json'
import { expect, test } from 'vitest'
import { Author } from '../testing/Author.ts'
import { findDifferences, keepIfFailing, type Recording } from '../testing/Recording.ts'
import { createRandom, seconds, seed } from '../testing/random.ts'
import type { StoredEntry } from './Journal.ts'
import { readEntry, replayJournal } from './replayJournal.ts'

/** Three people edit at random; what they do reaches the journal and the others at random times. */
async function editTogether(seed: number): Promise<Recording> {
  // One generator feeds both the edits and the schedule below, so an added or removed draw changes
  // everything after it in the run.
  const random = createRandom(seed)
  const edits = new RandomEdits(random)
  const people = await Promise.all([1, 2, 3].map((userId) => Author.start(edits, userId)))
  const entries: StoredEntry[] = []
  for (let step = 0; step < 300; step++) {
    const author = people[random(3)] as Author
    // Of ten outcomes, 0 to 5 edit, 6 and 7 send up to four entries, 8 and 9 receive up to six:
    // people often edit on top of a state that lags behind the journal.
    const choice = random(10)
    if (choice < 6) await author.edit()
    else if (choice < 8) author.send(entries, 1 + random(4))
    else await author.receive(entries, 1 + random(6))
  }
  // Everybody sends all they have before anybody receives the rest. In a single loop, the first
  // person would miss what the later ones send.
  for (const author of people) {
    await author.finish()
    author.send(entries, Number.POSITIVE_INFINITY)
  }
  for (const author of people) await author.receive(entries)

  // With 200 entries these are the projects after entries 60, 120 and 180, each replayed from the
  // very beginning.
  const snapshots = [0.3, 0.6, 0.9].map(async (share) => {
    const number = Math.round(share * entries.length)
    const project = await replayJournal('song', undefined, entries.slice(0, number).map(readEntry))
    return { number, data: encodeJson(writeProject(project)) }
  })
  return {
    seed,
    entries,
    snapshots: await Promise.all(snapshots),
    people: Object.fromEntries(people.map(({ stored }, index) => [`Person ${index + 1}`, stored])),
  }
}

const title = 'who edits live, plays the journal or begins at a snapshot has the same project'
test(title, { timeout: 3_600_000 }, async ({ annotate }) => {
  const end = Date.now() + seconds * 1000
  let count = 0
  for (let next = seed; Date.now() < end; next++) {
    const recording = await editTogether(next)
    await keepIfFailing(
      () => recording,
      async () => {
        expect(await findDifferences(recording)).toEqual([])
        // Nobody loads or sends content here: then all know the same of it.
        expect(new Set(Object.values(recording.people)).size).toBe(1)
      },
    )
    count += recording.entries.length
  }
  await annotate(`${count} edits`)
})
