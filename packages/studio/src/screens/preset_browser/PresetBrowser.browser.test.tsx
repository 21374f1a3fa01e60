/*
 * Runs the preset browser and the picker in a real browser page against one store, with the audio,
 * download and error services replaced by mocks. The sounds are built so that scroll positions can
 * be calculated: a title is 44 pixels high and a sound 56. Each test opens the browser on a track
 * with a given sound, then acts through the page and checks the list, the project, the undo stack
 * or the mocks.
 */
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { Undo } from '@quavella/acp/history/historyCommands'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { projectOf } from '@quavella/acp/testing/projectStore'
import { Slice } from '@quavella/freedux/Slice'
import { Preset } from '@quavella/qproject/presets/Preset'
import { PresetMetadata } from '@quavella/qproject/presets/PresetMetadata'
import { TrackType } from '@quavella/qproject/TrackType'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { PresetBrowserSlice } from '../../song/presets/PresetBrowserState.ts'
import { StudioSlice, StudioState } from '../../song/workspace/StudioState.ts'
import { StoreContext } from '../../ui/store/useSubState.ts'
import { EditorAnimations, StudioEditorController } from '../studio_session/EditorAnimations.ts'
import type { StudioSession } from '../studio_session/StudioSession.ts'
import { PresetBrowserContainer } from './PresetBrowserContainer.tsx'
import { PresetPickerContainer } from './PresetPickerContainer.tsx'

/**
 * The name doubles as the id, so rows can be found by it. 'Silent' is the one sound without a
 * preview.
 */
const presetOf = (category: string, displayName: string) =>
  Preset.empty.copy({
    id: displayName,
    displayName,
    meta: new PresetMetadata({
      category,
      previewUrl: displayName === 'Silent' ? undefined : 'url',
      status: 'published',
      isNew: false,
      isFeatured: false,
    }),
  })
const kinds = ['Arps', 'Brass', 'Leads', 'Pads', 'Zaps']
/**
 * Twenty to a kind, from 'Arps 00' to 'Arps 19'. The sums of the scroll tests depend on this
 * number, so a full kind takes 44 + 20 * 56 = 1164 pixels.
 */
const synths = kinds.flatMap((kind) =>
  Array.from({ length: 20 }, (_, i) => presetOf(`Synths/${kind}`, `${kind} ${String(i).padStart(2, '0')}`)),
)
/**
 * 'Silent' makes Zaps one row longer than the other kinds, Zips holds a single sound at the end,
 * and the piano lies outside Synths so that only a search can reach it from there.
 */
const presets = [
  ...synths,
  presetOf('Synths/Zaps', 'Silent'),
  presetOf('Synths/Zips', 'Zip'),
  presetOf('Keys/Pianos', 'Leading Grand'),
]

/** Of a kind that has no other sounds. */
const own = presetOf('Sampler/Keys', 'Own')
const { views } = PresetsState.empty

class Presets extends Slice {
  override readonly subStates = [new PresetsState({ views: views.add('public', presets).add('user', [own]) })]
}

/**
 * Adds a track with the given sound, renders browser and picker for it, and returns helpers that
 * read the current state whenever they are called. The id must be one of the presets above, since
 * the cast hides a failed lookup.
 */
async function openBrowser(presetId: string) {
  const { store } = await createHistoryStore(new StudioSlice(), new PresetBrowserSlice(), new Presets())
  const preset = [own, ...presets].find(({ id }) => id === presetId) as Preset
  await store.perform(new AddTrack('', preset, TrackType.keyboard, { trackId: 'track' }), 'persist')
  const previews = { startPreview: vi.fn(async () => {}), stopPreview: vi.fn(async () => {}) }
  // Collects the URLs that a started preview downloads; getting ready ahead goes through the
  // prepare mock and isn't recorded here.
  const downloads: string[] = []
  const needs = {
    audioEngineService: { getController: () => previews },
    decodeToBlobService: {
      async downloadToBlob(url: string) {
        downloads.push(url)
        return { duration: 60 }
      },
      prepare: vi.fn(async () => {}),
    },
    errorReportingService: { reportException: vi.fn() },
    snackBarService: { showSnackBar: vi.fn(async () => {}) },
  }
  const animations = new EditorAnimations()
  // The panel counts as fully open at 1; closing the browser is seen as this value going to 0.
  animations.splitView.set(1)
  const screen = await render(
    <StoreContext value={store}>
      <div style={{ height: 500, width: 390 }}>
        <PresetBrowserContainer
          session={{ store, needs } as unknown as StudioSession}
          editorController={new StudioEditorController(animations, ['presetBrowser'])}
          trackId="track"
        />
      </div>
      <PresetPickerContainer trackId="track" />
    </StoreContext>,
  )
  const history = () => store.get(HistoryState).undoStack.map(({ name }) => name)
  const sound = () => projectOf(store).getTrack('track')?.trackPreset.displayName
  const row = (id: string) => screen.getByTestId(`preset_${id}`)
  const selected = () => screen.getByRole('tab', { selected: true })
  return { screen, store, animations, previews, downloads, needs, history, sound, row, selected }
}

