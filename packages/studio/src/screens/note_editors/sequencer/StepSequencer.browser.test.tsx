/*
 * Plays the step sequencer in a browser with fingers, keys and scrolling, and checks what is
 * written to the store, what sounds and where things lie on the page. `openSequencer` gives each
 * test its own song, a playback that only records its calls, and subjects that move the playhead
 * and choose the region. Changes reach the store and the page with a delay, so tests poll for them
 * before they look at what must have stayed the same.
 */
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { BehaviorSubject } from 'rxjs'
import { expect, onTestFinished, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { LocaleSettings } from '../../../i18n/strings.ts'
import { SetNoteScale, SetSequencerTemplate } from '../../../song/note_entry/NoteState.ts'
import { quarterSequencerTemplate } from '../../../song/note_entry/sequencer_template.ts'
import { type Finger, fingers, middleOf, swipe } from '../../../testing/fingers.ts'
import { notes, openSong } from '../../../testing/studioStore.ts'
import { useStream } from '../../../ui/store/useStream.ts'
import { StoreContext, useSubState } from '../../../ui/store/useSubState.ts'
import { StepSequencer } from './StepSequencer.tsx'

/**
 * In pixels from one cell to the next, with the one between them.
 */
const step = 33
const at = (beat: number, pitch: Pitch, length = 0.25) => new Note({ beat, pitch, velocity: 1, length })

/** Four beats in sixteenths, with a note of a beat after the first half one, on a phone. */
async function openSequencer() {
  // Covers the columns 2 to 5 and is 4 × 33 - 1 = 131 pixels wide. `cell` measures its lanes from
  // it.
  const held = at(0.5, Pitch.C4, 1)
  // Far below C4, so that its region can't be seen without scrolling.
  const low = at(0, Pitch.getByName('C1'))
  // Not in the scale that is shown at first, which runs C4, A3, G3, E3 downwards.
  const sharp = at(0, Pitch.getByName('F#3'))
  const song = await openSong({
    a: {
      r: notes().copy({ noteData: NoteData.create('d', undefined, [held]) }),
      low: notes({ startBeat: 8 }).copy({ noteData: NoteData.create('l', undefined, [low]) }),
      sharp: notes({ startBeat: 16 }).copy({ noteData: NoteData.create('s', undefined, [sharp]) }),
      split: notes({ startBeat: 24.8575944444 }),
    },
  })
  const { store } = song
  // The pitches in the order in which they started. `sounding` has the ids that started and
  // haven't stopped, so its size tells how many are held.
  const heard: string[] = []
  const sounding = new Set<number>()
  let noteId = 0
  const playback = {
    startNote(_: string, midiPitch: number) {
      heard.push(`${Pitch.fromMidi(midiPitch)}`)
      sounding.add(++noteId)
      return noteId
    },
    stopNote: (_: string, id: number) => void sounding.delete(id),
  }
  const positions = new BehaviorSubject(0)
  const regionId = new BehaviorSubject('r')
  // Counts the renders of Editor, which come from the project in the store or from another region.
  let renders = 0
  const Editor = () => {
    renders++
    const id = useStream(regionId)
    const track = useSubState(ProjectState, ({ project }) => project.getTrack('a'))
    const region = track?.getRegion(id)
    if (!track || !(region instanceof NoteRegion)) return null
    return (
      <StepSequencer {...{ track, region, playback, positions }} isTablet={false} onRepeat={async () => {}} />
    )
  }
  // Fixed to the corner of the window, so that places on the page are also places within the
  // sequencer.
  const screen = await render(
    <StoreContext value={store}>
      <div style={{ position: 'fixed', inset: '0 auto auto 0', width: 412, height: 500 }}>
        <Editor />
      </div>
    </StoreContext>,
  )
  const cells = screen.getByTestId('sequencer-cells').element()
  // The cells lie in the content, and that lies in the element that scrolls.
  const grid = cells.parentElement?.parentElement as HTMLElement
  /** The middle of a cell: lanes count from that of C4. */
  const cell = (column: number, lane: number): Finger => {
    // Measured at each call, so it holds after scrolling too, but only while the held note is on
    // the page. `cell(8, 1)` is 8.5 × 33 = 280.5 pixels from the left of the cells, one lane below
    // C4.
    const { left } = cells.getBoundingClientRect()
    const [, y] = middleOf(screen.getByTestId(`note-${held.id}`).element())
    return [left + (column + 0.5) * step, y + lane * step]
  }
  // The second call has no fingers, which lifts the first one.
  const tap = async (place: Finger) => {
    await fingers(place)
    await fingers()
  }
  // Read from the store, not from the page: pitch, beat and length.
  const written = () => {
    const region = song.region('r') as NoteRegion
    return region.noteData.notes.map(({ pitch, beat, length }) => `${pitch} ${beat} ${length}`)
  }
  const undoNames = () => store.get(HistoryState).undoStack.map(({ name }) => name)
  return {
    ...song,
    screen,
    grid,
    held,
    low,
    sharp,
    regionId,
    cell,
    tap,
    written,
    heard,
    sounding,
    positions,
    undoNames,
    // A function, as a plain number would stay at its value from the start.
    countRenders: () => renders,
  }
}

test('taps write and erase notes, which sound meanwhile', async () => {
  const { cell, tap, written, heard, sounding, undoNames } = await openSequencer()
  await tap(cell(0, 0))
  // Column 8 begins at 8 × 0.25 = beat 2, and lane 1 is A3.
  await tap(cell(8, 1))
  await expect.poll(written).toEqual(['C4 0 0.25', 'C4 0.5 1', 'A3 2 0.25'])
  // Column 4 begins at beat 1, within the held note that goes from 0.5 to 1.5. The tap erases that
  // note instead of writing another, and its pitch is heard once more.
  await tap(cell(4, 0))
  await expect.poll(written).toEqual(['C4 0 0.25', 'A3 2 0.25'])
  expect(heard).toEqual(['C4', 'A3', 'C4'])
  // A sound may outlast its finger, as PreviewNote stops it through a timer.
  await expect.poll(() => sounding.size).toBe(0)
  expect(undoNames()).toEqual(['Remove note', 'Add note', 'Add note'])
})

test('several fingers write at once, and a key sounds as long as it is held', async () => {
  const { cell, written, grid, sounding, heard } = await openSequencer()
  // Lanes 0, 1 and 3 are C4, A3 and E3. The store has them by beat, and within a beat from the
  // lowest pitch.
  await fingers(cell(0, 0), cell(0, 1), cell(0, 3))
  await fingers()
  await expect.poll(written).toEqual(['E3 0 0.25', 'A3 0 0.25', 'C4 0 0.25', 'C4 0.5 1'])
  // Empties the array that the playback writes to; a new one would get nothing.
  heard.length = 0
  const key = (name: string) => middleOf(grid.querySelector(`[data-lane=${name}]`) as Element)
  await fingers(key('A3'))
  await fingers(key('A3'), key('C4'))
  // The first one leaves, while the other still holds its key.
  await fingers(undefined, key('C4'))
  // Longer than the 100 milliseconds after which PreviewNote ends a sound. If the first finger
  // could end the sound of the second, nothing would be left by now.
  await new Promise((resolve) => setTimeout(resolve, 300))
  expect([heard, sounding.size]).toEqual([['A3', 'C4'], 1])
  await fingers()
  await expect.poll(() => sounding.size).toBe(0)
})

test('a finger that scrolls writes nothing', async () => {
  const { cell, written, grid } = await openSequencer()
  const [x, y] = cell(7, 9)
  // The grid has already scrolled to its highest note, so only the difference tells what the
  // finger did.
  const { scrollTop } = grid
  await swipe([0, 10, 30, 60, 100, 150].map((way): Finger => [x - way, y - way]))
  await expect.poll(() => grid.scrollLeft).toBeGreaterThan(60)
  expect(grid.scrollTop).toBeGreaterThan(scrollTop + 60)
  // Comes after the grid has moved, when a tap would have had its time to write.
  expect(written()).toEqual(['C4 0.5 1'])
})

test('a finger drags a note to its length, with one step to undo', async () => {
  const { screen, held, written, undoNames, countRenders } = await openSequencer()
  const { left, top } = screen.getByTestId(`note-${held.id}`).element().getBoundingClientRect()
  // Columns count from the start of the note here, not from that of the region.
  const to = (column: number): Finger => [left + column * step, top + 10]
  // Near the right end of a note that is four steps long. The next place is 0.3 × 33 = 9.9 pixels
  // away, more than the 8 that a finger may stray.
  await fingers(to(3.8))
  for (const column of [3.5, 3, 2.4, 2.1]) await fingers(to(column))
  await expect.poll(written).toEqual(['C4 0.5 0.5'])
  // The new length already shows in the region, but nothing can be undone until the finger lifts.
  expect(undoNames()).toEqual([])
  const renders = countRenders()
  await fingers(to(2.2))
  // From 2.1 to 2.2 the length stays at two cells, so there is nothing to render.
  expect(countRenders()).toBe(renders)
  // Left of the note's start, where the length stops at one cell, 0.25 beats.
  await fingers(to(-3))
  await fingers()
  await expect.poll(undoNames).toEqual(['Extend note'])
  expect(written()).toEqual(['C4 0.5 0.25'])
})

test('playing lights the step and what sounds there, without a render', async () => {
  const { positions, screen, held, countRenders, grid } = await openSequencer()
  const note = screen.getByTestId(`note-${held.id}`).element()
  const lit = () => [...grid.querySelectorAll('[data-lit]')]
  const renders = countRenders()
  // The first step alone, as the held note begins two steps later.
  expect(lit()).toHaveLength(1)
  // Positions are in seconds, not in beats.
  positions.next(0.3)
  expect(lit()).toContain(note)
  positions.next(1)
  expect(lit()).not.toContain(note)
  // Behind the end of the region no step is left to light.
  positions.next(3)
  expect(lit()).toEqual([])
  expect(countRenders()).toBe(renders)
})

test('opens at the highest note, and stays there with other lanes and steps', async () => {
  const { store, screen, held, grid } = await openSequencer()
  const top = () => {
    const note = screen.getByTestId(`note-${held.id}`).element()
    return note.getBoundingClientRect().top - grid.getBoundingClientRect().top
  }
  // The note lies this far below the edge of its lane, so the lane is at the very top.
  expect(top()).toBe(2)
  await store.perform(new SetNoteScale('chromatic'))
  // The scale shown at first has no Db, so these names prove that the new lanes are there.
  await expect.poll(() => screen.getByText('Db', { exact: true }).elements().length).toBeGreaterThan(3)
  expect(top()).toBe(2)
  await store.perform(new SetSequencerTemplate(quarterSequencerTemplate))
  // A step is now a whole beat, which makes the note 33 - 1 pixels wide instead of 131.
  await expect.poll(() => screen.getByTestId(`note-${held.id}`).element().clientWidth).toBe(32)
  expect(top()).toBe(2)
})

test('notes below the lanes of a wider scale stay in sight', async () => {
  const { store, screen, held, grid } = await openSequencer()
  const top = () => {
    const note = screen.getByTestId(`note-${held.id}`).element()
    return note.getBoundingClientRect().top - grid.getBoundingClientRect().top
  }
  // Leaves C4 two lanes above the lower edge, about 13 lanes below the corner. With twelve lanes
  // to the octave instead of five these become about 31, more than fit, so keeping the corner
  // would hide the only note.
  grid.scrollBy(0, -(grid.clientHeight - 2 * step))
  await expect.poll(top).toBeGreaterThan(grid.clientHeight - 3 * step)
  await store.perform(new SetNoteScale('chromatic'))
  await expect.poll(() => screen.getByText('Db', { exact: true }).elements().length).toBeGreaterThan(3)
  expect(top()).toBe(2)
})

test('another region that is selected shows its own highest note', async () => {
  const { screen, low, grid, regionId } = await openSequencer()
  // The other region must not take over this place: its note is expected right beside the keys.
  grid.scrollBy(100, 0)
  regionId.next('low')
  const note = screen.getByTestId(`note-${low.id}`)
  await expect.element(note).toBeVisible()
  const { left, top } = note.element().getBoundingClientRect()
  // Beside the keys of the lanes.
  expect([left, top]).toEqual([76, 2])
})

test('another region that is selected has a lane for each of its notes', async () => {
  const { screen, sharp, regionId } = await openSequencer()
  regionId.next('sharp')
  await expect.element(screen.getByTestId(`note-${sharp.id}`)).toBeVisible()
})

test('arrows lead to each step, and Space writes and erases there', async () => {
  const { screen, written, heard, sounding, grid } = await openSequencer()
  const focused = () => document.activeElement?.getAttribute('aria-label')
  const cell = () => screen.getByRole('gridcell').element() as HTMLElement
  cell().focus()
  expect(focused()).toBe('C4, bar 1, beat 1')
  // The last part presses Space without letting go, so the sound can be checked while the key is
  // down.
  await userEvent.keyboard('{ArrowDown}{ArrowRight}{ >}')
  expect([focused(), heard, sounding.size]).toEqual(['A3, bar 1, beat 1.25', ['A3'], 1])
  await userEvent.keyboard('{/ }')
  await expect.poll(written).toEqual(['A3 0.25 0.25', 'C4 0.5 1'])
  // The cell keeps its key in React when only its note changes, and so keeps the focus.
  await expect.element(screen.getByRole('gridcell', { selected: true })).toHaveFocus()
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}')
  // One cell more: 0.25 + 0.25 = 0.5.
  await expect.poll(written).toEqual(['A3 0.25 0.5', 'C4 0.5 1'])
  // A note is found on each of its steps.
  await userEvent.keyboard('{ArrowRight}{ }')
  // The cursor stood at beat 0.5, where no A3 begins. But the one from 0.25 to 0.75 sounds at the
  // middle of that cell, 0.625, and so was erased.
  await expect.poll(written).toEqual(['C4 0.5 1'])
  await userEvent.keyboard('{End}')
  // The last column begins at 3.75, and beats are counted from 1.
  expect(focused()).toBe('A3, bar 1, beat 4.75')
  await userEvent.keyboard('{Home}')
  // Not below the keys of the lanes.
  expect(cell().getBoundingClientRect().left).toBe(76)
  expect(grid.scrollLeft).toBe(0)
})

