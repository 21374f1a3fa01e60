/*
 * Sets up a song for tests in a real store, with audio that is silent and storage that lives in
 * memory. Tests describe regions by their differences from `notes` and `recording` and pass them
 * to `openSong`, grouped by track. It performs the same kind of commands as an edit, one after
 * another, and answers the store with functions that read it or change it further.
 */
import { AudioSlice } from '@quavella/acp/audio/AudioSlice'
import { AudioPreviewController } from '@quavella/acp/audio/mixdown/AudioPreviewController'
import { RecordingController } from '@quavella/acp/audio/recording/RecordingController'
import { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { Views } from '@quavella/acp/catalogues/Views'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { createHistoryStore } from '@quavella/acp/testing/historyStore'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { projectOf } from '@quavella/acp/testing/projectStore'
import { SilentAudioApi } from '@quavella/acp/testing/SilentAudioApi'
import type { Command } from '@quavella/freedux/Command'
import { Slice } from '@quavella/freedux/Slice'
import { NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { CollaboratorSlice } from '../song/collaboration/CollaboratorState.ts'
import { addRegionByExample } from '../song/edit/region_editing.ts'
import { LoopBrowserSlice } from '../song/loops/LoopBrowserState.ts'
import { NoteSlice } from '../song/note_entry/NoteState.ts'
import { PeakDataSlice } from '../song/peaks/PeakDataState.ts'
import { CompositionAreaSlice } from '../song/workspace/CompositionAreaState.ts'
import { StudioSlice } from '../song/workspace/StudioState.ts'

type Bars = Partial<Pick<Region, 'startBeat' | 'length' | 'fadeInBeats' | 'fadeOutBeats' | 'name'>>

/** Four beats of notes, unless told otherwise. */
export const notes = (fields: Bars & Partial<Pick<NoteRegion, 'dataStartBeat' | 'dataEndBeat'>> = {}) =>
  NoteRegion.empty().copy({ length: 4, dataEndBeat: fields.length ?? 4, ...fields })

/** Four beats of a longer recording at 120 beats a minute, unless told otherwise. */
export const recording = (
  fields: Bars & Partial<Pick<AudioRegion, 'dataStart' | 'dataEnd'>> & { seconds?: number } = {},
) => {
  // `seconds` is the duration of the whole recording and no field of a region, so it must not get
  // into `others`, which is spread into the region.
  const { seconds = 60, ...others } = fields
  // An empty note region serves only as the source of an id and a tempo.
  const { id, tempo } = NoteRegion.empty()
  // `dataEnd` counts seconds while `length` counts beats: at 120 beats a minute, 4 beats end at
  // second 2, and a `length` of 8 ends at second 4. `others` comes last, so a `dataEnd` that is
  // given wins over the derived one.
  return new AudioRegion({
    ...plainRegion,
    id,
    tempo,
    startBeat: 0,
    audioData: AudioData.unloaded(`${id}-audio`).copy({
      blob: NonLoadedAudioBlob.unknown.copy({ duration: seconds }),
    }),
    dataStart: 0,
    dataEnd: (fields.length ?? 4) / 2,
    length: 4,
    ...others,
  })
}

const presets: Views<Preset> = Views.empty

/**
 * Gives the store a public view with one empty preset in it.
 */
class OnePreset extends Slice {
  override readonly subStates = [new PresetsState({ views: presets.add('public', [Preset.empty]) })]
}

/** The studio's store with a track for each name; recordings lie on audio tracks, everything else on keyboards. */
export async function openSong(tracks: Readonly<Record<string, Readonly<Record<string, Region>>>> = {}) {
  // It is kept in a variable because the controllers are taken from this same slice below, once
  // the store has been created with it.
  const audio = new AudioSlice({
    api: new SilentAudioApi(),
    storage: new MemoryStorage(),
    // The blob comes back as it is, so nothing is uploaded.
    saveAudioBlob: async (blob) => blob,
  })
  const { store } = await createHistoryStore(
    audio,
    new CollaboratorSlice(),
    new CompositionAreaSlice(),
    new LoopBrowserSlice(),
    new StudioSlice(),
    new PeakDataSlice(),
    new NoteSlice(),
    new OnePreset(),
  )
  // Tracks are added in the order of their names in the object, but names that are whole numbers
  // come first, in rising order. The colours repeat after ten: the track at index 10 gets the
  // colour of the one at index 0.
  for (const [index, [trackId, regions]] of Object.entries(tracks).entries()) {
    // One recording is enough to make it an audio track. A track without regions becomes a
    // keyboard.
    const isAudio = Object.values(regions).some((region) => region instanceof AudioRegion)
    const type = isAudio ? TrackType.vocals : TrackType.keyboard
    await store.perform(
      new AddTrack(trackId, Preset.empty, type, {
        trackId,
        color: Track.getPredefinedColorForIndex(index % 10),
      }),
      'persist',
    )
    // The track has to be there before its regions, so each command is awaited before the next
    // one.
    for (const [id, region] of Object.entries(regions)) {
      await store.perform(addRegionByExample(region, trackId, id), 'persist')
    }
  }
  // It looks into the store at each call, so after an edit it answers with the region as it is
  // then.
  const region = (id: string) => projectOf(store).maybeGetRegion(id)
  /** Where the regions of a track lie, from beat to beat, in order. */
  const spans = (trackId: string) =>
    (projectOf(store).getTrack(trackId)?.regions ?? [])
      .map(({ startBeat, endBeat }) => [startBeat, endBeat])
      .sort(([a = 0], [b = 0]) => a - b)
  const audioController = audio.getController(AudioController) as AudioController
  const audioPreviewController = audio.getController(AudioPreviewController) as AudioPreviewController
  const recordingController = audio.getController(RecordingController) as RecordingController
  const edit = <Value>(command: Command<Value>) => store.perform(command, 'persist')
  return {
    store,
    audioController,
    audioPreviewController,
    recordingController,
    edit,
    region,
    spans,
    project: () => projectOf(store),
  }
}
