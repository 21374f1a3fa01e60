/*
 * Runs whole journeys through the app in Playwright pages, against one service that all tests here
 * share. Each test signs in people of its own, so the first project that the service lists for
 * them is the one that the test has just given or made. Pages do the tapping, while results are
 * read where they count: on the screen, from the loudspeaker through `hear`, from downloaded
 * files, or from the song that `app.songOf` replays out of the journal. Changes take time to reach
 * the service, so most checks poll, and a step that depends on an earlier one waits for it first.
 */
import { rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { collaborationCalls } from '@quavella/qv_api_client/contract/collaboration'
import { folderCalls } from '@quavella/qv_api_client/contract/projects'
import { FirstSong } from '@quavella/service/FirstSong'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { hear } from './testing/hear.ts'
import { selectTrack } from './testing/selectTrack.ts'
import { WholeApp } from './testing/WholeApp.ts'

/**
 * Set in `beforeAll`, so the helpers below can only be called from within a test. The types that
 * mention it never read its value.
 */
let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
})
afterAll(() => app.close())

type Singer = Awaited<ReturnType<typeof app.studio.signIn>>

/**
 * Replays the whole journal at each call, so polling it shows when a change has arrived at the
 * service, whatever the page already displays.
 */
const tracksOf = async (projectId: string) => [...(await app.songOf(projectId)).tracks.values]
const namesOf = async (projectId: string) => (await tracksOf(projectId)).map(({ name }) => name.trim())

/**
 * Takes the first match in the document when several have exactly this text.
 */
const press = (page: Page, name: string) => page.getByText(name, { exact: true }).first().tap()
/** Fingers go through the names of tracks to what lies below, and select the track all the same. */
const touchTrack = (page: Page, name: string) =>
  selectTrack(page, async () => {
    // Measured only when `selectTrack` asks for the spot. The box is null for an element that
    // isn't visible.
    const box = await page.getByRole('button', { name, exact: true }).first().boundingBox()
    if (!box) throw new Error(`The track ${name} is not on screen`)
    // Near the left edge, at half the height: a box at x 10 and y 400 that is 40 high gives x 40,
    // y 420.
    return { x: box.x + 30, y: box.y + box.height / 2 }
  })

/**
 * Unlike `press`, this takes no first match: Playwright throws if two elements have the test id.
 */
const pressItem = async (page: Page, testId: string) => {
  const item = page.getByTestId(testId)
  await item.scrollIntoViewIfNeeded()
  await item.tap()
}

/**
 * The song is given before the page opens, so the list has it from the start. Opening it is left
 * to the caller, who can still put routes in place before the studio asks for its files.
 */
async function listFirstSong(visitor: Singer) {
  new FirstSong(app.studio.database, app.studio.folder).give(visitor.user)
  const [{ projects }] = (await visitor.get(folderCalls.searchSkeleton.path)).json()
  const [{ id, title }] = projects as [{ id: string; title: string }]
  const page = await app.enter(visitor)
  const open = async () => {
    await page.getByRole('button', { name: `Project: ${title}` }).tap()
    await page.getByTestId('play-button').waitFor()
  }
  return { page, projectId: id, open }
}

async function openFirstSong(visitor: Singer) {
  const { open, ...song } = await listFirstSong(visitor)
  await open()
  return song
}

test('a newcomer hears their first song, changes it, and finds it changed after a reload', async () => {
  const { page, projectId } = await openFirstSong(await app.studio.signIn('ada'))
  expect(await hear(page)).toBe(0)
  await page.getByTestId('play-button').tap()
  // Above 0.02 counts as sound and below 0.001 as silence. A level of 0.01 is neither, so a faint
  // rest can't pass for either.
  await expect.poll(() => hear(page), { timeout: 90_000 }).toBeGreaterThan(0.02)
  await page.getByTestId('pause-button').tap()
  await expect.poll(() => hear(page)).toBeLessThan(0.001)

  const before = await namesOf(projectId)
  await touchTrack(page, 'Drums')
  await pressItem(page, 'duplicate-button')
  await expect.poll(() => namesOf(projectId)).toHaveLength(before.length + 1)
  await pressItem(page, 'delete-button')
  // Has to be seen before the undo: the song had `before.length + 1` tracks before the deletion
  // too, so the last count could otherwise pass without any undo.
  await expect.poll(() => namesOf(projectId)).toEqual(before)
  await page.getByTestId('undo-button').tap()
  await page.getByText('Undo: Delete track').waitFor()
  // Also makes sure that the undo is on the service before the reload drops what only the page
  // knows.
  await expect.poll(() => namesOf(projectId)).toHaveLength(before.length + 1)

  await page.reload()
  await page.getByTestId('play-button').waitFor({ timeout: 60_000 })
  // Without `exact`, the name matches any button that contains it, so a copy with a longer name
  // counts as well.
  await expect.poll(() => page.getByRole('button', { name: 'Drums' }).count()).toBeGreaterThan(1)
})

