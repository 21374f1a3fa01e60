import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { AddNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { Origins } from '@quavella/qapirequest/Origins'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { SampledInstrumentProfile } from '@quavella/qproject/instruments/InstrumentProfile'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { FirstSong } from '@quavella/service/FirstSong'
import { Member } from '@quavella/service/testing/Member'
import { TestStudio } from '@quavella/service/testing/TestStudio'
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { provideChromium } from '../../../../scripts/chromium.ts'

const appFolder = mkdtempSync(join(tmpdir(), 'quavella-app-'))
const studio = new TestStudio(appFolder)
let port: number
let ada: Awaited<ReturnType<TestStudio['signIn']>>

beforeAll(async () => {
  // In this process it would leave the benchmarks with the React that people get.
  const build = resolve(import.meta.dirname, '../../../../scripts/testing/buildInto.ts')
  execFileSync(process.execPath, [build, appFolder])
  port = Number(new URL(await studio.service.listen({ port: 0, host: 'localhost' })).port)
  Origins.web = Origins.storage = `http://localhost:${port}`
  Origins.static = `${Origins.web}/static`
  ada = await studio.signIn('ada')
  new FirstSong(studio.database, studio.folder).give(ada.user)
  await ada.post(projectCalls.create.path, { id: 'large', title: 'Thirty tracks', opData: '[]' })
  await writeLargeSong('large')
}, 240_000)

afterAll(async () => {
  await studio.close()
  rmSync(appFolder, { recursive: true })
})

const drumChords = [['C1', 'Gb1'], ['Gb1'], ['D1', 'Gb1'], ['Gb1']]
const keyChords = ['C2 G2 C3 E3', 'A1 E2 C3 E3', 'F1 C2 A2 F3', 'G1 D2 B2 G3'].map((chord) =>
  chord.split(' '),
)

/** Thirty tracks, each with another instrument of the catalogue, which play chords for two minutes. */
async function writeLargeSong(projectId: string): Promise<void> {
  const member = await Member.signIn(ada, port)
  await member.open(projectId)
  const presets = () => member.store.rootStateStream.value.get(PresetsState).views.getView('public').values
  await member.until(() => presets().length > 0)
  const instruments = new Map(
    presets().flatMap((preset) =>
      preset.profile instanceof SampledInstrumentProfile ? [[preset.profile.instrumentId, preset]] : [],
    ),
  )
  for (const preset of [...instruments.values()].slice(0, 30)) {
    const isDrums = preset.meta?.category.startsWith('Drums')
    const chords = isDrums ? drumChords : keyChords
    const notes = Array.from({ length: 60 }, (_, place) =>
      (chords[place % chords.length] ?? []).map((pitch) => Note.fromJson(`${4 * place},${pitch},0.7,3`)),
    ).flat()
    const noteData = NoteData.create(createUuid(), undefined, notes)
    const place = { startBeat: 0, length: 240, dataStartBeat: 0, dataEndBeat: 240 }
    const [trackId, regionId] = [createUuid(), createUuid()]
    const type = isDrums ? TrackType.drums : TrackType.keyboard
    await member.store.perform(
      new AddTrack(preset.displayName, preset, type, { trackId }).andThen(
        new AddNoteRegion({ ...plainRegion, trackId, regionId, noteData, ...place }),
      ),
      'persist',
      'Write',
    )
  }
  const isSent = () => member.project.noteRegions.every(({ data }) => data.serverId !== undefined)
  await member.until(() => isSent() && member.history.unacknowledged.length === 0)
  await member.close()
}

/** Somebody's phone with the list of their songs open, four times as slow as this machine. */
async function openPhone(browser: Browser): Promise<Page> {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    isMobile: true,
  })
  const url = `http://localhost:${port}`
  await context.addCookies(Array.from(ada.cookies, ([name, value]) => ({ name, value, url })))
  const page = await context.newPage()
  await page.addInitScript(() => {
    localStorage.setItem('hasShownOptOutWelcome', 'true')
    localStorage.setItem('native_studio', 'true')
  })
  const protocol = await context.newCDPSession(page)
  await protocol.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await page.goto(`${url}/app/home?disableExperiment=1`)
  return page
}

/** Megabytes of the device that the page takes, with its engine and workers. Linux tells. */
async function weigh(browser: Browser): Promise<number> {
  const protocol = await browser.newBrowserCDPSession()
  const { processInfo } = await protocol.send('SystemInfo.getProcessInfo')
  await protocol.detach()
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => /^Pss: +(\d+)/m.exec(readFileSync(`/proc/${id}/smaps_rollup`, 'utf8')))
  return Math.round(Math.max(...sizes.map((size) => Number(size?.[1]))) / 1024)
}

const countFrames = (page: Page, seconds: number): Promise<number> =>
  page.evaluate(async (seconds) => {
    const end = performance.now() + seconds * 1000
    let frames = 0
    for (; performance.now() < end; frames++) await new Promise(requestAnimationFrame)
    return Math.round(frames / seconds)
  }, seconds)

test.each([
  ['Paper Boats', 250],
  ['Thirty tracks', 450],
])('a phone with "%s"', { timeout: 300_000 }, async (title, aim) => {
  const args = ['--autoplay-policy=no-user-gesture-required']
  const browser = await chromium.launch({ executablePath: provideChromium(), args })
  const page = await openPhone(browser)
  await page.getByRole('button', { name: `Project: ${title}` }).tap()
  await page.getByTestId('play-button').waitFor()
  const frames: number[] = []
  const sizes: number[] = []
  for (let look = 0; look < 10; look++) {
    frames.push(await countFrames(page, 4))
    sizes.push(await weigh(browser))
  }
  await page.getByTestId('play-button').tap()
  for (let look = 0; look < 10; look++) {
    await page.waitForTimeout(2000)
    sizes.push(await weigh(browser))
  }
  console.log(
    [
      `${title}: ${sizes.at(-1)} MB while it plays, ${Math.max(...sizes)} MB at the most; the aim is ${aim} MB`,
      `frames a second from its opening on, every 4 s: ${frames.join(' ')}`,
    ].join('\n'),
  )
  await browser.close()
})