/**
 * For checks that something does not happen, where there is no change to poll for.
 */
const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds))

test('the list opens at the sound of the track, and its tabs follow it and lead through it', async () => {
  const { screen, row, selected } = await openBrowser('Leads 07')
  const list = screen.getByRole('list').element().parentElement as HTMLElement
  await expect.element(row('Leads 07')).toBeVisible()
  // Two full kinds lie above, then the title of Leads and seven sounds: 2 * 1164 + 44 + 392 =
  // 2764.
  expect(list.scrollTop).toBe(2 * (44 + 20 * 56) + 44 + 7 * 56)
  await expect.element(selected()).toHaveTextContent('Leads')

  // Exactly the height of Arps, so the title of Brass is now at the top edge.
  list.scrollTop = 44 + 20 * 56
  await expect.element(selected()).toHaveTextContent('Brass')

  await screen.getByRole('tab', { name: 'Zaps' }).click()
  await expect.poll(() => list.scrollTop).toBe(4 * (44 + 20 * 56))
  await expect.element(selected()).toHaveTextContent('Zaps')
  // Over a hundred sounds are in these kinds, but only the rows around the view may be in the
  // page.
  expect(screen.getByRole('listitem').elements().length).toBeLessThan(40)
})

test('the list stays at the sound of the track while its panel opens', async () => {
  const { screen, row, selected } = await openBrowser('Zip')
  await expect.element(row('Zip')).toBeVisible()
  const list = screen.getByRole('list').element().parentElement as HTMLElement
  const panel = screen.container.firstElementChild as HTMLElement
  // Each new height makes the list measure itself again; without user input in between, it has to
  // return to the preset every time.
  for (const height of [480, 490, 520]) {
    panel.style.height = `${height}px`
    await new Promise(requestAnimationFrame)
  }
  // The last kind goes up to the top of the list, however short it is.
  await expect.poll(() => list.scrollTop).toBe(5 * (44 + 20 * 56) + 56)
  // The sum above is 5 * 1164 + 56 = 5876, with the extra 56 for 'Silent' among the Zaps.
  await expect.element(selected()).toHaveTextContent('Zips')
})

test('a tap changes the sound in one step that can be undone, and the browser stays open', async () => {
  const { store, animations, row, history, sound } = await openBrowser('Arps 00')
  const before = history().length
  await row('Arps 02').getByRole('button', { name: 'Arps 02' }).click()
  await expect.poll(sound).toBe('Arps 02')
  // New steps come first in the stack, so this takes those added since. With nothing there before,
  // -0 would give an empty slice, hence the fallback to undefined.
  expect(history().slice(0, -before || undefined)).toEqual(['Change preset'])
  await store.perform(new Undo(), 'persist')
  await expect.element(row('Arps 00').getByLabelText('Done')).toBeVisible()
  expect(animations.splitView.value).toBe(1)
  // The sound in use has a 'Done' button, and that is what closes the panel; choosing a sound left
  // it open.
  await row('Arps 00').getByLabelText('Done').click()
  await expect.poll(() => animations.splitView.value).toBe(0)
})

test('a search goes through all that suits the track, and is remembered', async () => {
  const { screen, row } = await openBrowser('Arps 00')
  await screen.getByTestId('search-presets-button').click()
  // Matches 'Leading Grand' in Keys, though the track's sound is a synth. The sounds of Leads drop
  // out because 'gr' isn't in them, which leaves Pianos as the only tab.
  await userEvent.keyboard('lead gr')
  await expect.element(row('Leading Grand')).toBeVisible()
  expect(
    screen
      .getByRole('tab')
      .elements()
      .map(({ textContent }) => textContent),
  ).toEqual(['Pianos'])
  await screen.getByText('Cancel').click()
  await expect.element(row('Arps 00')).toBeVisible()
  await screen.getByTestId('search-presets-button').click()
  // Cancelling hid the query without clearing it, so the field and the results come back together.
  await expect.element(screen.getByTestId('search-presets-query')).toHaveValue('lead gr')
  await expect.element(row('Leading Grand')).toBeVisible()
})

test('what a search finds begins at the top, wherever the list was', async () => {
  const { screen, row } = await openBrowser('Zaps 10')
  await expect.element(row('Zaps 10')).toBeVisible()
  await screen.getByTestId('search-presets-button').click()
  await userEvent.keyboard('1')
  const list = () => screen.getByRole('list').element().parentElement as HTMLElement
  await expect.poll(() => screen.getByTestId('preset_Arps 01').elements().length).toBe(1)
  expect(list().scrollTop).toBe(0)
  // Moves away from the top, so that the second letter, making '11', has something to reset.
  list().scrollTop = 1500
  await userEvent.keyboard('1')
  await expect.poll(() => list().scrollTop).toBe(0)
})

