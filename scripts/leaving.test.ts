/*
 * Checks what becomes of a song when somebody leaves it, deletes it, loses the network or closes
 * the app. The tests share one app and database, and keep apart by signing in under different
 * names. Most act through the page as a person would, then compare it with what the service has
 * stored. Other devices are played by calls to the service or by changes to the database, and
 * failures by requests that are held, refused or answered with an error.
 */
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { Projects } from '@quavella/service/projects/Projects'
import type { Page, Route } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
})
afterAll(() => app.close())

const press = (page: Page, name: string) => page.getByRole('button', { name }).tap()
/** Newcomers are asked about notifications before they see their songs. */
async function declineNotifications(page: Page) {
  const notNow = page.getByRole('button', { name: 'Not now' })
  await notNow.waitFor()
  // By then people have seen what lies where they tapped.
  await page.waitForTimeout(500)
  await notNow.tap()
}

/** Somebody with a new song open in the studio. */
async function openSong(name: string) {
  const visitor = await app.studio.signIn(name)
  const storageState = app.memoryOf(visitor, { hasShownOptOutWelcome: 'true', native_studio: 'true' })
  // Newcomers would be shown around first.
  const page = await app.takePhone('home?disableExperiment=1', { storageState })
  await press(page, 'New')
  // The exact name matters, since the buttons in the list are called "Project menu, Night Bus" and
  // would match as well.
  const menu = page.getByRole('button', { name: 'Project menu', exact: true })
  await menu.waitFor()
  const rename = async (title: string) => {
    await menu.tap()
    await page.getByRole('menuitem', { name: 'Rename project' }).tap()
    await page.getByRole('textbox').fill(title)
    await page.keyboard.press('Enter')
    // The list of songs behind the studio has the title too.
    await expect.poll(() => page.getByText(title).filter({ visible: true }).count()).toBe(1)
  }
  /** How far the service knows the song, and how far its last snapshot goes. */
  const saved = () =>
    app.studio.database.get<{ title: string; entries: number; snapshot: number | null }>(
      `SELECT title, (SELECT max(number) FROM journal WHERE project_id = projects.id) AS entries,
        (SELECT max(number) FROM snapshots WHERE project_id = projects.id) AS snapshot
       FROM projects WHERE owner_id = ?`,
      visitor.user.id,
    )
  // A rename is done when the title shows, not when it is saved, so tests poll saved, which asks
  // the database anew at each call. It looks for the song by its owner and therefore fits visitors
  // who own a single one.
  return { page, rename, saved }
}

test('a song is saved with a snapshot of its last state when somebody leaves it', async () => {
  const { page, rename, saved } = await openSong('ada')
  await rename('Night Bus')
  await press(page, 'Go back')
  // The snapshot has the number of the last journal entry, so no edit lies beyond it.
  await expect.poll(saved).toEqual({ title: 'Night Bus', entries: 2, snapshot: 2 })
})

test('whoever deletes the song that they have just left hears no more of it', async () => {
  const { page, rename, saved } = await openSong('hugo')
  await rename('Night Bus')
  await press(page, 'Go back')
  const failures: string[] = []
  // Listens from after the leaving on, so that a late request for the deleted song shows up here
  // as an answer of 400 or more.
  page.on('response', (answer) => void (answer.status() >= 400 && failures.push(answer.url())))
  await page.getByRole('button', { name: 'Project menu, Night Bus' }).press('Enter')
  await page.getByRole('menuitem', { name: 'Delete' }).tap()
  await press(page, 'OK')
  await expect.poll(saved).toBeUndefined()
  // Something that must not happen can't be waited for, so late requests and messages get three
  // seconds to appear.
  await page.waitForTimeout(3000)
  expect(await page.getByRole('dialog').count()).toBe(0)
  expect(failures).toEqual([])
})

test('a song that was deleted on another device says so, and goes from the list', async () => {
  const visitor = await app.studio.signIn('kim')
  for (const id of ['Boats', 'Cars'])
    await visitor.post(projectCalls.create.path, { id, title: id, opData: '[]' })
  const page = await app.enter(visitor)
  const boats = page.getByRole('button', { name: 'Project: Boats' })
  const cars = page.getByRole('button', { name: 'Project: Cars' })
  await boats.waitFor()
  const projects = new Projects(app.studio.database)
  // Removed behind the page's back, as another device would do it: the list still shows the song
  // when it is tapped.
  projects.remove('Boats')
  await boats.tap()
  await page.getByText('This project has been deleted.').waitFor()
  await press(page, 'Go to projects')
  await declineNotifications(page)
  await cars.waitFor()
  await expect.poll(() => boats.count()).toBe(0)

  // This time the song is already gone when the visitor deletes it from the list. That has to end
  // like any deletion, without an error.
  projects.remove('Cars')
  await page.getByRole('button', { name: 'Project menu, Cars' }).press('Enter')
  await page.getByRole('menuitem', { name: 'Delete' }).tap()
  await press(page, 'OK')
  await expect.poll(() => cars.count()).toBe(0)
  expect(await page.getByText('unexpected error').count()).toBe(0)
})

