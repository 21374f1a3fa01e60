/*
 * Makes a whole song with key presses alone, from the login to the shared link. Listener is the
 * user's side: it moves on by Tab, reads the focused element as a screen reader would name it, and
 * waits for the focus to arrive where the app should put it. The page itself is mostly used to
 * wait for something or to read a value. What the keys have done to the song is checked with the
 * service, through a second session of the same account. The test is one long chain, in which each
 * part starts from the focus that the last one left.
 */
import { folderCalls } from '@quavella/qv_api_client/contract/projects'
import { testPassword } from '@quavella/service/testing/TestStudio'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start({ leadsNewcomers: false })
})
afterAll(() => app.close())

/** Somebody who has a keyboard, and hears what a screen reader says. */
class Listener {
  private readonly page: Page

  constructor(page: Page) {
    this.page = page
  }

  /** What has the focus, such as `button "Drums"`. */
  async hear(): Promise<string> {
    // Having no focus is an answer too, and not an error, so that expectAt can go on asking.
    const focused = this.page.locator(':focus')
    if ((await focused.count()) === 0) return 'nothing'
    // It may go on, or away, in between.
    const snapshot = await focused.ariaSnapshot({ timeout: 1000 }).catch(() => 'nothing')
    // The first line of the snapshot describes the element itself, and its children follow. "-
    // button "Drums"" becomes "button "Drums"", also without the quote that stands before some
    // lines.
    return (snapshot.split('\n')[0] ?? '').replace(/^- '?/, '')
  }

  /** The focus has gone there by itself. */
  async expectAt(name: string | RegExp): Promise<void> {
    // A string may be any part of what is heard, so a name without its closing quote also fits
    // longer names.
    const isThere = typeof name === 'string' ? expect.stringContaining(name) : expect.stringMatching(name)
    await expect.poll(() => this.hear()).toEqual(isThere)
  }

  /** Goes on to what is called so, whatever lies between. */
  async find(name: string | RegExp): Promise<void> {
    // Nothing has been passed at first, so at least one Tab is pressed, even if the focus is
    // already there. In that case press is the one to use. After 71 steps without a match it gives
    // up and tells what it came by.
    const passed: string[] = []
    const isFound = (text: string) => (typeof name === 'string' ? text.includes(name) : name.test(text))
    while (!isFound(passed.at(-1) ?? '')) {
      if (passed.length > 70) throw new Error(`Tab leads to no ${name}, but to ${passed.join(', ')}`)
      await this.page.keyboard.press('Tab')
      passed.push(await this.hear())
    }
  }

  async press(...keys: readonly string[]): Promise<void> {
    for (const key of keys) await this.page.keyboard.press(key)
  }

  async choose(name: string | RegExp): Promise<void> {
    await this.find(name)
    await this.press('Enter')
  }

  async type(name: string, text: string): Promise<void> {
    // With both quotes the whole name has to fit, and the focus is in the field before any key is
    // typed.
    await this.find(`textbox "${name}"`)
    await this.page.keyboard.type(text)
  }

  /** As long as a key of an instrument is held. */
  async hold(key: string, milliseconds: number): Promise<void> {
    await this.page.keyboard.down(key)
    await this.page.waitForTimeout(milliseconds)
    await this.page.keyboard.up(key)
  }

  /** A message that comes without the focus. */
  async expectMessage(text: string): Promise<void> {
    // Joins the texts of all status elements, so it doesn't matter which of them carries the
    // message.
    const messages = async () => (await this.page.getByRole('status').allTextContents()).join()
    await expect.poll(messages).toContain(text)
  }
}

test('a song of three tracks is made, moved about, exported and shared by keyboard alone', async () => {
  const { email } = await app.studio.createUser('ada')
  const page = await app.takePhone('login')
  const ada = new Listener(page)
  await ada.expectAt('heading "Welcome back!"')
  await ada.type('Email or username', email)
  await ada.type('Password', testPassword)
  await ada.press('Enter')
  await ada.expectAt(/heading "(Projects|Don't miss a thing!)"/)
  // Doesn't wait, and needn't: the line above has made sure that one of the two headings has the
  // focus.
  if (await page.getByText("Don't miss a thing!").isVisible()) await ada.choose('button "Not now"')
  await ada.expectAt('heading "Projects"')
  await ada.choose('button "New"')
  await ada.expectAt('heading "Untitled project"')

  // A session apart from the page, used to find the id of the new song.
  const visitor = await app.studio.visitor()
  await visitor.logIn(email)
  const [{ projects }] = (await visitor.get(folderCalls.searchSkeleton.path)).json()
  // Fetches the song anew at each call, so that polling sees edits as they arrive.
  const tracks = async () => [...(await app.songOf(projects[0].id)).tracks.values]
  const drumStarts = async () => {
    const drums = (await tracks()).find(({ name }) => name.startsWith('Drums'))
    return drums?.regions.map(({ startBeat }) => startBeat).toSorted((a, b) => a - b)
  }

  await ada.choose('button "Drums"')
  await ada.expectAt('dialog "Add drums"')
  await ada.choose('button "Beat maker"')
  await ada.expectAt('region "Steps"')
  await ada.find('gridcell "Bass drum, bar 1, beat 1"')
  // Two rows down from the bass drum is the closed hi-hat, one column to the right is beat 1.25,
  // and Space sets the step.
  await ada.press('ArrowDown', 'ArrowDown', 'ArrowRight', 'Space')
  await ada.expectAt('gridcell "Closed hi-hat, bar 1, beat 1.25" [selected]')
  await ada.press('Escape')
  await ada.expectAt('region "Drums"')

  await ada.choose('button "Move"')
  await ada.expectAt('slider "Scroll to move"')
  // Home goes to the start, and each arrow moves on by one beat. Four beats are 2 s here, as a
  // beat lasts half a second.
  await ada.press('Home', 'ArrowRight', 'ArrowRight', 'ArrowRight', 'ArrowRight')
  await ada.choose('button "Confirm"')
  await ada.expectAt('region "Drums"')
  await ada.expectMessage('Drums, 2 s')
  await ada.choose('button "Duplicate"')
  await ada.expectMessage('Drums, 4 s')
  await ada.expectAt('button "Duplicate"')
  await ada.find('slider "Timeline"')
  // The timeline is still on its way to the copy.
  const timeline = page.getByRole('slider', { name: 'Timeline' })
  await expect.poll(() => timeline.getAttribute('aria-valuetext')).toBe('4 s')
  // One beat further, from 4 s to 4.5 s, is beat 9, which lies within the copy that starts at beat
  // 8.
  await ada.press('ArrowRight')
  await expect.poll(() => timeline.getAttribute('aria-valuetext')).toBe('4.5 s')
  await ada.choose('button "Split"')
  await ada.expectMessage('Drums, 4.5 s')
  // The first region starts at beat 4, the copy at 8, and the split adds a third that starts at 9.
  await expect.poll(drumStarts).toEqual([4, 8, 9])
  await ada.press('Escape')
  await ada.expectAt('button "Drums"')
  await ada.choose('button "Undo"')
  await ada.expectMessage('Undo: Split region')
  await expect.poll(drumStarts).toEqual([4, 8])

  await ada.choose('button "Loops"')
  await ada.expectAt('region "Loops"')
  await ada.choose('button "Loose Change')
  await ada.expectAt(/Loose Change.* \[pressed\]/)
  await ada.choose('button "Add loop"')
  await ada.expectAt('button "Loose Change')
  await ada.press('Escape')
  // The loop in the list and its new track have similar names. Without this wait the next check
  // could pass on the button in the list.
  await page.getByRole('region', { name: 'Loops' }).waitFor({ state: 'detached' })
  await ada.expectAt('button "Loose Change')

  await ada.choose('button "Synth"')
  await ada.choose('button "Jam"')
  await ada.expectAt('region "Jam"')
  // Any key of the instrument will do, such as "C4" or "Bb3".
  await ada.find(/button "[A-G]b?\d"/)
  await ada.hold('Space', 400)
  await ada.press('ArrowRight')
  await ada.hold('Space', 400)
  await ada.choose('button "Listen to jam"')
  await ada.expectAt('button "Confirm"')
  // The focus is on the button already, and choose would press Tab first and leave it.
  await ada.press('Enter')
  await ada.expectAt('button "Edit"')
  await ada.press('Escape')
  await ada.expectAt('region "Synth"')

  await ada.choose('button "Volume"')
  await ada.expectAt('region "Volume"')
  await ada.find('slider "Volume"')
  await ada.press('PageDown')
  await ada.choose('button "Done"')
  await ada.expectAt('region "Synth"')
  await ada.choose('button "Effects"')
  await ada.expectAt('region "Effects"')
  await ada.choose('button "Chorus"')
  await ada.choose('button "Add Chorus effect"')
  await ada.expectAt('button "Chorus"')
  // Volume and effects reach the service after the page shows them. One PageDown has to come out
  // as -1.
  await expect
    .poll(async () => (await tracks()).find(({ name }) => name.startsWith('Synth'))?.mixerChannelState)
    .toMatchObject({ volume: { value: -1 }, inserts: { length: 2 } })
  await ada.press('Escape')
  await ada.expectAt('region "Synth"')
  await ada.press('Escape')
  await ada.expectAt('button "Synth"')

  await ada.choose('button "Project menu"')
  await ada.expectAt('menuitem "Rename project"')
  await ada.press('Enter')
  await ada.expectAt('textbox "Rename project"')
  // Selects the old name, so that typing replaces it instead of adding to it.
  await ada.press('ControlOrMeta+A')
  await page.keyboard.type('Kitchen Table')
  await ada.press('Enter')
  await ada.expectAt('button "Project menu"')

  // Listens before the export starts and allows four minutes, as the file has to be made first.
  const download = page.waitForEvent('download', { timeout: 240_000 })
  await ada.press('Enter')
  await ada.expectAt('menuitem "Rename project"')
  // End jumps to the last entry of the menu, which opens the export.
  await ada.press('End', 'Enter')
  await ada.expectAt('dialog "Export"')
  await ada.choose('button "MP3')
  expect((await download).suggestedFilename()).toBe('Kitchen Table.mp3')
  await ada.expectAt('button "Project menu"')

  await ada.choose('button "Invite"')
  await ada.expectAt('dialog "Invite collaborators"')
  await ada.choose('button "Share collaboration link')
  await ada.expectMessage('Link copied')
  await ada.press('Escape')
  await ada.expectAt('button "Invite"')
  await ada.choose('button "Go back"')
  await ada.expectAt('button "New"')
  await ada.find('button "Project: Kitchen Table"')
  // Drums, loop and synth: the copy and the split made more regions, but no more tracks.
  expect((await tracks()).length).toBe(3)
})
