import { NoteData } from '@quavella/qproject/content/NoteData'
import { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { test } from 'vitest'
import { SetProject } from '../project_management/commands/projectCommands.ts'
import { SetRegionStartBeat } from '../project_management/commands/regionCommands.ts'
import { createHistoryStore } from '../testing/historyStore.ts'

/** 50 tracks with 40 regions each. */
const project = Array.from({ length: 50 }, (_, index) => `track ${index}`).reduce(
  (built, id) => {
    const track = Array.from({ length: 40 }, (_, place) =>
      NoteRegion.empty().modify({
        startBeat: place * 4,
        length: 4,
        noteData: NoteData.create(`${id} ${place}`),
      }),
    ).reduce<Track>(
      (each, region, place) => each.addRegion(region.copy({ id: `${place}` })),
      new Track({ id, type: TrackType.drums }),
    )
    return built.modifyTrack(track)
  },
  Project.empty.copy({ id: 'song' }),
)

test('an edit of one of 2,000 regions', async ({ bench }) => {
  const { store } = await createHistoryStore()
  await store.perform(new SetProject(project), 'persist')
  let startBeat = 0
  const move = () =>
    new SetRegionStartBeat({ trackId: `track ${startBeat % 50}`, regionId: '7', startBeat: ++startBeat })
  await bench.compare(
    bench('made and previewed (reference)', () => store.perform(move())),
    bench('committed with its journal entry', () => store.perform(move(), 'persist', 'Move region')),
    { time: 500, iterations: 100 },
  )
})