test('whoever sings in the song of a friend and deletes it at once leaves their voice there', async () => {
  const [ivo, jana] = [await app.studio.signIn('ivo'), await app.studio.signIn('jana')]
  await ivo.post(projectCalls.create.path, { id: 'duet', title: 'Duet', opData: '[]' })
  new Projects(app.studio.database).join('duet', jana.user.id, '')
  const page = await app.enter(jana)
  // A gate for the uploads: they wait here until the test resolves it, so the recording is
  // certainly not online when the song is deleted.
  const upload = Promise.withResolvers<void>()
  await page.route('**/upload/**', async (route) => {
    await upload.promise
    await route.continue()
  })
  await page.getByRole('button', { name: 'Project: Duet' }).tap()
  await page.getByText('Voice', { exact: true }).tap()
  await page.getByTestId('record-button').tap()
  await page.getByRole('button', { name: 'Stop recording' }).waitFor()
  await page.waitForTimeout(2000)
  await page.getByTestId('record-button').tap()
  await page.evaluate(() => history.back())
  await press(page, 'Go back')

  await page.getByRole('button', { name: 'Project menu, Duet' }).press('Enter')
  await page.getByRole('menuitem', { name: 'Delete' }).tap()
  await press(page, 'OK')
  await page.getByText('Not everything is saved online yet').waitFor()
  // Opened after the warning has been seen. Any earlier, the upload could finish first and the
  // warning might never show.
  upload.resolve()
  await expect.poll(() => page.getByText('Duet').filter({ visible: true }).count()).toBe(0)
  const { audioRegions } = await app.songOf('duet')
  // One region with a serverId: the voice reached the song of the friend although the song has
  // left the singer's list.
  expect(audioRegions.map(({ data }) => data.serverId !== undefined)).toEqual([true])
})

test('the back button closes what lies over a song before it leaves that', async () => {
  const { page } = await openSong('fay')
  const goBack = () => page.evaluate(() => history.back())
  const menu = page.getByRole('button', { name: 'Project menu', exact: true })
  const rename = page.getByRole('menuitem', { name: 'Rename project' })
  await menu.tap()
  await rename.waitFor()
  await goBack()
  await rename.waitFor({ state: 'hidden' })
  // The second round goes one layer further, from the menu to the field for the title. One step
  // back has to close that too, and the address must still be the studio's.
  await menu.tap()
  await rename.tap()
  await page.getByRole('textbox').waitFor()
  await goBack()
  await page.getByRole('textbox').waitFor({ state: 'hidden' })
  expect(new URL(page.url()).pathname).toBe('/app/studio')
  await goBack()
  await page.waitForURL(/home/)
})

test('whoever leaves a new song sees it on top of the list, however far down they were', async () => {
  const visitor = await app.studio.signIn('eve')
  for (let song = 1; song <= 20; song++) {
    await visitor.post(projectCalls.create.path, { id: `song${song}`, title: `Song ${song}`, opData: '[]' })
  }
  const page = await app.enter(visitor)
  // Song 1 was made first and is scrolled to as the far end of the list. Without the exact name,
  // Song 10 to Song 19 would match too.
  await page
    .getByRole('button', { name: 'Project: Song 1', exact: true })
    .evaluate((oldest) => oldest.scrollIntoView())
  await press(page, 'New')
  await press(page, 'Go back')
  const newest = page.getByRole('button', { name: 'Project: Untitled project' })
  const isInView = async () => {
    // The browser puts the list back to where it was before.
    await page.waitForTimeout(1000)
    // A row that is scrolled out above the window has a negative top, so a positive one means that
    // the list was not left far down.
    return newest.evaluate((row) => row.getBoundingClientRect().top > 0)
  }
  await expect.poll(isInView).toBe(true)
})

test('a new song is in the list without a network, and all others once that is back', async () => {
  const visitor = await app.studio.signIn('lena')
  const page = await app.enter(visitor)
  await press(page, 'New')
  await page.getByRole('button', { name: 'Project menu', exact: true }).waitFor()
  // Made through the service while the page is in the studio, and the network goes before the list
  // is seen again. So the list can't know this song until the connection is back.
  await visitor.post(projectCalls.create.path, { id: 'other', title: 'Made elsewhere', opData: '[]' })
  await page.context().setOffline(true)
  await press(page, 'Go back')
  await page.getByText("Couldn't fetch projects").waitFor()
  await page.getByRole('button', { name: 'Project: Untitled project' }).tap()
  await press(page, 'Go back')
  await page.getByRole('button', { name: 'Project: Untitled project' }).waitFor()
  await page.context().setOffline(false)
  // Nothing is tapped after the network returns: the list has to fetch the songs by itself.
  await page.getByRole('button', { name: 'Project: Made elsewhere' }).waitFor()
})