test('a search that is given up stays away, also when its last letters have just been typed', async () => {
  const { screen, row } = await openBrowser('Arps 00')
  await screen.getByTestId('search-presets-button').click()
  // Looked up before typing, so that the click later isn't delayed by a search for the button.
  const cancel = screen.getByText('Cancel').element() as HTMLElement
  await userEvent.keyboard('lead gr')
  await wait(400)
  cancel.click()
  // Gives a late change of the query time to arrive; it must not bring the search back.
  await wait(500)
  await expect.element(row('Arps 00')).toBeVisible()
  expect(screen.getByTestId('search-presets-query').elements()).toEqual([])
})

test('the tabs follow the list also after nothing was found', async () => {
  // The category of this sound is empty, so the browser starts without a list element, and the
  // list first appears with the search results.
  const { screen, row, selected } = await openBrowser('Own')
  await expect.element(screen.getByText('Nothing found')).toBeVisible()
  await screen.getByTestId('search-presets-button').click()
  // Eleven names of each full kind contain a 0: 00 to 09, and 10. Four such kinds above Zaps make
  // 4 * (44 + 11 * 56) = 2640 pixels.
  await userEvent.keyboard('0')
  await expect.element(row('Arps 00')).toBeVisible()
  const list = screen.getByRole('list').element().parentElement as HTMLElement
  // More than can be scrolled; the browser stops at the end.
  list.scrollTop = list.scrollHeight
  await expect.element(selected()).toHaveTextContent('Zaps')
  // The last group can go up to the top.
  expect(list.scrollTop).toBeGreaterThan(4 * (44 + 11 * 56) - 1)
})

test('one preview plays at a time, and ends when the sound is taken', async () => {
  const { screen, previews, downloads, needs, row, sound } = await openBrowser('Zaps 19')
  for (const id of ['Zaps 17', 'Zaps 18'])
    await row(id)
      .getByLabelText(/^Play, Zaps/)
      .click()
  await expect.element(row('Zaps 18').getByLabelText(/^Pause, Zaps/)).toBeVisible()
  expect(screen.getByLabelText(/^Pause, Zaps/).elements()).toHaveLength(1)
  // Cuts off the origin and the path before the preset, and shows that the space in an id is
  // encoded.
  expect(downloads.map((url) => url.replace(/^.*\/preset/, ''))).toEqual([
    '/Zaps%2017/preview.ogg',
    '/Zaps%2018/preview.ogg',
  ])
  await row('Zaps 18').getByRole('button', { name: 'Zaps 18' }).click()
  await expect.poll(sound).toBe('Zaps 18')
  expect(screen.getByLabelText(/^Pause, Zaps/).elements()).toEqual([])
  // Every start has been paired with a stop, including the one for the sound that was replaced by
  // the next.
  expect(previews.stopPreview).toHaveBeenCalledTimes(previews.startPreview.mock.calls.length)

  // Works on the mounted browser because it calls the method on this same service object at each
  // preview.
  needs.decodeToBlobService.downloadToBlob = () => Promise.reject(new Error('offline'))
  await row('Zaps 17')
    .getByLabelText(/^Play, Zaps/)
    .click()
  await expect
    .poll(() => needs.errorReportingService.reportException.mock.lastCall?.[1])
    .toBe('Failed to preview preset Zaps 17')
  expect(needs.snackBarService.showSnackBar).toHaveBeenCalledTimes(1)
  expect(screen.getByLabelText(/^Pause, Zaps/).elements()).toEqual([])
})

test('the picker steps round the kind of sound, however quickly it is pressed', async () => {
  const { screen, store, history, sound } = await openBrowser('Zaps 19')
  const steps = history().length
  // The raw element is clicked, since the two clicks have to come directly after each other, with
  // no wait for the first change to show.
  const next = screen.getByTestId('picker_next').element() as HTMLElement
  for (let i = 0; i < 2; i++) next.click()
  // The first step leads from Zaps 19 to Zip, the last sound, and the second wraps round to the
  // first. One step back then gives Zip again.
  await expect.poll(sound).toBe('Arps 00')
  expect(history().length - steps).toBe(2)
  await screen.getByTestId('picker_previous').click()
  await expect.poll(sound).toBe('Zip')
  // The browser has a row for Zip too; the picker is rendered after it, so its button is the last
  // one. Pressing it twice may open the editor only once.
  const name = screen.getByRole('button', { name: 'Zip' }).last().element() as HTMLElement
  for (let i = 0; i < 2; i++) name.click()
  await expect.poll(() => store.get(StudioState).studioEditors).toEqual(['presetBrowser'])
})