test('no message offers to undo what was done before something else', async () => {
  const { page } = await openFirstSong(await app.studio.signIn('nina'))
  const offer = page.getByTestId('snackbar-undo')
  const remove = async (name: string) => {
    await touchTrack(page, name)
    await pressItem(page, 'delete-button')
    await offer.waitFor()
    // By then people have seen what lies where they tapped.
    await page.waitForTimeout(500)
  }
  await remove('Drums')
  // The wait for the file chooser is listed first, so it listens before the tap that opens it.
  await Promise.all([page.waitForEvent('filechooser'), press(page, 'Import')])
  await offer.waitFor({ state: 'hidden', timeout: 2000 })
  await remove('Bass')
  // The second way to move on: leaving the studio, where the first was opening an import.
  await page.goBack()
  await offer.waitFor({ state: 'hidden', timeout: 2000 })
})

/**
 * Five minutes, the limit for one wait. The next test has two such waits, for the mix in the list
 * and for the file, and so gets 600,000 ms.
 */
const mixing = 300_000

test('a finished song plays from the list, and leaves as a file under its name', {
  timeout: 2 * mixing,
}, async () => {
  const listener = await app.studio.signIn('dora')
  new FirstSong(app.studio.database, app.studio.folder).give(listener.user)
  const page = await app.enter(listener)
  // The service mixes in the time that others leave it.
  await page.getByRole('button', { name: 'Play' }).tap({ timeout: mixing })
  await page.getByTestId(/^floating-player-/).waitFor()
  await page.getByRole('button', { name: 'Search' }).tap()
  await page.getByPlaceholder('Search for projects…').fill('A song of somebody else')
  await page.getByText('Nothing found').waitFor()
  // Neither the song nor the search goes on where nothing shows it.
  await press(page, 'Settings')
  await press(page, 'Projects')
  // Finding "Play" again takes both: a list that no search narrows, and a song that has stopped.
  await page.getByRole('button', { name: 'Play' }).tap()
  await page.getByTestId(/^floating-player-/).tap()
  await page.getByTestId('detailed-player-export-button').tap()
  // Listens before the tap, or a quick download could pass unnoticed.
  const download = page.waitForEvent('download', { timeout: mixing })
  await page.getByRole('button', { name: /WAV/ }).tap()
  const file = await download
  expect(file.suggestedFilename()).toBe('Paper Boats.wav')
  // A minute and a half of stereo.
  expect((await stat(await file.path())).size).toBeGreaterThan(90 * 44_100 * 6)
})

test('what plays in the list ends when the studio comes, however long that takes', async () => {
  const listener = await app.studio.signIn('lotte')
  new FirstSong(app.studio.database, app.studio.folder).give(listener.user)
  const page = await app.enter(listener)
  // A locator looks anew at each use, so this one serves before, during and after the visit to the
  // studio.
  const play = page.getByRole('button', { name: 'Play, Paper Boats' })
  await expect.poll(() => play.isEnabled(), { timeout: mixing }).toBe(true)
  // Holds the first journal request until the list shows "Pause", which means that the song plays.
  // The studio thus can't finish loading before the music has begun, and the race comes out the
  // same each time.
  await page.route(
    '**/projectjournals/**',
    async (route) => {
      await page.getByRole('button', { name: 'Pause, Paper Boats' }).waitFor()
      await route.continue()
    },
    { times: 1 },
  )
  await page.getByRole('button', { name: 'Project: Paper Boats' }).tap()
  await page.waitForURL(/studio/)
  // Tapped after the address has changed but while the journal is still held. This tap is what
  // lets the request go on.
  await play.tap()
  await page.getByTestId('play-button').waitFor()
  await page.goBack()
  // "Play" instead of "Pause" shows that the music ended with the arrival of the studio.
  await play.waitFor()
})

test('those who make the app share a song as their own device mixes it', async () => {
  const settings = join(app.studio.folder, 'settings.json')
  await writeFile(settings, '{"staffEmailDomain": "@example.org"}')
  // Runs even if the test fails. The other tests use the same service folder and must not find
  // these settings.
  onTestFinished(() => rm(settings))
  const { page, open } = await listFirstSong(await app.studio.signIn('mia'))
  // Two groups of files, each held back by a promise of its own, so that they can be let through
  // one after the other.
  const late = ['*.not', 'sampinst/**'].map((files) => ({ files, ...Promise.withResolvers<void>() }))
  for (const { files, promise } of late)
    await page.route(`**/${files}`, (route) => promise.then(() => route.continue()))
  await open()
  let isShared = false
  // `finally` also runs when the wait fails, so the flag means that the waiting is over, which
  // before the last release would be too early either way.
  const download = page.waitForEvent('download', { timeout: mixing }).finally(() => {
    isShared = true
  })
  await page.getByRole('button', { name: 'Mixdown' }).tap()
  // After 15 seconds both groups are missing, after 30 only the second. A mix that went ahead
  // without them would have arrived by then and fail the check, which names the group.
  for (const { files, resolve } of late) {
    await page.waitForTimeout(15_000)
    expect(isShared, files).toBe(false)
    resolve()
  }
  const file = await download
  expect(file.suggestedFilename()).toBe('Paper Boats.wav')
  // 90 seconds of 48,000 frames with 4 bytes each are 17,280,000 bytes, less than the 23,814,000
  // asked of the file in the list test.
  expect((await stat(await file.path())).size).toBeGreaterThan(90 * 48_000 * 4)
})

