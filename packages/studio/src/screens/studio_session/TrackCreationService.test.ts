/*
 * Checks what becomes of a voice when the song changes while the microphone is being asked for. A
 * store is filled with one song and a single preset, and the microphone access given to the
 * service may open another song before it grants. The outcome is read back from the store: the
 * open song, its number of tracks and its editors.
 */
import { Views } from '@quavella/acp/catalogues/Views'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { projectOf } from '@quavella/acp/testing/projectStore'
import { Slice } from '@quavella/freedux/Slice'
import { Preset } from '@quavella/qproject/presets/Preset'
import { Project } from '@quavella/qproject/project/Project'
import { expect, test } from 'vitest'
import { CompositionAreaSlice } from '../../song/workspace/CompositionAreaState.ts'
import { StudioSlice, StudioState } from '../../song/workspace/StudioState.ts'
import { vocals } from './instruments.ts'
import { TrackCreationService } from './TrackCreationService.ts'

const presets: Views<Preset> = Views.empty

class Sounds extends Slice {
  /**
   * The catalogue holds the sound of `vocals` from the start, so the service can find it without a
   * snack bar to report to.
   */
  override readonly subStates = [
    new PresetsState({ views: presets.add('public', [Preset.empty.copy({ id: vocals.presetId })]) }),
  ]
}

const songNamed = (id: string) => new SetProject(Project.empty.copy({ id, version: 1 }))

test.each([
  ['lands in the song', 'song', ['vocalEditor']],
  ['stays out of another song that was opened meanwhile', 'other', []],
])('a voice that waited for the microphone %s', async (_, openSong, editors) => {
  const { store } = await createHistoryStore(new CompositionAreaSlice(), new StudioSlice(), new Sounds())
  await store.perform(songNamed('song'))
  // The song is swapped inside `ask`, after `openVoice` has noted the project id and before it
  // adds the track.
  const microphoneAccess = {
    async ask() {
      if (openSong !== 'song') await store.perform(songNamed(openSong))
      return true
    },
  }
  const trackingService = { logEvent() {} }
  const needs = { store, microphoneAccess, trackingService } as unknown
  await new TrackCreationService(needs as ConstructorParameters<typeof TrackCreationService>[0]).openVoice()
  expect(projectOf(store).id).toBe(openSong)
  // One editor stands for one track: 1 of each in 'song', 0 in 'other'.
  expect(projectOf(store).tracks.size).toBe(editors.length)
  expect(store.get(StudioState).studioEditors).toEqual(editors)
})
