/*
 * Follows a `JamSession` from the touch to the saved region, and tests `placeNote` by itself.
 * `openJam` sets up a song with track `a`, a map that stands in for the sound, and a fake clock.
 * Tests move that clock with `wait` and `hold`, counted in beats, then read the results from the
 * store through helpers such as `played`, `spans` and `stage`. The undo names come newest first
 * and show how many steps an action has left behind.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { UpdateTransportState } from '@quavella/acp/audio/state/audioCommands'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import { TransportState } from '@quavella/acp/audio/state/TransportState'
import { AcknowledgeEntries } from '@quavella/acp/history/AcknowledgeEntries'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { Redo, Undo } from '@quavella/acp/history/historyCommands'
import { SetProjectVersion } from '@quavella/acp/project_management/commands/projectCommands'
import { RemoveTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { INumRange } from '@quavella/qparam/INumRange'
import { Pitch } from '@quavella/qpitch/Pitch'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { expect, test, vi } from 'vitest'
import { TransportService } from '../../../song/transport/TransportService.ts'
import { CompositionAreaState, SetSelectedTrack } from '../../../song/workspace/CompositionAreaState.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import { connectForTest } from '../../../testing/listening.ts'
import { notes, openSong } from '../../../testing/studioStore.ts'
import { JamSession } from './JamSession.ts'
import { jamStageOf } from './jamStage.ts'
import { placeNote } from './placeNote.ts'

const { C3, E3, G3 } = Pitch
/** At 120 beats a minute, in milliseconds. */
const beat = 500

/** Plays on track `a`, on a clock that moves only when told to. */
async function openJam(regions: Readonly<Record<string, Region>> = {}) {
  // The session takes times from `Date` and the nudge from `setTimeout`, so both have to move
  // together. Promises are not faked and settle as usual.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const song = await openSong({ a: regions })
  const { store, audioController, project } = song
  await audioController.resume()
  // Without a selected track `startNote` returns before anything sounds, so this comes before the
  // first note.
  await store.perform(new SetSelectedTrack('a'))
  /** What sounds, as track and pitch. */
  const sounding = new Map<number, string>()
  const messages: string[] = []
  let noteId = 0
  const jam = new JamSession({
    store,
    audioController,
    notePlaybackController: {
      startNote(trackId, midiPitch) {
        sounding.set(++noteId, `${trackId} ${midiPitch}`)
        return noteId
      },
      // A note goes only if it is stopped on the track on which it was started. A session that
      // used the newly selected track instead would leave it in the map. The space keeps `a` from
      // matching a longer id that begins with it.
      stopNote(trackId, id) {
        if (sounding.get(id)?.startsWith(`${trackId} `)) sounding.delete(id)
      },
    },
    snackBarService: { showSnackBarWithUndo: async (message) => void messages.push(message) },
    transportService: new TransportService(),
  })
  const close = connectForTest(jam)
  const read = () => store.rootStateStream.value
  const area = () => read().get(CompositionAreaState)
  // The async variant also lets promises settle between timers, which the queued edits need.
  const wait = (beats: number) => vi.advanceTimersByTimeAsync(beats * beat)
  // Comes back once the note lies in the song, so `played` can be read right after it.
  const hold = async (pitch: Pitch, beats: number) => {
    jam.startNote(pitch)
    await wait(beats)
    await jam.stopNote(pitch)
  }
  /** Where the notes of a region lie in the song, from beat to beat, and whether everybody hears it. */
  const played = (regionId = area().jamRegionId) => {
    const region = project().maybeGetRegion(regionId ?? '')
    if (!(region instanceof NoteRegion)) return undefined
    const { startBeat, dataStartBeat, length, muted } = region
    // Notes count from the start of the region's data, which need not be where the region begins.
    // With a start of 4, a data start of 1 and a note at 1.5, the note lies at 4.5 in the song.
    const toSong = (dataBeat: number) => Math.round((startBeat + dataBeat - dataStartBeat) * 100) / 100
    const lines = region.noteData.notes.map((note) => {
      return `${note.pitch} ${toSong(note.beat)}–${toSong(note.beat + note.length)}`
    })
    return { notes: lines, span: [startBeat, startBeat + length], muted }
  }
  const undoNames = () =>
    read()
      .get(HistoryState)
      .undoStack.map(({ name }) => name)
  const loop = (start: number, end: number) =>
    audioController.setCycleState(new CycleState({ enabled: true, rangeBeats: new INumRange(start, end) }))
  return {
    ...song,
    jam,
    messages,
    sounding,
    close,
    area,
    wait,
    hold,
    played,
    undoNames,
    loop,
    stage: () => jamStageOf(read()),
    read,
  }
}

