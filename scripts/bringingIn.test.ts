/*
 * Checks that recordings and audio files end up in the right songs, also when requests fail or
 * hang, the device is full or the browser refuses storage. The tests act on the page by touch, but
 * mostly judge by what the service holds, which songs and sent ask for past the page, so that
 * blocked routes don't disturb the answer. As uploads go on after the page looks finished, those
 * answers are mostly polled. Each test signs in under a name of its own, which keeps its songs
 * apart from the others in the shared app.
 */
import { presetCalls } from '@quavella/qv_api_client/contract/catalogue'
import { folderCalls, projectCalls } from '@quavella/qv_api_client/contract/projects'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { hear } from './testing/hear.ts'
import { WholeApp } from './testing/WholeApp.ts'

let app: WholeApp
beforeAll(async () => {
  app = await WholeApp.start()
})
afterAll(() => app.close())

/**
 * Signs in a new visitor and gives back the page along with a question to the service. The
 * question uses the visitor's own session and not the page, so it works while the page is cut off.
 */
async function enter(name: string) {
  const visitor = await app.studio.signIn(name)
  const page = await app.enter(visitor)
  /** The title of each song, and how many regions it has. */
  const songs = async () => {
    const [{ projects }] = (await visitor.get(folderCalls.searchSkeleton.path)).json()
    // Gives texts such as "First: 1" for a song with one region, counted over all its tracks.
    const counts = projects.map(async ({ id, title }: { id: string; title: string }) => {
      const song = await app.songOf(id)
      return `${title}: ${song.tracks.values.flatMap(({ regions }) => regions).length}`
    })
    // Sorted by text, so that the order in which the service lists the songs makes no difference.
    return (await Promise.all(counts)).sort()
  }
  return { page, songs }
}

const leaveSong = (page: Page) => page.getByRole('button', { name: 'Go back' }).tap()

/**
 * Stops at the filled-in title and leaves saving to the caller, who can disturb the network before
 * that.
 */
async function recordIdea(page: Page, title: string): Promise<void> {
  await page.getByTestId('quick-record-button-tap-target').tap()
  await page.waitForTimeout(2000)
  await page.getByText('Stop recording').tap()
  await page.getByRole('textbox').fill(title)
}

/** For two seconds, on a track of its own. */
async function sing(page: Page): Promise<void> {
  await page.getByText('Voice', { exact: true }).first().tap()
  await page.getByTestId('record-button').tap()
  // The two seconds count from when the recording runs, not from the tap. The same button then
  // ends it.
  await page.getByRole('button', { name: 'Stop recording' }).waitFor()
  await page.waitForTimeout(2000)
  await page.getByTestId('record-button').tap()
}

test('each idea becomes one song of its own, also when the list of songs cannot be had', async () => {
  const { page, songs } = await enter('ida')
  for (const title of ['First', 'Second']) {
    await recordIdea(page, title)
    // Blocked after the recording and before saving, so that the list is missing just when the
    // idea is to become a song.
    await page.route(`**${folderCalls.searchSkeleton.path}`, (route) => route.abort())
    await page.getByText('Save', { exact: true }).tap()
    await page.getByTestId('play-button').waitFor()
    // The list has to load again before the way back leads to it and the next idea can begin.
    await page.unrouteAll()
    await leaveSong(page)
  }
  await expect.poll(songs).toEqual(['First: 1', 'Second: 1'])
})

/** A WAV file with one channel. */
function wav(frames: number): Buffer {
  // Filling with ones makes each 16-bit sample 257 instead of silence. The header is written over
  // the first 44 bytes.
  const file = Buffer.alloc(44 + frames * 2, 1)
  file.write('RIFF')
  // The size leaves out the first 8 bytes: 48,000 frames make a file of 96,044 bytes, and 96,036
  // stands here.
  file.writeUInt32LE(36 + frames * 2, 4)
  file.write('WAVEfmt ', 8)
  file.writeUInt32LE(16, 16)
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(48_000, 24)
  // Bytes per second: 48,000 frames of 2 bytes each.
  file.writeUInt32LE(96_000, 28)
  file.writeUInt16LE(2, 32)
  file.writeUInt16LE(16, 34)
  file.write('data', 36)
  // With no frames this is 0, and the file is a header without any sound.
  file.writeUInt32LE(frames * 2, 40)
  return file
}

