/*
 * Checks what becomes of somebody's work when its track, its region or the whole song is removed
 * meanwhile. In each test one person works in a page of the studio, and the removal, or the
 * closing of a tab, comes from a second page or straight through the service. The outcome is read
 * from the messages on screen and from the journal, replayed by `app.songOf`. All tests share one
 * app, but each brings two people of its own, so their songs don't mix.
 */
import { randomUUID } from 'node:crypto'
import { journalCalls } from '@quavella/qv_api_client/contract/journal'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { folderCalls, projectCalls } from '@quavella/qv_api_client/contract/projects'
import { Journal } from '@quavella/service/journal/Journal'
import { Projects } from '@quavella/service/projects/Projects'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { selectTrack } from './testing/selectTrack.ts'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  // The flag is turned off in the database before the service listens, so no page gets to see it
  // on.
  app = await WholeApp.start({ leadsNewcomers: false })
})
afterAll(() => app.close())

type Person = Awaited<ReturnType<typeof app.studio.signIn>>

/** A song of two people, in which she begins with an instrument. */
async function openSong([her, him]: readonly [string, string], instrument: string) {
  const [ada, ben] = [await app.studio.signIn(her), await app.studio.signIn(him)]
  const hers = await app.enter(ada, 'home')
  await hers.getByTestId('new-project-button').tap()
  await hers.waitForURL(/studio/)
  // The account is new, so the first project listed is the one just made.
  const [{ projects }] = (await ada.get(folderCalls.searchSkeleton.path)).json()
  const projectId: string = projects[0].id
  // Written straight into the database, without an invitation to accept. It comes before he opens
  // his list, which then holds just this song.
  new Projects(app.studio.database).join(projectId, ben.user.id, '')
  await hers.getByText(instrument, { exact: true }).tap()
  return { ada, ben, hers, projectId }
}

async function openBeatMaker(people: readonly [string, string]) {
  const song = await openSong(people, 'Drums')
  await song.hers.getByRole('button', { name: 'Beat maker' }).tap()
  // The beat maker begins with four notes. Waiting for them makes later counts start from a known
  // number.
  await expect.poll(() => song.hers.locator('[data-note]').count()).toBe(4)
  await song.hers.getByTestId('pause-button').tap()
  // The play button shows that the pause has taken effect.
  await song.hers.getByTestId('play-button').waitFor()
  return song
}

/** The only track, for somebody who hasn't scrolled yet. */
const selectOnly = (page: Page) => selectTrack(page, async () => ({ x: 200, y: 410 }))

async function pressItem(page: Page, testId: string) {
  const item = page.getByTestId(testId)
  await item.scrollIntoViewIfNeeded()
  await item.tap()
}

/**
 * The pattern fits any project, and Playwright throws on two matches, so the person must have
 * exactly one song.
 */
async function openFromList(person: Person) {
  const page = await app.enter(person, 'home')
  await page.getByRole('button', { name: /^Project: / }).tap()
  await page.getByTestId('play-button').waitFor()
  return page
}

/** Somebody opens the song, and removes its only track. */
async function removeTrack(person: Person) {
  // The page is fresh and not scrolled, as the fixed spot in `selectOnly` requires.
  const his = await openFromList(person)
  await selectOnly(his)
  await pressItem(his, 'delete-button')
}

test('whoever writes a beat hears who has removed its track', async () => {
  const { hers, ben } = await openBeatMaker(['ada', 'ben'])
  await removeTrack(ben)
  await hers.getByText('ben removed the track "Drums".').waitFor()
  // The message alone isn't enough: the cells of the removed track must go too.
  await expect.poll(() => hers.getByTestId('sequencer-cells').count()).toBe(0)
})

