/*
 * Tests the transport's actions against the store and audio controller of a song opened for
 * testing. `openTransport` wires the actions to both, collects the messages they show and adds
 * short ways to set and read the position and the cycle. The tests cover the way back to the
 * start, the place of a new cycle, undo and redo by name, and an undo that is refused.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import { AcknowledgeEntries } from '@quavella/acp/history/AcknowledgeEntries'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { SetBpm } from '@quavella/acp/project_management/commands/projectCommands'
import { SetRegionData } from '@quavella/acp/project_management/commands/regionCommands'
import { SetTrackName } from '@quavella/acp/project_management/commands/trackCommands'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { INumRange } from '@quavella/qparam/INumRange'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { expect, test } from 'vitest'
import { addRegionByExample } from '../../../song/edit/region_editing.ts'
import { setSelectedTrackAndRegion } from '../../../song/workspace/composition_area_commands.ts'
import { notes, openSong } from '../../../testing/studioStore.ts'
import { TransportActions } from './TransportActions.ts'

async function openTransport() {
  // Beat 400 is far beyond the places that the tests move to, the last of which is beat 202.
  const song = await openSong({ keys: { far: notes({ startBeat: 400 }) } })
  const { store, audioController } = song
  await audioController.resume()
  const audio = () => store.get(AudioState)
  const messages: string[] = []
  const actions = new TransportActions({
    store,
    audioController,
    showMessage: (message) => messages.push(message),
    position: () => audio().transportState.lastKnownPosition,
    // The first test has to reach 0 while a cycle from beat 16 to 32 is on, so a target outside
    // the cycle must not be ignored.
    moveTo: (seconds) => audioController.setTimelinePosition(seconds, { ignoreIfOutsideCycle: false }),
  })
  // Bypasses the actions under test and takes beats, where the controller wants seconds.
  const goTo = (beat: number) =>
    audioController.setTimelinePosition(song.project().tempo.beatToPosition(beat))
  const cycle = () => {
    const { enabled, rangeBeats } = audio().cycleState
    return [enabled, rangeBeats.start, rangeBeats.end]
  }
  return { ...song, actions, messages, goTo, cycle, position: () => audio().transportState.lastKnownPosition }
}

// Beat 16 lies at 8 s with 120 beats a minute, but at about 10.667 s with 90 and 7.385 s with 130.
// Such uneven positions get rounded, and the second press must still recognise them as the start
// of the cycle.
test.each([90, 120, 130])(
  'at %f beats a minute a second press leaves the cycle, playing or not',
  async (newBpm) => {
    const { edit, actions, audioController, goTo, position, project } = await openTransport()
    await edit(new SetBpm({ newBpm }))
    await audioController.setCycleState(new CycleState({ enabled: true, rangeBeats: new INumRange(16, 32) }))
    for (const isPlaying of [false, true]) {
      // Four beats behind the start of the cycle, so the first press has to stop at beat 16.
      await goTo(20)
      if (isPlaying) await audioController.play()
      await actions.goToStart()
      expect(position()).toBeCloseTo(project().tempo.beatToPosition(16), 2)
      await audioController.pause()
      // Playback may have moved on since the first press. Pausing and going back to beat 16 makes
      // the second press begin exactly at the start of the cycle.
      await goTo(16)
      await actions.goToStart()
      expect(position()).toBe(0)
    }
  },
)

test('a new cycle is where one can see it', async () => {
  const { store, actions, audioController, goTo, cycle } = await openTransport()
  await actions.toggleCycle()
  // Four beats and not four bars: the range that the state already held is in view and is taken
  // over. Switching off below keeps it too.
  expect(cycle()).toEqual([true, 0, 4])
  await actions.toggleCycle()
  expect(cycle()).toEqual([false, 0, 4])
  await goTo(41)
  await actions.toggleCycle()
  // The old range is out of view here and no region is selected. Beat 41 is bar 10.25, rounded to
  // 10, which gives beats 40 to 56.
  expect(cycle()).toEqual([true, 40, 56])
  await actions.toggleCycle()
  await goTo(202)
  await store.perform(setSelectedTrackAndRegion('keys', 'far'))
  await actions.toggleCycle()
  // The selected region goes before the bars at the playhead, which would have been 204 to 220.
  expect(cycle()).toEqual([true, 400, 404])
  await audioController.setCycleState(CycleState.empty)
})

test('edits are undone and redone by their names', async () => {
  const { store, actions, messages, project } = await openTransport()
  // The track's name and the name of the edit are separate: the messages below quote the latter,
  // given to `perform`.
  const rename = new SetTrackName({ trackId: 'keys', name: 'Organ' })
  await store.perform(rename, 'persist', 'Rename track')
  await actions.undo()
  expect(project().getTrack('keys')?.nameExplicit).not.toBe('Organ')
  await actions.redo()
  expect(project().getTrack('keys')?.nameExplicit).toBe('Organ')
  expect(messages).toEqual(['Undo: Rename track', 'Redo: Rename track'])
})

test('who undoes a region into which others have written since is told why it stays', async () => {
  const { store, actions, messages, region } = await openTransport()
  const data = NoteData.create('theirs')
  const place = { trackId: 'keys', regionId: 'riff' }
  await store.perform(addRegionByExample(notes(), 'keys', 'riff'), 'persist', 'Add region')
  const { unacknowledged } = store.get(HistoryState)
  // The last entry is the region just added; opening the song may have left others before it.
  const [mine] = unacknowledged.slice(-1) as [JournalEntry]
  const write = new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false })
  // Plays the other user: a copy of the own entry under another id, whose only operation writes
  // new data into the same region. It comes last, so it builds on the region.
  const entries = [...unacknowledged, mine.copy({ id: 'theirs', ops: [write] })]
  const numbered = entries.map((entry, index) => entry.copy({ sequenceNumber: index + 1 }))
  await store.perform(new AcknowledgeEntries('', numbered))
  await actions.undo()
  expect(messages).toEqual([`Can't undo "Add region": others have worked on it since.`])
  // The region is still there and holds the other user's data, so the refused undo has changed
  // nothing.
  expect(region('riff')?.data.id).toBe('theirs')
})