test('steps off the grid are called as one would say it', async () => {
  const { screen, regionId } = await openSequencer()
  // The locale is shared by all tests here, so it goes back even if this one fails.
  onTestFinished(() => LocaleSettings.setLocale('en'))
  regionId.next('split')
  const cell = screen.getByRole('gridcell')
  // Begins at 24.8576, rounded to 24.86: six whole bars of four, and 0.86 of a beat into the
  // seventh.
  await expect.element(cell).toHaveAccessibleName('G4, bar 7, beat 1.86')
  await LocaleSettings.setLocale('de')
  cell.element().focus()
  await userEvent.keyboard('{ArrowRight}')
  // The first step is short and ends at beat 25 of the song, so the second lies on a whole beat.
  expect(cell.element().ariaLabel).toBe('G4, Takt 7, Schlag 2')
  await userEvent.keyboard('{ArrowRight}')
  expect(cell.element().ariaLabel).toBe('G4, Takt 7, Schlag 2,25')
  await userEvent.keyboard('{End}')
  // The last step begins at beat 28.75, seven whole bars and 0.75 of a beat.
  expect(cell.element().ariaLabel).toBe('G4, Takt 8, Schlag 1,75')
})

test('behind the last step one scrolls to the tools, which have their words', async () => {
  const { screen, grid } = await openSequencer()
  // Farther than possible; the browser stops at the end.
  grid.scrollTo(grid.scrollWidth, 0)
  for (const name of ['Extend', 'Repeat']) {
    const { left, right } = screen.getByText(name).element().getBoundingClientRect()
    expect(left).toBeGreaterThan(412 - 136)
    // With both edges inside the width of 412, the words aren't cut off.
    expect(right).toBeLessThan(412)
  }
})
