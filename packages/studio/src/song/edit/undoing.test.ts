import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { SetKey } from '@quavella/acp/project_management/commands/projectCommands'
import { AddNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { removeSeenTrack } from '@quavella/acp/project_management/commands/trackCommands'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { heard, noteAt, place, write } from '@quavella/service/testing/noteWork'
import { createRandom } from '@quavella/service/testing/random'
import {
  inVirtualTime,
  pause,
  type VirtualMember,
  VirtualStudio,
} from '@quavella/service/testing/VirtualStudio'
import { expect, test } from 'vitest'
import { timestretchAllRegions } from '../timestretch/project_util.ts'
import { TransposeByChord } from '../timestretch/TransposeByChord.ts'
import { redoLastEdit, undoLastEdit } from './undoing.ts'

/** Until everybody has what the others did. */
const hearAll = () => pause(5000)

/** She has added a track with one note, and he sees it. */
function playTogether(work: (she: VirtualMember, he: VirtualMember) => Promise<void>): Promise<void> {
  const random = createRandom(1)
  return inVirtualTime(random, async () => {
    const studio = new VirtualStudio(random)
    const members = [await studio.join(1), await studio.join(2)] as const
    for (const { connection } of members) connection.isRough = false
    const [she, he] = members
    const noteData = NoteData.create('beat', undefined, [noteAt(0)])
    const window = { startBeat: 0, length: 16, dataStartBeat: 0, dataEndBeat: 16 }
    const track = new AddTrack('Keys', Preset.empty, TrackType.keyboard, { trackId: place.trackId })
    const region = new AddNoteRegion({ ...place, ...plainRegion, ...window, noteData })
    await she.store.perform(track.andThen(region), 'persist', 'Add keys')
    await hearAll()
    await work(she, he)
    await Promise.all(members.map((member) => member.close()))
  })
}

const remove = ({ store, committed }: VirtualMember) =>
  store.perform(removeSeenTrack(committed.getTrack(place.trackId) as Track), 'persist', 'Delete track')

test.each<[string, (she: VirtualMember, he: VirtualMember) => Promise<unknown>]>([
  ['at the same moment', (she, he) => Promise.all([undoLastEdit(she.store), remove(he)])],
  [
    'when it is gone',
    async (she, he) => {
      await remove(he)
      await hearAll()
      expect(await undoLastEdit(she.store)).toBe('"Add keys" no longer changes anything.')
    },
  ],
])('a track that one removes and another undoes %s comes back for whoever removed it', async (_, lose) => {
  await playTogether(async (she, he) => {
    const notes = () => [she, he].map(heard)
    await lose(she, he)
    await hearAll()
    expect(await redoLastEdit(she.store)).toBe('"Add keys" no longer changes anything.')
    await undoLastEdit(she.store)
    await hearAll()
    expect(notes()).toEqual([[], []])
    expect(await undoLastEdit(he.store)).toBe('Undo: Delete track')
    await hearAll()
    expect(notes()).toEqual([[0], [0]])
    expect(await redoLastEdit(he.store)).toBe('Redo: Delete track')
    expect(await redoLastEdit(he.store)).toBeUndefined()
  })
})

test('notes that others have written more to are undone all the same', async () => {
  await playTogether(async (she, he) => {
    await write(she, 1)
    await hearAll()
    await write(he, 2)
    await hearAll()
    expect(await undoLastEdit(she.store)).toBe('Undo: Note')
    expect(heard(she)).toEqual([0, 2])
    expect(await redoLastEdit(she.store)).toBe('Redo: Note')
    expect(heard(she)).toEqual([0, 1, 2])
  })
})

const changeKey = ({ store }: VirtualMember) => {
  const newKey = MusicKey.getByShortName('D') as MusicKey
  const transpose = new TransposeByChord(undefined, newKey)
  const follow = timestretchAllRegions({ audio: new Map(), tempoRatio: 1, transpose })
  return store.perform(new SetKey({ newKey }).andThen(follow), 'persist', 'Change key')
}

test.each(['before', 'while'])(
  'notes can be undone also when somebody changes the key %s that',
  async (moment) => {
    await playTogether(async (she, he) => {
      const changed = changeKey(he)
      if (moment === 'before') await hearAll()
      expect(await undoLastEdit(she.store)).toBe('Undo: Add keys')
      await changed
      await hearAll()
      expect([she, he].map(heard)).toEqual([[], []])
      expect(await redoLastEdit(she.store)).toBe('Redo: Add keys')
      await hearAll()
      expect([she, he].map(heard)).toEqual([[0], [0]])
      expect(she.committed.key?.shortName).toBe('D')
    })
  },
)