const cycle = (enabled: boolean) => new CycleState({ enabled, rangeBeats: new INumRange(4, 8) })

test.each([
  ['lies on the grid', { startBeat: 3.13, length: 1 }, cycle(false), [3.25, 1, false, false]],
  [
    'stays where it is, reached from another key',
    { startBeat: 3.13, length: 1, fromDrag: true },
    cycle(false),
    [3.13, 1, false, false],
  ],
  ['begins the next pass', { startBeat: 7.9, length: 1 }, cycle(true), [4, 1, true, false]],
  ['ends with the cycle', { startBeat: 7.5, length: 1 }, cycle(true), [7.5, 0.5, false, true]],
  ['runs on behind the cycle', { startBeat: 9, length: 6 }, cycle(true), [9, 6, false, false]],
])('a note %s', (_, note, state, [placed, length, isEarly, crossesCycleEnd]) =>
  expect(placeNote({ fromDrag: false, ...note }, state)).toEqual({
    beat: placed,
    length,
    isEarly,
    crossesCycleEnd,
  }),
)

// E3 comes up first and is laid before C3, though C3 began earlier. The song has no regions, so
// the metronome is expected to start along with it.
test('what is played lies in a silent region of its length, on which others sound', async () => {
  const { jam, hold, wait, played, sounding, stage, read } = await openJam()
  expect(stage()).toBe('idle')
  jam.startNote(C3)
  expect(sounding.size).toBe(1)
  await wait(1)
  expect(read().get(AudioState)).toMatchObject({
    transportState: { playing: true },
    metronomeState: { enabled: true },
  })
  await hold(E3, 0.5)
  await jam.stopNote(C3)
  expect(played()).toEqual({ notes: ['C3 0–1.5', 'E3 1–1.5'], span: [0, 1.5], muted: true })
  expect([stage(), sounding.size, jam.isSilent.value]).toEqual(['jamming', 0, false])
  // Six beats are 3000 ms, just the silence after which the nudge is due, counted from the last
  // note that was laid.
  await wait(6)
  expect(jam.isSilent.value).toBe(true)
  jam.startNote(C3)
  expect(jam.isSilent.value).toBe(false)
})

test('what is played outlives its track when somebody else removes that', async () => {
  const { store, hold, close, project, read } = await openJam()
  await store.perform(new SetProjectVersion({ version: 1 }), 'local')
  await hold(C3, 1)
  const { unacknowledged } = read().get(HistoryState)
  // Stands for the edit of somebody else, so it is not among the entries that this store has yet
  // to see acknowledged.
  const removal = new JournalEntry({
    id: 'removal',
    originator: Originator.empty,
    name: 'Remove',
    ops: [new RemoveTrack({ trackId: 'a', known: new Set() })],
    sequenceNumber: undefined,
    locallyCreated: new Date(0),
  })
  // The store's own entries come first and the removal last: with two of them it gets number 3.
  const numbered = [...unacknowledged, removal].map((entry, index) =>
    entry.copy({ sequenceNumber: index + 1 }),
  )
  // The session compares the state before and after this change. The jam is found in the former,
  // since its track is gone from the latter.
  await store.perform(new AcknowledgeEntries(project().id, numbered))
  close()
  await expect.poll(() => project().noteRegions).toMatchObject([{ muted: false, length: 1 }])
  expect(project().tracks.has('a')).toBe(false)
})

