/*
 * Runs the effect browser in a real browser against a real store with one keyboard track.
 * `openBrowser` sets this up and returns helpers which read the chain of effects and the undo
 * stack afresh at each call, so that they can be polled. The tests press, swipe and scroll as a
 * user does, then compare what is on screen with what the store holds. They cover the preview, the
 * strip of effects, small screens, the parameter controls and the removal.
 */
import { ChorusFxDefinition } from '@quavella/acp/fx_registry/definitions/modulations'
import { toFxInfo } from '@quavella/acp/fx_registry/FxStateUtil'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { AddChannelFx2 } from '@quavella/acp/project_management/commands/channelCommands'
import { SetTrackName } from '@quavella/acp/project_management/commands/trackCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { projectOf } from '@quavella/acp/testing/projectStore'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import { expect, onTestFinished, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { middleOf, swipe } from '../../testing/fingers.ts'
import { watchSessions } from '../../testing/listening.ts'
import { keptHeight } from '../../ui/split_view/splitHeights.ts'
import { StoreContext } from '../../ui/store/useSubState.ts'
import { EditorAnimations, StudioEditorController } from '../studio_session/EditorAnimations.ts'
import type { StudioSession } from '../studio_session/StudioSession.ts'
import { EffectBrowserContainer } from './EffectBrowserContainer.tsx'

/**
 * The height is that of the box around the browser, not of the window. The track is added as
 * 'persist', which leaves the undo stack empty, so `history` starts with nothing in it.
 */
async function openBrowser(height = 700) {
  const { store } = await createHistoryStore()
  const add = new AddTrack('', Preset.empty, TrackType.keyboard, { trackId: 'track' })
  await store.perform(add, 'persist')
  const animations = new EditorAnimations()
  animations.splitView.set(1)
  const screen = await render(
    <StoreContext value={store}>
      <div style={{ height, width: 390 }}>
        <EffectBrowserContainer
          session={{ store } as unknown as StudioSession}
          editorController={new StudioEditorController(animations, ['effectBrowser'])}
          trackId="track"
        />
      </div>
    </StoreContext>,
  )
  const chain = () => projectOf(store).getTrack('track')?.mixerChannelState.inserts ?? []
  // An effect that is only previewed sits in the same chain under an id of its own. The brackets
  // tell the two apart: '(chorusfx)' is being tried, 'chorusfx' has been added.
  const names = () => chain().map(({ id, name }) => (id === 'previewing-effect-id' ? `(${name})` : name))
  // The newest step comes first.
  const history = () => store.get(HistoryState).undoStack.map(({ name }) => name)
  const item = (id: string) => screen.getByTestId(`effect_item_${id}`)
  const press = (id: string, name: string) => item(id).getByRole('button', { name }).first().click()
  /** Opens the editor of an effect that is added for it. */
  const edit = async (id: string, name: string) => {
    await press(id, name)
    await screen.getByTestId(`add-fx-${id}-button`).click()
    // Waits for the name without brackets, so that the click below meets the added effect and not
    // its preview. The new one stands last in the strip.
    await expect.poll(names).toContain(id)
    await screen
      .getByTestId(/^track-effect-/)
      .last()
      .click()
  }
  return { screen, store, chain, names, history, item, press, edit }
}

test('an effect is heard before it is added, also while others work on the song', async () => {
  // Has to begin before the browser opens; what it returns is awaited at the very end, after the
  // unmount.
  const expectEnd = watchSessions()
  const { screen, store, names, history, press } = await openBrowser()
  await press('chorusfx', 'Chorus')
  await expect.poll(names).toEqual(['(chorusfx)'])
  // A second preview takes the place of the first instead of joining it.
  await press('phaserfx', 'Phaser')
  await expect.poll(names).toEqual(['(phaserfx)'])
  // Stands for a change by somebody else. The preview must outlast it, and neither of them may
  // become a step to undo.
  await store.perform(new SetTrackName({ trackId: 'track', name: 'Lead' }), 'persist')
  await expect.poll(names).toEqual(['(phaserfx)'])
  expect(history()).toEqual([])

  await screen.getByTestId('add-fx-phaserfx-button').click()
  await expect.poll(names).toEqual(['phaserfx'])
  // Adding is what makes the one step; the previews before it have left no trace.
  expect(history()).toEqual(['Add Phaser effect'])
  await expect.element(screen.getByTestId(/^track-effect-/)).toHaveTextContent('Phaser')

  // The second press on the same effect ends its preview, and the third below starts it again.
  await press('chorusfx', 'Chorus')
  await press('chorusfx', 'Chorus')
  await expect.poll(names).toEqual(['phaserfx'])
  await press('chorusfx', 'Chorus')
  await expect.poll(names).toEqual(['phaserfx', '(chorusfx)'])
  // Closing the browser in the midst of a preview must take the preview out of the chain and keep
  // what was added.
  await screen.unmount()
  await expect.poll(names).toEqual(['phaserfx'])
  await expectEnd()
})

