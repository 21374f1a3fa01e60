/*
 * Runs enableVocalTuner on an opened song with one guitar track and one region, then reads the
 * project back to see the new track, the selection and the controls of the tuner. A single undo at
 * the end has to bring the guitar back, so the whole command must count as one step of the
 * history.
 */
import { Undo } from '@quavella/acp/history/historyCommands'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { expect, test } from 'vitest'
import { addRegionByExample } from '../../song/edit/region_editing.ts'
import { CompositionAreaState } from '../../song/workspace/CompositionAreaState.ts'
import { setSelectedTrackAndRegion } from '../../song/workspace/composition_area_commands.ts'
import { openSong, recording } from '../../testing/studioStore.ts'
import { enableVocalTuner, findVocalTuner } from './vocal_tuner_commands.ts'

test.each([
  ['C', 1],
  ['Am', 0],
])('the tuner of a guitar corrects to %s, and makes a voice of it', async (key, preferMajor) => {
  const { store, edit, project } = await openSong()
  await edit(new AddTrack('Riff', Preset.empty, TrackType.guitar, { trackId: 'guitar' }))
  await edit(addRegionByExample(recording({ startBeat: 8 }), 'guitar', 'riff'))
  await store.perform(setSelectedTrackAndRegion('guitar', 'riff'))
  const presets = store.get(PresetsState)
  const musicKey = MusicKey.getByShortName(key) as MusicKey
  const enable = enableVocalTuner(musicKey, presets, project().getTrack('guitar') as Track)
  await store.perform(enable, 'persist', 'Enable vocal tuner')

  // An empty rest shows that the guitar is gone and does not stay beside its vocals copy.
  const [track, ...others] = project().tracks.values
  expect([track?.name, track?.type, others]).toEqual(['Riff', TrackType.vocals, []])
  expect(track?.regions.map(({ startBeat }) => startBeat)).toEqual([8])
  expect(store.get(CompositionAreaState).selectedTrackId).toBe(track?.id)
  const tuner = findVocalTuner(track as Track)
  expect(track?.mixerChannelState.inserts[0]).toBe(tuner)
  const controls = ['on', 'strength', 'notemask', 'prefermajor'].map((name) => tuner?.params.get(name))
  // The mask 2741 is 1 + 4 + 16 + 32 + 128 + 512 + 2048, so bits 0, 2, 4, 5, 7, 9 and 11 are set:
  // the notes of C major in semitones above C, which A minor shares. The command sets neither "on"
  // nor the strength; 1 and 0.8 come with the new effect.
  expect(controls).toEqual([1, 0.8, 2741, preferMajor])

  await edit(new Undo())
  expect(project().tracks.values.map(({ type }) => type)).toEqual([TrackType.guitar])
})