test('a file comes into the song that it was chosen for, or into none', async () => {
  const { page, songs } = await enter('otto')
  const pick = async () => {
    // Waiting starts before the tap, or the event could be missed. The chooser is given back
    // unanswered, so that a test can answer it much later.
    const chooser = page.waitForEvent('filechooser')
    await page.getByText('Import', { exact: true }).tap()
    return chooser
  }
  const open = async () => {
    await page.getByTestId('new-project-button').tap()
    return pick()
  }
  const choose = async (chooser: Awaited<ReturnType<typeof pick>>, frames: number) =>
    chooser.setFiles({ name: 'take.wav', mimeType: 'audio/wav', buffer: wav(frames) })
  // This chooser stays open while its song is left and a second song is made.
  const first = await open()
  await leaveSong(page)
  const second = await open()
  const refusal = page.getByText('Could not extract audio from this file')
  // Also waits until the message has gone, so that the next refusal can't be mistaken for this
  // one.
  const tells = async () => {
    await refusal.waitFor()
    await refusal.waitFor({ state: 'hidden' })
  }
  // Another song is open now.
  await choose(first, 48_000)
  await tells()
  // This chooser belongs to the open song, so here it is the empty file that is refused.
  await choose(second, 0)
  await tells()
  // Nobody could see its region.
  await choose(await pick(), 10)
  await refusal.waitFor()
  // Neither song may have got a region, whichever chooser the file came from.
  expect(await songs()).toEqual(['Untitled project: 0', 'Untitled project: 0'])
})

test('a file that takes long shows where it will lie, and can be called off', async () => {
  const { page, songs } = await enter('ivo')
  await page.getByTestId('new-project-button').tap()
  const choose = async (name: string, frames: number) => {
    const chooser = page.waitForEvent('filechooser')
    await page.getByText('Import', { exact: true }).tap()
    await (await chooser).setFiles({ name, mimeType: 'audio/flac', buffer: wav(frames) })
  }
  const converter = '**/convertWorker*'
  // A handler that does nothing leaves the request hanging. The import can't finish, and its sign
  // stays long enough to be cancelled.
  await page.route(converter, () => {})
  await choose('Concert.flac', 48_000 * 8)
  const sign = page.getByRole('progressbar', { name: 'Import Concert' })
  await sign.waitFor()
  await page.getByRole('button', { name: 'Cancel' }).tap()
  await sign.waitFor({ state: 'detached' })
  // The second import needs the converter, so it may load from here on.
  await page.unroute(converter)
  await choose('Song.flac', 48_000)
  await page.getByRole('button', { name: 'Song', exact: true }).waitFor()
  await expect.poll(songs).toEqual(['Untitled project: 1'])
  // With the converter free again, the cancelled file must not have turned up after all.
  await expect(page.getByRole('button', { name: 'Concert' }).count()).resolves.toBe(0)
})

test('what was imported is in sight, also when many tracks lie above it', async () => {
  const { page } = await enter('mel')
  // So low that five tracks don't fit above the play button without scrolling.
  await page.setViewportSize({ width: 390, height: 420 })
  await page.getByTestId('new-project-button').tap()
  for (const name of ['One', 'Two', 'Three', 'Four', 'Five']) {
    const chooser = page.waitForEvent('filechooser')
    await page.getByText('Import', { exact: true }).tap()
    await (await chooser).setFiles({ name: `${name}.wav`, mimeType: 'audio/wav', buffer: wav(48_000) })
    const track = page.getByRole('button', { name, exact: true })
    const buttons = await page.getByTestId('play-button').boundingBox()
    // The top of the new track has to lie more than 50 pixels above that of the play button: with
    // the button at 360, above 310.
    await expect.poll(async () => (await track.boundingBox())?.y).toBeLessThan((buttons?.y ?? 0) - 50)
  }
})

test('ideas and files come into songs also before the catalogue of sounds is here', async () => {
  const { page, songs } = await enter('uma')
  await page.route(`**${presetCalls.presetsAndInstruments.path}*`, (route) => route.abort())
  // The page had already loaded with the catalogue. Only a fresh start under the block leaves it
  // without one.
  await page.reload()
  await recordIdea(page, 'Idea')
  await page.getByText('Save', { exact: true }).tap()
  await page.getByTestId('play-button').waitFor()
  await leaveSong(page)
  await page.getByTestId('new-project-button').tap()
  const chooser = page.waitForEvent('filechooser')
  await page.getByText('Import', { exact: true }).tap()
  await (await chooser).setFiles({ name: 'take.wav', mimeType: 'audio/wav', buffer: wav(48_000) })
  await expect.poll(songs).toEqual(['Idea: 1', 'Untitled project: 1'])
})

