/*
 * Measures how smoothly the sequencer runs in a browser while nothing moves, while the playhead
 * moves, and while the grid scrolls as well. The page is a module in a string that renders the
 * real component and leaves `timeFrames` on its window; the test calls that from outside. What
 * counts is the longest gap between two frames, not the time of the call.
 */
import { afterAll, test } from 'vitest'
import { openBenchPage } from '../../../testing/benchPage.ts'

/**
 * The notes begin an eighth of a beat apart, the last at 999 / 8 = 124.875, within the 128 beats.
 * Steps of 7 modulo 36 reach each pitch from 48 to 83, and the chromatic scale has lanes for all
 * of them.
 */
const page = `
  import '../../../ui/themes/appStyles.ts'
  import { createElement } from 'react'
  import { createRoot } from 'react-dom/client'
  import { BehaviorSubject } from 'rxjs'
  import { ProjectState } from '@quavella/acp/project_management/ProjectState'
  import { Pitch } from '@quavella/qpitch/Pitch'
  import { Note } from '@quavella/qproject/content/Note'
  import { NoteData } from '@quavella/qproject/content/NoteData'
  import { SetNoteScale } from '../../../song/note_entry/NoteState.ts'
  import { StoreContext, useSubState } from '../../../ui/store/useSubState.ts'
  import { notes, openSong } from '../../../testing/studioStore.ts'
  import { StepSequencer } from './StepSequencer.tsx'

  const melody = Array.from({ length: 1000 }, (_, index) =>
    new Note({ beat: index / 8, pitch: Pitch.fromMidi(48 + (index * 7) % 36), velocity: 1 }),
  )
  const region = notes({ length: 128 }).copy({ noteData: NoteData.create('d', undefined, melody) })
  const { store } = await openSong({ a: { r: region } })
  await store.perform(new SetNoteScale('chromatic'))
  const positions = new BehaviorSubject(0)
  const playback = { startNote: () => 1, stopNote: () => {} }
  const Editor = () => {
    const track = useSubState(ProjectState, ({ project }) => project.getTrack('a'))
    return createElement(StepSequencer, {
      track, region: track.getRegion('r'), playback, positions, isTablet: false, onRepeat: async () => {},
    })
  }
  const frame = createElement('div', { style: { height: 640 } }, createElement(Editor))
  createRoot(document.getElementById('root')).render(createElement(StoreContext, { value: store }, frame))

  const nextFrame = () => new Promise(requestAnimationFrame)
  /** The longest of 90 frames in which something moves. */
  window.timeFrames = async (name) => {
    const grid = document.querySelector('[data-testid=sequencer-cells]').parentElement.parentElement
    const movements = {
      nothing: () => {},
      playing: (step) => positions.next(10 + step / 60),
      scrolling: (step) => {
        positions.next(10 + step / 60)
        grid.scrollTo(step * 37, step * 20)
      },
    }
    let last = await nextFrame()
    let longest = 0
    for (let step = 0; step < 90; step++) {
      movements[name](step)
      const now = await nextFrame()
      longest = Math.max(longest, now - last)
      last = now
    }
    return { overriddenDuration: longest }
  }
  window.isReady = true
`

/**
 * Lives in the page. Declared for the types alone, as nothing here defines it.
 */
declare const timeFrames: (name: string) => Promise<{ overriddenDuration: number }>

const { tab, close } = await openBenchPage(import.meta.dirname, page)
// The page sets this in its last line, when the song is open and `timeFrames` exists.
await tab.waitForFunction('window.isReady')
afterAll(close)

test('the longest of 90 frames, 1,000 notes in 128 beats', { timeout: 300_000 }, async ({ bench }) => {
  // The inner function runs in the tab and sees no variables from here, so the name travels as an
  // argument.
  const measure = (name: string) => bench(name, () => tab.evaluate((movement) => timeFrames(movement), name))
  // With no least time the iterations decide: 8 runs of 90 frames for each movement, after one
  // that isn't counted.
  await bench.compare(measure('nothing'), measure('playing'), measure('scrolling'), {
    time: 0,
    iterations: 8,
    warmupTime: 0,
    warmupIterations: 1,
  })
})