test('a chord lies on one step, where its fingers came down, however late the page hears of them', async () => {
  const { jam, wait, played } = await openJam()
  // This note only sets the song going, so that the chord falls on a running clock.
  jam.startNote(C3)
  await wait(0.11)
  await jam.stopNote(C3)
  // Sixteenths part at 1.125, in the midst of the chord.
  await wait(1)
  const struck = Date.now()
  // The touch was at beat 1.11, which goes to 1. By now it is 1.15, which would go to 1.25, so the
  // test fails if the time of the call is used.
  await wait(0.04)
  jam.startNote(C3, { time: struck })
  // 20 ms later is beat 1.15, which alone would go to 1.25, but within 50 ms of C3 it takes that
  // note's start. G3 comes 70 ms after C3 and is placed by itself.
  jam.startNote(E3, { time: struck + 20 })
  jam.startNote(G3, { time: struck + 70 })
  await wait(0.5)
  await Promise.all([C3, E3, G3].map((pitch) => jam.stopNote(pitch)))
  const starts = played()?.notes.map((note) => note.split('–')[0])
  expect(starts).toEqual(['C3 0', 'C3 1', 'E3 1', 'G3 1.25'])
})

test('each pass over the cycle takes the place of those before it, as far as it has come', async () => {
  const { jam, hold, wait, played, loop } = await openJam()
  await loop(0, 4)
  // Three notes of half a beat and 2.5 beats of rest make 4, so the loop ends just as the cycle
  // comes round.
  for (const rest of [0.5, 0.5, 1.5]) {
    await hold(C3, 0.5)
    await wait(rest)
  }
  expect(played()?.notes).toEqual(['C3 0–0.5', 'C3 1–1.5', 'C3 2–2.5'])
  await wait(0.5)
  await hold(E3, 1)
  // The second pass has come as far as 1.5, which clears the notes at 0 and 1. The one at 2 is
  // still ahead of it.
  expect(played()?.notes).toEqual(['E3 0.5–1.5', 'C3 2–2.5'])

  // A bass note that is held over the end keeps the melody above it.
  await wait(1)
  jam.startNote(G3)
  await wait(0.5)
  await hold(E3, 0.5)
  await wait(1)
  // G3 comes up half a beat into the next pass but is cut at 4. It clears only from its own start
  // at 2.5, and the E3 at 3 stays because it belongs to the pass in which G3 was struck.
  await jam.stopNote(G3)
  expect(played()?.notes).toEqual(['E3 0.5–1.5', 'G3 2.5–4', 'E3 3–3.5'])
})

test('a first beat that is struck a little early belongs to the pass that it begins', async () => {
  const { hold, wait, played, loop } = await openJam()
  await loop(0, 4)
  await hold(E3, 0.5)
  // 0.5 and 3.42 make 3.92, which goes to 4, the end of the cycle, and so to 0 in the next pass.
  await wait(3.42)
  // The first finger of the chord has lifted before the cycle comes round, the second one comes down after that.
  await hold(C3, 0.05)
  expect(played()?.notes).toEqual(['C3 0–0.05'])
  await wait(0.04)
  // Struck at 4.01, 45 ms after C3, so it takes over that note's start and its set of notes.
  // Coming round has made that set the current pass, which is why C3 stays beside G3.
  await hold(G3, 0.5)
  await wait(0.5)
  await hold(E3, 0.5)
  expect(played()?.notes).toEqual(['C3 0–0.05', 'G3 0–0.5', 'E3 1–1.5'])
  // The pass after that takes its place, as that of any other note.
  await wait(3)
  await hold(E3, 0.25)
  expect(played()?.notes).toEqual(['E3 0.5–0.75', 'E3 1–1.5'])
})