test('whoever writes a beat goes on in a part of it, and nobody calls notes saved that are gone', async () => {
  const { hers, ben: dan, projectId } = await openBeatMaker(['cleo', 'dan'])
  const notes = hers.locator('[data-note]')
  /** Where a part has just taken the place of the region, no press may count yet. */
  const write = async (y: number) => {
    const press = async () => {
      const before = await notes.count()
      await hers.getByTestId('sequencer-cells').tap({ position: { x: 80, y } })
      // `nth` counts from zero: with 4 notes before, `nth(4)` is the fifth, which exists only once
      // the press has written something.
      const written = notes.nth(before).waitFor({ state: 'attached', timeout: 5000 })
      // A press without effect becomes false instead of an error, and the poll below taps again.
      return written.then(
        () => true,
        () => false,
      )
    }
    await expect.poll(press).toBe(true)
  }
  const his = await openFromList(dan)
  // Saves all operations as one entry in his name, without using his page, so the test decides
  // exactly what is split or removed, and when.
  const edit = (...ops: readonly object[]) =>
    dan.post(pathTo(journalCalls.save.path, { projectId }), {
      projectId,
      connectionKey: '',
      entries: [
        {
          projectId,
          opData: JSON.stringify(ops),
          clientUuid: randomUUID(),
          name: '',
          externalUserId: dan.user.id,
        },
      ],
      publish: true,
    })
  const remove = (regionId: string) => ({ type: 'RemoveNoteRegion', regionId })
  // The operations of all entries from the first to the last, in order, so `at(-1)` is the latest
  // one.
  const journal = () => {
    const all = new Journal(app.studio.database)
    const last = all.highestNumber(projectId)
    return all.entries(projectId, 1, last, last).flatMap(({ opData }) => JSON.parse(opData))
  }
  // What the notes are called on the service is told once they are there.
  await expect.poll(() => journal().at(-1).data?.serverId).toBeTruthy()
  const region = journal().find(({ type }) => type === 'AddNoteRegion')
  const noteData = journal().at(-1).data
  // The two parts share the same notes: the left one plays beats 0 to 2 of them, the right one
  // starts at beat 2 of the song and reads from beat 2 of the notes.
  const left = { ...region, noteData, regionId: 'left', length: 2, dataEndBeat: 2 }
  const right = { ...region, noteData, regionId: 'right', length: 2, startBeat: 2, dataStartBeat: 2 }
  // One entry removes the region and adds both parts, so the song is never without them in
  // between.
  await edit(remove(region.regionId), left, right)
  await hers.getByText('dan split the region that you worked on.').waitFor()
  await write(80)
  /** She goes on in the part at the playhead, and only that gets notes of its own. */
  const writtenParts = async () =>
    (await app.songOf(projectId)).noteRegions.filter((part) => part.noteData.id !== noteData.clientId)
  // Both parts began with the old notes. Two here would mean that her press had also changed the
  // part she wasn't in.
  await expect.poll(writtenParts).toHaveLength(1)
  const [written] = await writtenParts()

  const others = (page: Page) => page.locator('[data-testid=avatar-pile-button] [data-present]')
  // Each must first be seen by the other, or the counts of zero below would prove nothing.
  await others(his).waitFor({ state: 'attached' })
  await others(hers).waitFor({ state: 'attached' })
  await hers.context().setOffline(true)
  await hers.getByText(/^The connection is lost/).waitFor()
  // Not polled: once the message about the lost connection is there, nobody may be shown as
  // present any more.
  expect(await others(hers).count()).toBe(0)
  await write(120)
  await hers.getByText(/^Your changes aren't saved online yet/).waitFor()
  // He removes the very part that she has just changed offline, so her unsaved notes have nowhere
  // to go when she returns.
  await edit(remove(written?.id ?? ''))
  // Waits until his page has lost her, so that she really was away before the connection comes
  // back.
  await expect.poll(() => others(his).count()).toBe(0)
  await hers.context().setOffline(false)
  await hers
    .getByText('dan removed the region that you worked on. Your latest changes there are gone.')
    .waitFor()
  // That a message doesn't appear can only be told after giving it time.
  await hers.waitForTimeout(4000)
  expect(await hers.getByText('All your changes are saved.').count()).toBe(0)
})

test('what somebody sings outlives its track, and its song', async () => {
  const { ada, ben, hers, projectId } = await openSong(['eve', 'fay'], 'Voice')
  // Leaves the recording running, unlike the function of the same name further down, which also
  // stops it. What follows is meant to interrupt it.
  const sing = async () => {
    await hers.getByRole('button', { name: 'Start recording' }).tap()
    await hers.getByRole('button', { name: 'Stop recording' }).waitFor()
    await hers.waitForTimeout(3000)
  }
  await sing()
  await removeTrack(ben)
  await hers
    .getByText('fay removed the track "Vocals". What you recorded so far is kept on a new track.')
    .waitFor()
  const takes = async () => [...(await app.songOf(projectId)).tracks.values].flatMap(({ regions }) => regions)
  // The old track is gone, so the one take in the song must be on the new track.
  await expect.poll(takes).toHaveLength(1)

  await selectOnly(hers)
  await pressItem(hers, 'record-button')
  await sing()
  // The song is deleted through the service while her page is still recording into it.
  await ada.delete(projectCalls.delete.path, { id: projectId })
  await hers.getByRole('dialog', { name: /deleted. What you recorded is kept/ }).waitFor({ timeout: 10_000 })
  // There is nothing to try again.
  expect(await hers.getByText('Retry').count()).toBe(0)
  await hers.getByRole('button', { name: 'OK' }).tap()
  await hers.getByText('Not now').tap()
  await hers.getByText('Quick recording').waitFor()
  // The kept recording can still be saved, though its song no longer exists.
  await hers.getByRole('button', { name: 'Save' }).waitFor()
})

async function sing(page: Page) {
  await page.getByRole('button', { name: 'Start recording' }).tap()
  await page.getByRole('button', { name: 'Stop recording' }).waitFor()
  await page.waitForTimeout(3000)
  await page.getByRole('button', { name: 'Stop recording' }).tap()
}

const takesOf = async (projectId: string) =>
  [...(await app.songOf(projectId)).tracks.values].flatMap(({ regions }) => regions)

test('a take whose audio is on its way outlives its song', async () => {
  const { ada, hers, projectId } = await openSong(['gwen', 'hal'], 'Voice')
  // Set before she sings, for all pages of her phone: the take gets into the song, but its audio
  // can't leave the device.
  await hers.context().route('**/upload/**', (route) => route.abort())
  await sing(hers)
  // The region is there without its audio, which is the state in which the song has to disappear.
  await expect.poll(() => takesOf(projectId)).toHaveLength(1)
  await hers.waitForTimeout(2000)
  await ada.delete(projectCalls.delete.path, { id: projectId })
  await hers.getByRole('dialog', { name: /deleted. What you recorded is kept/ }).waitFor({ timeout: 20_000 })
  await hers.getByRole('button', { name: 'OK' }).tap()
  await hers.getByText('Not now').tap()
  await hers.getByText('Quick recording').waitFor()
  // Uploads must work again before she saves, or the audio could never arrive.
  await hers.context().unroute('**/upload/**')
  await hers.getByRole('button', { name: 'Save' }).tap()
  await hers.waitForURL(/studio/)
  // Asked anew, since the first song is deleted and the recording now has a project of its own.
  const [{ projects }] = (await ada.get(folderCalls.searchSkeleton.path)).json()
  // A take has a `serverId` once its audio has arrived. Expecting `[true]` asks for exactly one
  // such take: `[]` and `[false]` keep the poll waiting.
  const isSent = async () => (await takesOf(projects[0].id)).map(({ data }) => data.serverId !== undefined)
  await expect.poll(isSent).toEqual([true])
})

test('a take whose tab closes at "stop" is in the other tab of its song as soon as somebody looks there', async () => {
  const { hers, projectId } = await openSong(['ida', 'jan'], 'Voice')
  // A page of the same context shares the browser storage, through which a tab can find what
  // another one left.
  const other = await hers.context().newPage()
  await other.goto('home?disableExperiment=1')
  await other.getByRole('button', { name: /^Project: / }).tap()
  await other.getByTestId('play-button').waitFor()
  await hers.bringToFront()
  await sing(hers)
  // Closes right after the stop, without waiting for the take to reach the service.
  await hers.close()
  await other.bringToFront()
  // Sent by hand, so the test doesn't depend on whether the browser reports a change when the tab
  // comes to the front.
  await other.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await expect.poll(() => takesOf(projectId)).toHaveLength(1)
  // What the closed tab had still to send is sent by the other one some seconds later.
  await other.waitForTimeout(12_000)
  // Still one: what is sent later must not add the same take a second time.
  expect(await takesOf(projectId)).toHaveLength(1)
})