test('two people hear and see what each of them does to one song', async () => {
  const [ada, ben] = [await app.studio.signIn('anna'), await app.studio.signIn('ben')]
  const { page: hers, projectId } = await openFirstSong(ada)
  const invite = { id: projectId, recipients: JSON.stringify([ben.user.username]), roles: '' }
  expect((await ada.post(collaborationCalls.inviteGroup.path, invite)).json()).toEqual({ failed: [] })
  // He enters after the invitation was sent, so it is there when his page loads.
  const his = await app.enter(ben)
  await his.getByRole('button', { name: /^Invite: / }).tap()
  await press(his, 'Accept')
  await his.getByTestId('play-button').tap()
  await expect.poll(() => hear(his), { timeout: 90_000 }).toBeGreaterThan(0.02)
  await hers.getByTestId('avatar-pile-button').waitFor({ timeout: 30_000 })

  await touchTrack(hers, 'Bass')
  await pressItem(hers, 'delete-button')
  const bass = his.getByRole('button', { name: 'Bass', exact: true })
  // What adds a bass stays.
  await expect.poll(() => bass.count()).toBe(1)
  // One look without polling: his music has to be going on at this moment, not to come back later.
  expect(await hear(his)).toBeGreaterThan(0)
})

/** How many pieces the device has of what somebody sings: on a busy machine it takes seconds for each. */
const countPieces = (page: Page, userId: number) =>
  page.evaluate(
    async (folderName) => {
      // Without `create`, a missing folder makes this fail instead of counting as zero.
      const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle(folderName)
      let count = 0
      for await (const [name, file] of folder.entries()) {
        // Names are stored encoded: `takes%2Fa%2F3` is a piece, `takes%2Fa%2Fname` is not. Files
        // that are still empty don't count either.
        const isPiece = /^takes.*%2F\d+$/.test(name) && file instanceof FileSystemFileHandle
        if (isPiece && (await file.getFile()).size > 0) count++
      }
      return count
    },
    encodeURIComponent(`projects/ideas-${userId}`),
  )

test('a song has the title that it was given last, in the song or in the list', async () => {
  const singer = await app.studio.signIn('gail')
  const { page } = await openFirstSong(singer)
  const rename = async (title: string) => {
    await page.getByRole('textbox').fill(title)
    await press(page, 'Done')
  }
  const titleIn = (where: Page, title: string) => where.getByRole('heading', { name: title }).waitFor()
  const listed = (where: Page, title: string) => where.getByRole('button', { name: `Project: ${title}` })
  await page.getByTestId('studio-menu-button').tap()
  await press(page, 'Rename project')
  await rename('Inside')
  await titleIn(page, 'Inside')
  // A second phone of the same person shares no storage with the first, so the title can only come
  // to it through the service.
  const other = await app.enter(singer)
  await listed(other, 'Inside').tap()
  await titleIn(other, 'Inside')

  await page.getByRole('button', { name: 'Go back' }).tap()
  await listed(page, 'Inside').click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Rename' }).tap()
  await rename('Outside')
  // The other phone still has the song open, and must show a title given in the list without a
  // reload.
  await titleIn(other, 'Outside')
  await listed(page, 'Outside').tap()
  await titleIn(page, 'Outside')
})

test('what is sung lands where it was sung, and outlives a page that dies', async () => {
  const singer = await app.studio.signIn('carla')
  const page = await app.enter(singer)
  await page.getByTestId('new-project-button').tap()
  await page.waitForURL(/studio/)
  const [{ projects }] = (await singer.get(folderCalls.searchSkeleton.path)).json()
  const projectId: string = projects[0].id
  await press(page, 'Voice')
  await page.getByTestId('record-button').tap()
  await page.getByRole('button', { name: 'Stop recording' }).waitFor()
  await page.waitForTimeout(4000)
  await page.getByTestId('record-button').tap()
  const takes = async () => (await tracksOf(projectId)).flatMap(({ regions }) => regions)
  await expect.poll(takes).toHaveLength(1)
  expect((await takes())[0]).toMatchObject({ startBeat: 0 })
  // The pieces have to be gone before the next recording, or the count below would include those
  // of the first take.
  await expect.poll(() => countPieces(page, singer.user.id)).toBe(0)

  // Two taps at once count as one.
  await page.waitForTimeout(300)
  await page.getByTestId('record-button').tap()
  await page.getByRole('button', { name: 'Stop recording' }).waitFor()
  // At least three pieces must be stored before the page goes, so that there is something to
  // recover.
  await expect.poll(() => countPieces(page, singer.user.id)).toBeGreaterThan(2)
  // Reloads in the middle of the recording, without a stop, as if the page had died.
  await page.reload()
  await page.getByText('Your last recording was interrupted.').waitFor({ timeout: 120_000 })
  // The first take and the recovered one: neither lost nor doubled.
  await expect.poll(takes, { timeout: 120_000 }).toHaveLength(2)
})
