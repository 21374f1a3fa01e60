/*
 * Builds a small in-memory song with three tracks, wraps it in a timeline model and its actions,
 * and renders them in the real container. Setup is asynchronous, so the component shows nothing
 * until the store, model and actions arrive together. The container and the model share that one
 * store.
 */
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { useEffect, useState } from 'react'
import { PeakData } from '../../../song/peaks/PeakData.ts'
import { SetPeakData } from '../../../song/peaks/PeakDataState.ts'
import { setSelectedTrackAndRegion } from '../../../song/workspace/composition_area_commands.ts'
import { notes, openSong, recording } from '../../../testing/studioStore.ts'
import { StoreContext } from '../../../ui/store/useSubState.ts'
import { CompositionAreaContainer } from './CompositionAreaContainer.tsx'
import { contentOf } from './contentOf.ts'
import { Timeline as TimelineModel } from './Timeline.ts'
import { TimelineActions } from './TimelineActions.ts'

/**
 * Pitches stay within one octave from MIDI 60: beat 1.5 gives 21 % 12 = 9, so note 69. The notes
 * end by beat 3.4, inside the 4 beats of data, whatever length the region has.
 */
const melody = (startBeat: number, length: number) =>
  notes({ startBeat, length, dataEndBeat: 4 }).copy({
    noteData: NoteData.create(
      `melody ${startBeat} ${length}`,
      undefined,
      [0, 0.5, 1, 1.5, 2, 3].map(
        (beat) =>
          new Note({ beat, length: 0.4, pitch: Pitch.fromMidi(60 + ((beat * 14) % 12)), velocity: 1 }),
      ),
    ),
  })

/** A recording that swells and fades every second. */
function swells(seconds: number): PeakData {
  const rate = 8000
  // The squared sine keeps samples from going negative, and the random factor between 0.4 and 1
  // roughens the outline without exceeding 1.
  const samples = Float32Array.from(
    { length: seconds * rate },
    (_, frame) => Math.sin((frame / rate) * Math.PI * 2) ** 2 * (0.4 + 0.6 * Math.random()),
  )
  return PeakData.create().append([samples], 0, rate)
}

async function openDemo() {
  const song = await openSong({
    Drums: { beat: melody(0, 32) },
    Keys: { a: melody(0, 4), b: melody(8, 12) },
    Voice: {
      verse: recording({ startBeat: 4, length: 12, dataEnd: 6, fadeInBeats: 2, fadeOutBeats: 3 }),
      loading: recording({ startBeat: 18, length: 8, dataEnd: 4 }),
    },
  })
  const { store, region } = song
  const verse = region('verse')
  // Only this recording is given peaks here; the one keyed "loading" gets none.
  if (verse) await store.perform(new SetPeakData(verse.data.id, swells(60)))
  await store.perform(setSelectedTrackAndRegion('Voice', 'verse'))
  // The content is read from the store's current state, so this follows the awaited commands to
  // include the peaks and the selection.
  const timeline = new TimelineModel(contentOf(store.rootStateStream.value))
  const actions = new TimelineActions({
    store,
    haltAt: async (seconds) => timeline.showTime(seconds),
    endTool: async () => {},
  })
  return { store, timeline, actions }
}

/** Drag, fling and pinch it; touch a region twice to select it. */
export function Timeline() {
  const [demo, setDemo] = useState<Awaited<ReturnType<typeof openDemo>>>()
  // `void` makes the effect return undefined, because React would take a returned promise for a
  // cleanup function.
  useEffect(() => void openDemo().then(setDemo), [])
  if (!demo) return null
  const { store, timeline, actions } = demo
  return (
    <StoreContext value={store}>
      <div style={{ height: 420 }}>
        <CompositionAreaContainer
          timeline={timeline}
          actions={actions}
          iconOf={({ type }) => (type.dataType === 'AudioBased' ? 'audio' : 'music')}
          onTapOutside={() => void actions.selectTrack(undefined)}
        />
      </div>
    </StoreContext>
  )
}