test('whoever gives up a song that does not come without a network is back at the others', async () => {
  const visitor = await app.studio.signIn('mia')
  await visitor.post(projectCalls.create.path, { id: 'far', title: 'Far away', opData: '[]' })
  const page = await app.enter(visitor)
  const song = page.getByRole('button', { name: 'Project: Far away' })
  await song.waitFor()
  // Set up once the list is there, so that the song can be tapped but its content can't come.
  await page.route('**/api/**', (route) => route.abort('connectionrefused'))
  await song.tap()
  await press(page, 'Cancel')
  await declineNotifications(page)
  await song.waitFor()
})

test('a song is saved as well when the app is closed right after an edit', async () => {
  const { page, rename, saved } = await openSong('bob')
  await rename('Last Train')
  await page.close()
  // The page closes with no wait after the rename. The title and both entries have to arrive all
  // the same, while the snapshot is left open here.
  await expect.poll(saved).toMatchObject({ title: 'Last Train', entries: 2 })
})

test('a song that the service does not give says so, and opens by itself once it does', async () => {
  const { page } = await openSong('gus')
  const requests = '**/api/projectjournals/**'
  await page.route(requests, (route) => route.fulfill({ status: 503, body: 'Back soon' }))
  await page.reload()
  await page.getByRole('heading', { name: "Quavella doesn't answer" }).waitFor()
  // From here on the requests get through, and the test neither reloads nor taps: the page has to
  // ask again on its own.
  await page.unroute(requests)
  await page.getByRole('button', { name: 'Project menu', exact: true }).waitFor()
})

test('a song that is on its way is called off by going elsewhere, and asked for anew when nothing is heard', async () => {
  const { page, rename } = await openSong('ines')
  await rename('Night Bus')
  await press(page, 'Go back')
  const song = page.getByRole('button', { name: 'Project: Night Bus' })
  await song.waitFor()
  // The song that was open last would be here at once.
  await page.reload()
  await song.waitFor()
  let isDown = true
  const held: Route[] = []
  // While isDown holds, requests are neither answered nor refused, so the page hears nothing at
  // all. The flag is read at each request, which lets the test end the outage without a new route.
  await page.route(/\/api\//, (route) => (isDown ? void held.push(route) : route.continue()))
  await song.tap()
  await page.getByRole('progressbar', { name: 'Loading' }).waitFor()
  await expect.poll(() => page.url()).toMatch(/studio$/)
  await press(page, 'Settings')
  await expect.poll(() => page.url()).toMatch(/home/)
  // Lets the held requests go after the visitor has moved on. Their late answers must not pull the
  // page from the settings back into the song.
  for (const route of held.splice(0)) await route.continue()
  await page.getByRole('heading', { name: 'Settings' }).waitFor()

  await press(page, 'Projects')
  await song.tap()
  const retry = page.getByRole('button', { name: 'Retry' })
  // The second try hangs as well, as isDown is still true. The long timeout leaves the page time
  // to give up waiting and offer the button.
  await retry.waitFor({ timeout: 25_000 })
  isDown = false
  await retry.tap()
  await page.getByRole('button', { name: 'Project menu', exact: true }).waitFor()
})

test('an error that takes somebody out of their song offers the way back', async () => {
  const { page, rename } = await openSong('dora')
  await rename('Night Ferry')
  await page.evaluate(() => {
    // Thrown from a timer, the error is uncaught in the page. Thrown directly, it would just come
    // back to the test as a failed evaluate.
    setTimeout(() => {
      throw new Error('Broken')
    })
  })
  await press(page, 'Go back to studio')
  await page.getByRole('button', { name: 'Project menu', exact: true }).waitFor()
  expect(await page.getByText('Night Ferry').filter({ visible: true }).count()).toBe(1)
})

test('the browser asks before it closes the app when edits are kept nowhere else', async () => {
  const { page, rename } = await openSong('carl')
  // Shuts both places where an edit could be kept, the service and the browser's storage. It comes
  // after the song has opened and before the rename, so that this edit is the one at risk.
  await page.route('**/wrappedEntries', (route) => route.abort())
  await page.evaluate(() => {
    Storage.prototype.setItem = () => {
      throw new DOMException('The quota has been exceeded', 'QuotaExceededError')
    }
  })
  await rename('Ferry')
  const warning = page.getByText('Keep the app open.')
  await expect.poll(() => warning.isVisible()).toBe(true)
  // Starts to listen before the page is closed, or the question could come unnoticed. With
  // runBeforeUnload, close() doesn't wait for the page to be gone, so the test can go on to answer
  // it.
  const question = page.waitForEvent('dialog')
  await page.close({ runBeforeUnload: true })
  const dialog = await question
  expect(dialog.type()).toBe('beforeunload')
  await dialog.accept()
})