test('what is played before the song sounds is not replaced by what comes after', async () => {
  const { hold, played, store } = await openJam()
  const report = (buffering: boolean) =>
    store.perform(new UpdateTransportState(new TransportState({ playing: true, buffering })))
  await report(true)
  await hold(C3, 1)
  // `playing` stays true and the position does not fall back, so no new pass begins. E3 therefore
  // leaves C3 in place, though both cover beats 0 to 1.
  await report(false)
  await hold(E3, 1)
  expect(played()?.notes).toEqual(['C3 0–1', 'E3 0–1'])
})

test('what was played becomes a region with one step to undo, in place of what lay there', async () => {
  const { jam, messages, hold, played, undoNames, store, spans, stage, area } = await openJam({
    old: notes({ startBeat: 0, length: 2 }),
  })
  await hold(C3, 1)
  await jam.save()
  expect(played(area().selectedRegionId)).toEqual({ notes: ['C3 0–1'], span: [0, 1], muted: false })
  // The old region from 0 to 2 gives up its first beat to the jam and keeps the rest. That overlap
  // is also what brings up the message.
  expect(spans('a')).toEqual([
    [0, 1],
    [1, 2],
  ])
  expect([stage(), undoNames()]).toEqual(['saved', ['Save Jam']])
  expect(messages).toEqual(['Save Jam'])
  await store.perform(new Undo(), 'persist')
  expect(spans('a')).toEqual([[0, 2]])
})

test('whoever plays on after saving does so on a new track, from the first note', async () => {
  const { jam, hold, played, undoNames, area, project, sounding, wait, stage } = await openJam()
  await hold(C3, 1)
  await jam.save()
  // Both notes find the stage still saved and each queues a move to a new track. The second move
  // finds that already done, so there are two tracks and not three.
  jam.startNote(E3)
  jam.startNote(G3)
  expect(sounding.size).toBe(2)
  await wait(1)
  // The notes sound on `a`, where they were started, and are stopped there, yet they are laid on
  // the track that is selected by then.
  await Promise.all([jam.stopNote(E3), jam.stopNote(G3)])
  expect(sounding.size).toBe(0)
  expect([stage(), undoNames()[0], project().tracks.size]).toEqual(['jamming', 'Confirm jam', 2])
  expect(area().selectedTrackId).not.toBe('a')
  expect(played()?.notes).toEqual(['E3 1–2', 'G3 1–2'])

  await jam.delete()
  expect([stage(), project().getTrack(area().selectedTrackId ?? '')?.regions]).toEqual(['idle', []])
})

test('whoever listens hears what was played from its start, also in a song that stands still', async () => {
  const { jam, hold, wait, audioController, read } = await openJam({ a: notes({ startBeat: 0, length: 8 }) })
  const transport = () => read().get(AudioState).transportState
  // Positions are in seconds: 2 is beat 4 at this tempo. The jam therefore starts at 4, and
  // listening has to return to 2.
  await audioController.setTimelinePosition(2)
  await hold(C3, 1)
  await wait(8)
  await audioController.pause()
  await jam.listen()
  expect(transport()).toMatchObject({ playing: true, lastKnownPosition: 2 })
})

test('a track to go on with stays only if something has come of it', async () => {
  const { jam, hold, close, project, undoNames, area, read } = await openJam()
  await hold(C3, 1)
  await jam.save()
  await jam.confirm()
  await hold(E3, 1)
  await jam.save()
  await jam.confirm()
  expect(project().tracks.size).toBe(3)
  close()
  await expect.poll(() => project().tracks.size).toBe(2)
  // The second confirm has been taken back along with its empty track. The first one stays,
  // because E3 was saved on the track that it added.
  expect(undoNames()).toEqual(['Save Jam', 'Confirm jam', 'Save Jam'])
  await expect.poll(() => read().get(HistoryState).redoStack).toEqual([])
  await expect.poll(() => project().getTrack(area().selectedTrackId ?? '')?.regions.length).toBe(1)
})