test('an effect that is added to a long chain comes into view whole', async () => {
  const { screen, store, press, item } = await openBrowser()
  const channelId = new TrackChannelId('track')
  // Four effects fill the strip beforehand, so the one added next is the fifth, `nth(4)` counted
  // from zero.
  for (const id of ['a', 'b', 'c', 'd']) {
    const fxInfo = toFxInfo(ChorusFxDefinition, id)
    await store.perform(new AddChannelFx2({ channelId, fxInfo, index: undefined }), 'persist')
  }
  await press('autopanfx', 'Auto Pan')
  await screen.getByTestId('add-fx-autopanfx-button').click()
  const added = screen.getByTestId(/^track-effect-/).nth(4)
  await expect.element(added).toBeInTheDocument()
  // The mark is there while the entry moves. Measured earlier, its edge would be that of a moment
  // within the movement.
  await expect.poll(() => added.element().parentElement?.dataset.moving).toBeUndefined()
  // The item in the library serves as the measure of how far to the right an entry may reach.
  const { right: edge } = item('autopanfx').element().getBoundingClientRect()
  expect(added.element().getBoundingClientRect().right).toBeLessThan(edge)

  // While the page is scrolled, the entries are narrow.
  await screen.getByRole('button', { name: 'Add more effects' }).click()
  const chosen = screen.getByTestId('track-effect-c')
  await chosen.click()
  // The box is 390 wide, so the chosen entry should come to rest with its middle at 195, give or
  // take half a pixel.
  await expect.poll(() => middleOf(chosen.element())[0]).toBeCloseTo(390 / 2, 0)
  await expect.element(chosen).toHaveAttribute('aria-pressed', 'true')
})

test('the strip of effects keeps its place while the list below it scrolls away and back', async () => {
  const { screen, store } = await openBrowser()
  const channelId = new TrackChannelId('track')
  for (const id of ['a', 'b', 'c']) {
    const fxInfo = toFxInfo(ChorusFxDefinition, id)
    await store.perform(new AddChannelFx2({ channelId, fxInfo, index: undefined }), 'persist')
  }
  // Merely the place from which to climb to the two elements that scroll.
  const last = screen.getByTestId('track-effect-c')
  await expect.element(last).toBeInTheDocument()
  const parentThat = (scrolls: (element: HTMLElement) => boolean) => {
    let element = last.element().parentElement as HTMLElement
    while (!scrolls(element)) element = element.parentElement as HTMLElement
    return element
  }
  const strip = parentThat((element) => getComputedStyle(element).overflowX === 'auto')
  // The strip has to be excluded by name: where one axis of an element scrolls, CSS computes a
  // visible overflow of the other to 'auto' as well.
  const list = parentThat((element) => getComputedStyle(element).overflowY === 'auto' && element !== strip)
  const frame = () => new Promise(requestAnimationFrame)
  strip.scrollLeft = 60
  // Down in steps, far beyond, and back to the top, since the strip could lose its place on either
  // way. Two frames at each place let the scroll event arrive and then what it changes be drawn.
  for (const place of [10, 40, 70, 97, 300, 97, 60, 20, 0]) {
    list.scrollTop = place
    await frame()
    await frame()
  }
  expect(strip.scrollLeft).toBeCloseTo(60, 0)
})

