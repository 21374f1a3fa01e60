/*
 * Starts one app for the tests here and leads a page through it. Two tests hand expectNoBarriers a
 * list of steps, each with a name, an action and a text or pattern; many actions carry on from
 * where the one before ended, so their order matters. The test between them sends raw touches
 * through pinch and reads how far the page is enlarged. The tests share the app and its database
 * until afterAll closes it.
 */
import { FirstSong } from '@quavella/service/FirstSong'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { expectNoBarriers } from './testing/expectNoBarriers.ts'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start({ leadsNewcomers: false })
})
afterAll(() => app.close())

test('nobody is shut out on the way in', async () => {
  // Starts blank, so that the wish for contrast is set before the app loads for the first time.
  const page = await app.takePhone('about:blank')
  // The colours of the sign-in providers are their own, unless somebody asks for more contrast.
  await page.emulateMedia({ contrast: 'more' })
  await expectNoBarriers(page, [
    ['start', () => page.goto(''), 'Make music together!'],
    ['log-in', () => page.goto('login'), 'Forgot your password?'],
    ['sign-up', () => page.goto('signup'), 'terms of use'],
    [
      'account',
      async () => {
        // Still on the sign-up page that the step before has opened.
        await page.getByLabel('Email').fill('ada@example.org')
        await page.keyboard.press('Enter')
      },
      'Repeat the text above',
    ],
    [
      'question',
      () => page.getByRole('button', { name: 'Without a picture' }).press('Enter'),
      /^How much is /,
    ],
  ])
})

/** Two fingers in the middle of the screen, one above the other. */
async function pinch(page: Page, from: number, to: number): Promise<number> {
  const protocol = await page.context().newCDPSession(page)
  const { width, height } = page.viewportSize() ?? { width: 0, height: 0 }
  // The distance is the whole gap between the fingers: with a height of 800, a distance of 100
  // puts them at 350 and 450. Finger 0 is the upper one.
  const touch = (type: 'touchStart' | 'touchMove', distance: number) =>
    protocol.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: [-1, 1].map((side, id) => ({ id, x: width / 2, y: (height + side * distance) / 2 })),
    })
  await touch('touchStart', from)
  // Ten even moves: from 100 to 300 the gap grows by 20 each time, with 120 first and 300 last.
  for (let step = 1; step <= 10; step++) await touch('touchMove', from + ((to - from) * step) / 10)
  await protocol.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await page.waitForTimeout(300)
  // Without a visual viewport this is NaN, which fails each comparison below.
  return page.evaluate(() => Number(visualViewport?.scale))
}

test('two fingers enlarge every page but the studio, and bring each back to its size', async () => {
  const eve = await app.studio.signIn('eve')
  new FirstSong(app.studio.database, app.studio.folder).give(eve.user)
  const page = await app.enter(eve, 'home')
  const song = page.getByRole('button', { name: /^Project:/ })
  await song.waitFor()
  // A page that is still busy may miss the fingers.
  await expect.poll(() => pinch(page, 100, 300)).toBeGreaterThan(1.5)
  await song.press('Enter')
  await page.getByTestId('play-button').waitFor()
  // Closing the fingers first shows that nothing is left of the enlargement from the list. Then
  // the gesture that enlarged the list has to change nothing here.
  expect(await pinch(page, 500, 50)).toBe(1)
  expect(await pinch(page, 100, 300)).toBe(1)
})

test('nobody is shut out of the list, the studio and its editors', async () => {
  const ada = await app.studio.signIn('ada')
  new FirstSong(app.studio.database, app.studio.folder).give(ada.user)
  const page = await app.enter(ada, 'home')
  /** By keyboard: a touch waits until what has just come is seen. */
  const press = (name: string | RegExp) =>
    page
      .getByRole('button', { name, exact: typeof name === 'string' })
      .first()
      .press('Enter')
  const leave = () => page.keyboard.press('Escape')
  // Gives back an action for the list of steps below; nothing is pressed yet.
  const choose = (name: string) => async () => {
    await press('Project menu')
    await page.getByRole('menuitem', { name }).press('Enter')
  }
  const edit = (track: string, name: string) => async () => {
    // Closes what the step before has opened, so that the button of the track can be reached.
    await leave()
    await press(track)
    await press(name)
  }
  await expectNoBarriers(page, [
    ['list', () => page.reload(), 'Paper Boats'],
    ['settings', () => press('Settings'), 'Theming'],
    [
      'licences',
      () => page.getByRole('link', { name: 'Sounds and licenses' }).press('Enter'),
      'The sounds of the studio',
    ],
    [
      'search',
      async () => {
        await press('Cancel')
        await press('Projects')
        await press('Search')
        await page.getByPlaceholder('Search for projects…').fill('Nobody’s')
      },
      'Nothing found',
    ],
    [
      'studio',
      async () => {
        await press('Cancel')
        await press(/^Project:/)
      },
      / bpm/,
    ],
    ['menu', () => press('Project menu'), 'Change tempo'],
    ['tempo', () => leave().then(choose('Change tempo')), 'Tap the tempo you want'],
    ['key', () => leave().then(choose('Change key')), 'Major'],
    ['track', () => leave().then(() => press('Drums')), 'Duplicate'],
    ['volume', () => press('Volume'), 'Done'],
    ['sounds', edit('Drums', 'Presets'), 'Acoustic Kits'],
    ['effects', edit('Drums', 'Effects'), 'Add more effects'],
    ['keys', edit('Bass', 'Jam'), 'Listen to jam'],
    [
      'loops',
      async () => {
        // The editor, and the inspector below it.
        await leave()
        // The inspector has this button, so waiting for it keeps the second Escape from coming
        // before the editor has made way.
        await page.getByRole('button', { name: 'Duplicate' }).waitFor()
        await leave()
        await press('Loops')
      },
      'Top picks',
    ],
  ])
})
