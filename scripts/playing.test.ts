import { writeLargeSong } from '@quavella/acp_platform/testing/writeLargeSong'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { hear } from './testing/hear.ts'
import { selectTrack } from './testing/selectTrack.ts'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start({ leadsNewcomers: false })
})
afterAll(() => app.close())

/** Somebody with a new song, on a phone that can be heard and touched with several fingers. */
async function openSong(name: string) {
  const page = await app.enter(await app.studio.signIn(name), 'home')
  await page.getByTestId('new-project-button').tap()
  const protocol = await page.context().newCDPSession(page)
  const fingerOn = async (testId: string, id: number) => {
    const box = await page.getByTestId(testId).boundingBox()
    if (!box) throw new Error(`Nobody sees ${testId}`)
    return { x: box.x + box.width / 2, y: box.y + box.height / 2, id }
  }
  type Finger = Awaited<ReturnType<typeof fingerOn>>
  /** All fingers that are down with these. */
  const press = (...touchPoints: readonly Finger[]) =>
    protocol.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [...touchPoints] })
  const lift = (...touchPoints: readonly Finger[]) =>
    protocol.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [...touchPoints] })
  /** From the left to the right edge, at the height of this element. */
  const swipeRight = async (testId: string) => {
    const finger = await fingerOn(testId, 0)
    await press({ ...finger, x: 90 })
    for (let x = 100; x < 380; x += 10) {
      await protocol.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ ...finger, x }] })
    }
    await lift()
  }
  return { page, press, lift, fingerOn, swipeRight }
}

test('keys sound as long as fingers hold them, and what was played becomes a region', async () => {
  const { page, press, lift, fingerOn } = await openSong('ada')
  await page.getByText('Synth', { exact: true }).tap()
  await page.getByRole('button', { name: 'Jam' }).tap()
  // The keys slide in.
  await page.getByTestId('A1').tap({ trial: true })
  const chord = [await fingerOn('A1', 0), await fingerOn('E2', 1)]
  await press(...chord)
  // The metronome of an empty song stops with it.
  await page.getByTestId('pause-button').waitFor()
  const third = await fingerOn('pause-button', 2)
  await press(...chord, third)
  await lift(third)
  await page.getByTestId('play-button').waitFor()
  await expect.poll(() => hear(page)).toBeGreaterThan(0.01)
  await lift(...chord)
  await expect.poll(() => hear(page)).toBeLessThan(0.001)

  await page.getByTestId('save-jam-button').tap()
  await page.getByTestId('confirm-button').waitFor()
  // A button that has just come under the finger takes no press.
  await page.waitForTimeout(1000)
  await page.getByTestId('confirm-button').tap()
  await page.getByTestId('save-jam-button').waitFor()
  await page.getByTestId('edit-button').tap()
  await expect.poll(() => page.locator('[data-note]').count()).toBe(2)
})

test('a beat is written while it plays, and each step can be taken back', async () => {
  const { page, swipeRight } = await openSong('bob')
  await page.getByText('Drums', { exact: true }).tap()
  await page.getByRole('button', { name: 'Beat maker' }).tap()
  const notes = page.locator('[data-note]')
  await expect.poll(() => notes.count()).toBe(4)
  await expect.poll(() => hear(page)).toBeGreaterThan(0.05)
  await page.getByTestId('sequencer-cells').tap({ position: { x: 80, y: 80 } })
  await expect.poll(() => notes.count()).toBe(5)
  await page.getByTestId('undo-button').tap()
  await page.getByText('Undo: Add note').waitFor()
  await expect.poll(() => notes.count()).toBe(4)

  // At its first step there is nothing to scroll to, and the browser would go back.
  await swipeRight('sequencer-cells')
  await page.waitForTimeout(1000)
  expect(await notes.count()).toBe(4)

  // Without its track the editor closes, and the message leaves free what can be added in its place.
  await page.getByTestId('undo-button').tap()
  const message = page.getByRole('status').getByText(/^Undo: /)
  await message.waitFor()
  await expect.poll(() => notes.count()).toBe(0)
  const { y, height } = (await message.boundingBox()) ?? { y: 0, height: 0 }
  const { y: top } = (await page.getByText('Loops', { exact: true }).boundingBox()) ?? { y: 0 }
  expect(y + height).toBeLessThan(top)
})

test('keys sound long before the recordings of the song have come that they are played to', async () => {
  const carol = await app.studio.signIn('carol')
  const tracks = 20
  await writeLargeSong(carol, app.origin, { id: 'large', title: 'Large', tracks, forKeys: true })
  const page = await app.enter(carol, 'home')
  const asked = new Set<string>()
  const [bass, waiting] = ['finger-bass', [] as (() => void)[]]
  await page.route(/\/sampinst\/.*\.ogg/, async (route) => {
    const [, instrument = ''] = /sampinst\/([^/]+)/.exec(route.request().url()) ?? []
    asked.add(instrument)
    if (instrument !== bass) await new Promise<void>((resolve) => waiting.push(resolve))
    await route.continue().catch(() => {})
  })
  await page.getByRole('button', { name: 'Project: Large' }).tap()
  await selectTrack(page, async () => {
    const box = await page.locator('[data-track]').first().boundingBox()
    return { x: 30 + (box?.x ?? 0), y: (box?.y ?? 0) + (box?.height ?? 0) / 2 }
  })
  await page.getByTestId('jam-button').tap()
  // Nothing comes before that, however long it has taken.
  const answers = setInterval(() => waiting.shift()?.(), 1000)
  onTestFinished(() => clearInterval(answers))
  const press = async () => {
    await page.getByTestId('A1').hover()
    await page.mouse.down()
    const level = await hear(page)
    await page.mouse.up()
    return level
  }
  await expect.poll(press).toBeGreaterThan(0.02)
  expect(asked).toContain(bass)
  expect(asked.size).toBeLessThan(tracks / 2)
})