test.each([
  ['sideways', 667, 375],
  ['upright', 320, 480],
] as const)('on a phone held %s, one sees which effect it is that one sets', async (held, width, height) => {
  // Taken before the change, so that the tests that follow get their window back even if this one
  // fails.
  const before = [innerWidth, innerHeight] as const
  await page.viewport(width, height)
  onTestFinished(() => page.viewport(...before))
  // The browser gets what is left of the window below the height that the split view keeps for
  // itself.
  const { screen, edit } = await openBrowser(height - keptHeight)
  await edit('chorusfx', 'Chorus')
  const nameInStrip = screen.getByTestId(/^track-effect-/).getByText('Chorus')
  // Held sideways, the heading of the editor names the effect and the strip has no height; held
  // upright, the strip itself names it. The last line checks that the strip shows in just one of
  // the two cases.
  const name = held === 'sideways' ? screen.getByRole('heading', { name: 'Chorus' }) : nameInStrip
  await expect.poll(() => name.element().getBoundingClientRect().bottom).toBeLessThan(height - keptHeight)
  expect(nameInStrip.element().clientHeight > 0).toBe(held === 'upright')
})

test('a wheel is heard while it turns, and leaves one step to undo', async () => {
  const { screen, store, chain, history, edit } = await openBrowser()
  await edit('filterfx', 'Filter')
  // Gathers the different values that pass through the project, to prove that the sound follows
  // the finger and does not wait for its release.
  const heard = new Set<number | undefined>()
  store.stateStream(ProjectState).subscribe(() => heard.add(chain()[0]?.params.get('low')))
  const wheel = screen.getByTestId('param-low').getByRole('slider')
  await expect.element(wheel).toHaveAttribute('aria-valuetext', 'OFF')
  const [x, y] = middleOf(wheel.element())
  // Twenty points, ten pixels apart, from 60 right of the middle to 130 left of it.
  await swipe(
    Array.from({ length: 20 }, (_, i) => [x + 60 - 10 * i, y]),
    300,
  )
  // More than three values were heard, yet the whole turn makes a single step above the one that
  // added the effect.
  await expect.poll(history).toEqual(['Adjust Filter effect', 'Add Filter effect'])
  expect(heard.size).toBeGreaterThan(3)
  // A missing value becomes 0 and so fails the check below.
  const hertz = chain()[0]?.params.get('low') ?? 0
  expect(hertz).toBeGreaterThan(50)
  // Below 100 Hz one decimal is shown, from there on none.
  await expect
    .element(wheel)
    .toHaveAttribute('aria-valuetext', hertz < 100 ? `${hertz.toFixed(1)} Hz` : `${hertz.toFixed(0)} Hz`)
})

test('a time in the tempo of the song is chosen among notes', async () => {
  const { screen, chain, edit } = await openBrowser()
  await edit('delayfx', 'Delay')
  const time = screen.getByTestId('param-time').getByRole('slider')
  await expect.element(time).toHaveAttribute('aria-valuetext', '500 ms')
  await screen.getByText('BPM Sync').click()
  await expect.element(time).toHaveAttribute('aria-valuetext', '1/8 note')
  await time.getByText('1/16 dot note').click()
  // Counted in quarter notes: a sixteenth is 0.25, and the dot makes it half as long again, 0.375.
  await expect.poll(() => chain()[0]?.params.get('time')).toBe(0.375)
})

test('an effect is switched off and removed, and the library comes back', async () => {
  const { screen, chain, history, item, edit } = await openBrowser()
  await edit('visualequalizerfx', 'Visual EQ')
  // This equalizer gets the note in place of its controls, but can still be switched off and
  // removed, as the next steps show.
  await expect.element(screen.getByText(/can't be adjusted on mobile/)).toBeVisible()
  await screen.getByRole('switch').click()
  await expect.poll(() => chain()[0]?.params.get('on')).toBe(0)
  await screen.getByText('Remove').click()
  await expect.poll(chain).toEqual([])
  expect(history()[0]).toBe('Removed Visual EQ effect')
  // With its effect gone the editor has nothing to show, so the library must be visible again
  // without a press on the close button.
  await expect.element(item('chorusfx')).toBeVisible()
})
