/*
 * Adds four notes to a jam through `addNoteToJam` and checks that none takes the place of another.
 * The first call makes the region, as the new track has none yet, and the later ones find it by
 * the id in CompositionAreaState. The notes count as one pass, which shares a start beat and a set
 * of ids.
 */
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { ContentClients } from '@quavella/acp/resources/ContentClients'
import { ResourceSlice } from '@quavella/acp/resources/ResourceSlice'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { projectOf } from '@quavella/acp/testing/projectStore'
import { UserNoteDataSlice } from '@quavella/acp/user_note/UserNoteDataSlice'
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import { expect, onTestFinished, test, vi } from 'vitest'
import { CompositionAreaSlice } from '../../../song/workspace/CompositionAreaState.ts'
import { addNoteToJam } from './jam_commands.ts'

test('all that is played stays, beside what brings together the notes of several people', async () => {
  // Other timers stay real; the wait below moves only these.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  const resources = new ResourceSlice({ getProjectStorageManager: () => ({}) as never }, new MemoryStorage())
  onTestFinished(() => resources.dispose())
  const notes = new UserNoteDataSlice(new ContentClients(new HttpClient()), resources.loader)
  const { store } = await createHistoryStore(new CompositionAreaSlice(), resources, notes)
  await store.perform(new LoadProject('song'), 'persist')
  await store.perform(new AddTrack('Keys', Preset.empty, TrackType.keyboard, { trackId: 'keys' }), 'persist')
  const played = () => projectOf(store).noteRegions[0]?.noteData.notes.map(({ beat }) => beat)

  const noteIds = new Set<number>()
  for (const beat of [0, 1, 2, 3]) {
    const note = new Note({ beat, length: 0.5, pitch: Pitch.C3, velocity: 1 })
    await store.perform(addNoteToJam('keys', note, { startBeat: 0, noteIds }), 'local')
    // Without the ids, the note on 3 would clear all from 0 up to 3.5, and so remove those on 0, 1
    // and 2.
    noteIds.add(note.id)
  }
  // So long others wait before they put right what somebody else has written.
  await vi.advanceTimersByTimeAsync(5000)
  // These beats count within the region's data; they equal the project's, since the region starts
  // on 0.
  expect(played()).toEqual([0, 1, 2, 3])
})