test('a song whose edits arrive late can be played from the list by and by', async () => {
  const { page } = await enter('lia')
  await page.getByTestId('new-project-button').tap()
  const chooser = page.waitForEvent('filechooser')
  await page.getByText('Import', { exact: true }).tap()
  const edits = '**/wrappedEntries'
  // The edits hang without an error, so the service knows the song but not yet what is in it.
  await page.route(edits, () => {})
  await (await chooser).setFiles({ name: 'take.wav', mimeType: 'audio/wav', buffer: wav(48_000 * 3) })
  await page.getByTestId('play-button').waitFor()
  // Listens before leaving, since the list may ask for the song as soon as it shows.
  const described = page.waitForResponse(`**${projectCalls.project.path}*view=my*`)
  await leaveSong(page)
  expect(await (await described).json()).toMatchObject({ mixStatus: 'none' })
  await page.unroute(edits)
  // The service mixes it first, with all that others want of it.
  await page.getByText('0:03').waitFor({ timeout: 240_000 })
  expect(await page.getByRole('button', { name: 'Play' }).isEnabled()).toBe(true)
})

test('a full device says so, and files and takes come into the song and sound all the same', async () => {
  const singer = await app.studio.signIn('ora')
  const page = await app.enter(singer)
  await page.getByTestId('new-project-button').tap()
  const chooser = page.waitForEvent('filechooser')
  await page.getByText('Import', { exact: true }).tap()
  // Twenty seconds make 1,920,044 bytes, far more than the 100,000 that the device is allowed
  // below.
  const file = { name: 'take.wav', mimeType: 'audio/wav', buffer: wav(48_000 * 20) }
  const tools = await page.context().newCDPSession(page)
  // Set once the app has loaded and the chooser is on its way, so that it is the file that finds
  // no room.
  await tools.send('Storage.overrideQuotaForOrigin', { origin: app.origin, quotaSize: 100_000 })
  await (await chooser).setFiles(file)
  const message = page.getByText('This device is full.')
  await message.waitFor()
  /** Whether the service has the audio of each region, song by song. */
  const sent = async () => {
    const [{ projects }] = (await singer.get(folderCalls.searchSkeleton.path)).json()
    const ids: readonly string[] = projects.map(({ id }: { id: string }) => id)
    const songs = await Promise.all(ids.map((id) => app.songOf(id)))
    return songs.map((song) => song.audioRegions.map(({ audioData }) => audioData.serverId !== undefined))
  }
  // One song with one region whose audio has reached the service, although the device couldn't
  // keep it.
  await expect.poll(sent).toEqual([[true]])
  await page.getByTestId('play-button').tap()
  await expect.poll(() => hear(page)).toBeGreaterThan(0.001)
  await page.getByTestId('pause-button').tap()
  // The old message has to go first, or the wait after singing would be content with it.
  await message.waitFor({ state: 'hidden' })

  await leaveSong(page)
  await page.getByTestId('new-project-button').tap()
  await sing(page)
  await message.waitFor()
  await expect.poll(sent).toEqual([[true], [true]])
})

test('a private window says that it keeps nothing, and not that the device is full', async () => {
  // Stays blank until the script below is in place, as it takes effect with the next page that
  // loads.
  const page = await app.enter(await app.studio.signIn('pia'), 'about:blank')
  await page.addInitScript(() => {
    // Stands in for a browser that refuses its file storage with a SecurityError.
    navigator.storage.getDirectory = () => Promise.reject(new DOMException('Not here', 'SecurityError'))
  })
  await page.goto('home?disableExperiment=1')
  await page.getByTestId('new-project-button').tap()
  const chooser = page.waitForEvent('filechooser')
  await page.getByText('Import', { exact: true }).tap()
  await (await chooser).setFiles({ name: 'take.wav', mimeType: 'audio/wav', buffer: wav(48_000) })
  const message = page.getByText('This window keeps nothing.')
  await message.waitFor()
  // Once it has gone, seeing it again after singing means that the recording has brought it up
  // anew.
  await message.waitFor({ state: 'hidden' })
  await sing(page)
  await message.waitFor()
})