test('a saved jam can be deleted, and brought back', async () => {
  const { jam, hold, undoNames, spans, store, stage } = await openJam()
  await hold(C3, 1)
  await jam.save()
  // After saving there is no jam left to clear, so this removes the selected region, as a step of
  // its own that can be undone.
  await jam.delete()
  expect([stage(), spans('a'), undoNames()[0]]).toEqual(['idle', [], 'Delete jam'])
  await store.perform(new Undo(), 'persist')
  expect(spans('a')).toEqual([[0, 1]])
})

test('nothing goes on sounding when the editor closes, and what was played is saved', async () => {
  const { jam, messages, hold, close, sounding, undoNames, spans, stage } = await openJam()
  await hold(C3, 1)
  jam.startNote(E3)
  // E3 is still held. Closing silences it without laying it in the song, so the saved region ends
  // at 1.
  close()
  expect(sounding.size).toBe(0)
  await expect.poll(stage).toBe('saved')
  expect(messages).toEqual([])
  expect([spans('a'), undoNames()[0]]).toEqual([[[0, 1]], 'Save Jam'])
})

test('without a note there is an empty bar to write into', async () => {
  const { jam, spans, read, area, loop } = await openJam()
  await jam.edit()
  expect([spans('a'), read().get(StudioState).studioEditors]).toEqual([[[0, 4]], ['sequencer']])
  expect(area().selectedRegionId).toBeDefined()
  await jam.delete()
  // With the cycle on, the empty region covers the whole cycle and not one bar at the playhead.
  await loop(8, 16)
  await jam.edit()
  expect(spans('a')).toEqual([[8, 16]])
})

test('what was just confirmed opens, until something else is played', async () => {
  const { jam, hold, spans, area, project } = await openJam()
  await hold(C3, 1)
  await jam.save()
  const { selectedRegionId } = area()
  await jam.confirm()
  const { selectedTrackId: next = '' } = area()
  // Nothing was played on the new track, so edit goes back to the confirmed region and drops that
  // track.
  await jam.edit()
  expect(area()).toMatchObject({ selectedTrackId: 'a', selectedRegionId })
  expect([spans('a'), project().getTrack(next)]).toEqual([[[0, 1]], undefined])

  await jam.confirm()
  // A new note makes the session forget what was confirmed. Even after it is deleted, edit stays
  // on the new track.
  await hold(E3, 1)
  await jam.delete()
  await jam.edit()
  expect(area().selectedTrackId).not.toBe('a')
})

test('without a note, what the track has at the playhead opens as it is', async () => {
  const { jam, spans, read, area } = await openJam({
    here: notes({ startBeat: 2 }),
    later: notes({ startBeat: 8 }),
  })
  // The playhead is at 0, so the bar from 0 to 4 is searched. The region from 2 to 6 reaches into
  // it, the one at 8 does not.
  await jam.edit()
  const { studioEditors } = read().get(StudioState)
  expect([area().selectedRegionId, studioEditors]).toEqual(['here', ['sequencer']])
  expect(spans('a')).toEqual([
    [2, 6],
    [8, 12],
  ])
})

test('what was played goes and comes back with its track', async () => {
  const { jam, hold, store, stage, played, project } = await openJam()
  await hold(C3, 1)
  await jam.save()
  await hold(E3, 1)
  // Takes back the new track, and the jam on it goes too, though the jam is no undo step itself.
  await store.perform(new Undo(), 'persist')
  expect([stage(), project().tracks.size]).toEqual(['idle', 1])
  // There is no jam to save now. This must not add a step, or the redo that follows would have
  // nothing to bring back.
  await jam.save()
  await store.perform(new Redo(), 'persist')
  expect([stage(), played()?.notes]).toEqual(['jamming', ['E3 1–2']])
})
