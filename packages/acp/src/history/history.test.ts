/*
 * Drives the undo history through a store and checks the project, the stacks and the entries that
 * come out. Edits performed with 'persist' wait as unacknowledged entries until AcknowledgeEntries
 * hands them back with a sequence number; entries of other users come in by the same command. The
 * helpers read the shared `store` when they are called, so a test can put another store in its
 * place and go on using them. `lastNumber` plays the counter of the service, which makes the order
 * in which entries are built matter.
 */
import type { Command } from '@quavella/freedux/Command'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import type { Store } from '@quavella/freedux/Store'
import { ParamPath } from '@quavella/qparam/ParamPath'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainAudioRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { beforeEach, describe, expect, test } from 'vitest'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import { SetParam } from '../project_management/commands/channelCommands.ts'
import {
  LoadProject,
  SetBpm,
  SetProjectId,
  SetProjectVersion,
} from '../project_management/commands/projectCommands.ts'
import { AddAudioRegion } from '../project_management/commands/regionCommands.ts'
import { RemoveTrack, removeSeenTrack, SetTrackName } from '../project_management/commands/trackCommands.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { createHistoryStore } from '../testing/historyStore.ts'
import { AcknowledgeEntries } from './AcknowledgeEntries.ts'
import { HistoryState } from './HistoryState.ts'
import { Redo, SetHistoryFreeze, SetJournalEntryEnabled, Undo } from './historyCommands.ts'

let store: Store
const project = () => store.get(ProjectState).project
const history = () => store.get(HistoryState)
const names = () => project().tracks.values.map(({ name }) => name)
const addTrack = (id: string) => new AddTrack(id, Preset.empty, TrackType.loop, { trackId: id })
const rename = (trackId: string, name: string) => new SetTrackName({ trackId, name })
/**
 * The name matters to undo: an entry with an empty name still goes to the service, but undo passes
 * over it.
 */
const persist = (command: Command<unknown>, name = 'Edit') => store.perform(command, 'persist', name)
/**
 * An undo is an entry too and goes to the service, yet a second undo does not revert the first but
 * goes one edit further back.
 */
const undo = () => persist(new Undo(), 'Undo')
const redo = () => persist(new Redo(), 'Redo')

beforeEach(async () => {
  ;({ store } = await createHistoryStore())
  await store.perform(new LoadProject('song'), 'persist')
})

/**
 * `foreign` and `numbered` raise this when called, so numbers follow the order of calls and
 * arguments: foreign('f'), foreign('g') get 1 and 2.
 */
let lastNumber = 0
/** An entry of somebody else, as the service numbers it. */
const foreign = (id: string, ...ops: readonly Command<unknown>[]) =>
  new JournalEntry({
    id,
    originator: Originator.empty,
    name: 'Theirs',
    ops,
    sequenceNumber: ++lastNumber,
    locallyCreated: new Date(0),
  })
const acknowledge = (...entries: readonly JournalEntry[]) =>
  store.perform(new AcknowledgeEntries('song', entries))
const numbered = (entry: JournalEntry) => entry.copy({ sequenceNumber: ++lastNumber })
beforeEach(() => {
  lastNumber = 0
})

describe('undo and redo', () => {
  test('take back the latest edit and bring it back, until there is another', async () => {
    await persist(addTrack('a'))
    await persist(rename('a', 'Lead'), 'Rename')
    expect(await undo()).toBe('Rename')
    expect(names()).toEqual(['a'])
    expect(await redo()).toBe('Rename')
    expect(names()).toEqual(['Lead'])
    await undo()
    await undo()
    // The two undos before took back the rename and then the track, so this one finds nothing.
    expect(await undo()).toBeUndefined()
    expect(names()).toEqual([])
    await persist(new SetBpm({ newBpm: 90 }))
    expect(await redo()).toBeUndefined()
  })

  test('pass over the work of the app itself, and what has lost its track', async () => {
    await persist(addTrack('a'), 'Add')
    await persist(rename('a', 'Auto'), '')
    await store.perform(new SetBpm({ newBpm: 90 }), 'local')
    // Undo passes over the local tempo and the unnamed rename and takes 'Add'. The rename stays
    // enabled, but without its track it is skipped in the replay; the redo brings back the track
    // and with it the name.
    expect(await undo()).toBe('Add')
    expect([names(), project().bpm]).toEqual([[], 90])
    await redo()
    expect(names()).toEqual(['Auto'])
  })
})

test('what goes to the service: the edits of the user and the shared work of the app', async () => {
  await persist(addTrack('a'), 'Add')
  await persist(new SetBpm({ newBpm: 80 }), '')
  await store.perform(new SetBpm({ newBpm: 90 }), 'local')
  // Without a mode this is a preview and makes no entry at all, whereas the 'local' one above is
  // kept in the history but not sent.
  await store.perform(new SetBpm({ newBpm: 99 }))
  await undo()
  expect(history().unacknowledged.map(({ name }) => name)).toEqual(['Add', '', 'Undo'])
})

test('a preview stays until something else changes, and the next one starts from what is committed', async () => {
  await persist(addTrack('a'))
  await store.perform(rename('a', 'Preview'))
  // This touches the history and not the project, so the preview survives it. The tempo below is a
  // preview of its own that starts from the committed state, so the track is called 'a' again.
  await store.perform(new SetHistoryFreeze(undefined))
  expect(names()).toEqual(['Preview'])
  await store.perform(new SetBpm({ newBpm: 90 }))
  expect([names(), project().bpm]).toEqual([['a'], 90])
})

test.each([
  ['written', ParamPath.parse('channelparam.volume'), Number.NaN, 'Not a number: NaN'],
  ['read', new ParamPath(['fxid', 'f']), 1, 'Parameter path lacks part 2: fxid.f'],
])('an edit that could not be %s in a journal does not happen', async (_, path, value, message) => {
  const broken = new SetParam({ channelId: undefined, trackId: undefined, path, value })
  // The broken command is the second half of one edit, so the track from the first half must not
  // remain either.
  await expect(persist(addTrack('a').andThen(broken))).rejects.toThrow(message)
  expect([names(), history().entries.length]).toEqual([[], 0])
})

test('content stays loaded for whoever added it, also when it is brought back', async () => {
  await persist(addTrack('a'))
  const data = new AudioData({ id: 'd', blob: BufferAudioBlob.create(1000, 1, 1000) })
  const window = { dataStart: 0, dataEnd: 1, startBeat: 0, length: 2 }
  const place = { trackId: 'a', regionId: 'r' }
  await persist(new AddAudioRegion({ ...plainAudioRegion, ...place, ...window, data }))
  expect(project().audioRegions[0]?.audioData).toBe(data)
  await undo()
  await redo()
  // Compares by identity: the region has to hold the very object with the loaded audio, not one
  // made anew with the same id.
  expect(project().audioRegions[0]?.audioData).toBe(data)
})

test('a frozen history takes nothing in', async () => {
  await store.perform(new SetHistoryFreeze(1))
  // While frozen, a persisted edit changes nothing and raises no error; it has to be performed
  // again after the thaw.
  await persist(addTrack('a'))
  expect(names()).toEqual([])
  await store.perform(new SetHistoryFreeze(undefined))
  await persist(addTrack('a'))
  expect(names()).toEqual(['a'])
})

describe('entries of others', () => {
  test('act before the own ones that the service has not numbered', async () => {
    await persist(addTrack('a'))
    await acknowledge(numbered(history().unacknowledged[0] as JournalEntry))
    await persist(rename('a', 'Mine'))
    // The add has number 1 and this gets 2, while 'Mine' has none yet. Their rename is therefore
    // played first, and 'Mine' covers it until it is undone.
    await acknowledge(foreign('f', rename('a', 'Theirs')))
    expect(names()).toEqual(['Mine'])
    await undo()
    expect(names()).toEqual(['Theirs'])
    expect(history()).toMatchObject({ lastSequenceNumber: 2, rewinds: 1 })
  })

  test('count once, and only in their project', async () => {
    const entry = foreign('f', new SetBpm({ newBpm: 90 }))
    await acknowledge(entry, foreign('g', new SetBpm({ newBpm: 95 })))
    await acknowledge(entry)
    await store.perform(new AcknowledgeEntries('other', [foreign('h', new SetBpm({ newBpm: 99 }))]))
    expect([project().bpm, history().entries.length]).toEqual([95, 2])
  })

  test('do not change which project is open', async () => {
    // The replay performs these like other commands and then puts back the id and version it found
    // at its start; the tempo from the same entry stays.
    const ops = [new SetProjectId({ id: 'other' }), new SetProjectVersion({ version: 7 })]
    await acknowledge(foreign('f', ...ops, new SetBpm({ newBpm: 90 })))
    expect(project()).toMatchObject({ id: 'song', version: 0, bpm: 90 })
    expect(history().entries).toHaveLength(1)
  })

  test('may undo and bring back earlier ones', async () => {
    const set = (journalEntryId: string, enabled: boolean) =>
      new SetJournalEntryEnabled({ journalEntryId, enabled })
    await acknowledge(foreign('f', new SetBpm({ newBpm: 90 })), foreign('u', set('f', false)))
    expect(project().isBpmDefault).toBe(true)
    await acknowledge(foreign('r', set('f', true)))
    expect(project().bpm).toBe(90)
  })
})

describe('what others have put into something that is undone', () => {
  const data = new AudioData({ id: 'd', blob: BufferAudioBlob.create(1000, 1, 1000) })
  const span = { startBeat: 0, length: 2, dataStart: 0, dataEnd: 1 }
  const sing = (regionId: string, content = data) =>
    new AddAudioRegion({ ...plainAudioRegion, ...span, trackId: 'a', regionId, data: content })
  // Gives one list of region ids per track: [] means that no track is left, while a track without
  // regions would give [[]].
  const regions = () => project().tracks.values.map((track) => track.regions.map(({ id }) => id))
  // Plays the whole history in a fresh store, as for a client that opens the song later, and
  // expects the same regions. Entries are numbered anew by position, so own ones without a number
  // take part too. Afterwards `store` is the newcomer, so call this last.
  const isSameFromStart = async () => {
    const here = regions()
    const entries = Array.from(history().entries, (entry, index) => entry.copy({ sequenceNumber: index + 1 }))
    const { store: newcomer } = await createHistoryStore()
    await newcomer.perform(new LoadProject('song'), 'persist')
    await newcomer.perform(new AcknowledgeEntries('song', entries))
    store = newcomer
    expect(regions()).toEqual(here)
  }
  const takeBack = (id: string) => new SetJournalEntryEnabled({ journalEntryId: id, enabled: false })

  // The entries in this table are built while the tests are collected, so their first numbers mean
  // nothing; `hear` numbers them again on arrival.
  test.each<[string, theirs: readonly JournalEntry[], expected: readonly string[][]]>([
    ['stays with it', [foreign('f', sing('theirs'))], [['theirs']]],
    ['goes when they have taken it back', [foreign('f', sing('theirs')), foreign('u', takeBack('f'))], []],
    ['goes when they have only changed its name', [foreign('f', rename('a', 'Theirs'))], []],
  ])('%s, also when one learns of it later', async (_, theirs, expected) => {
    // beforeEach runs once for both rounds, so each round resets the counter and the store itself.
    for (const isKnown of [true, false]) {
      lastNumber = 0
      ;({ store } = await createHistoryStore())
      await store.perform(new LoadProject('song'), 'persist')
      await persist(addTrack('a'))
      await acknowledge(numbered(history().unacknowledged[0] as JournalEntry))
      const hear = () => acknowledge(...theirs.map(numbered))
      if (isKnown) await hear()
      // The own undo has no number yet, so what is heard after it is still placed before it, and
      // both rounds must end alike.
      await undo()
      if (!isKnown) {
        expect(regions()).toEqual([])
        await hear()
      }
      expect(regions()).toEqual(expected)
      await isSameFromStart()
    }
  })

  test.each<[string, change: () => Promise<unknown>]>([
    ['removed', () => persist(removeSeenTrack(project().getTrack('a') as Track))],
    ['undone', undo],
  ])('stays on its track also when they have not heard yet that it was %s', async (_, change) => {
    await persist(addTrack('a').andThen(sing('mine')))
    await acknowledge(numbered(history().unacknowledged[0] as JournalEntry))
    await persist(rename('a', 'Lead'))
    await acknowledge(numbered(history().unacknowledged[0] as JournalEntry))
    if (change === undo) await undo()
    await change()
    await acknowledge(...history().unacknowledged.map(numbered))
    expect(regions()).toEqual([])
    // Region 'half' has the same content d as 'mine', so it counts as cut from what went and
    // brings no track back. Content e below is new, and the track returns for it.
    await acknowledge(foreign('half', sing('half')))
    expect(regions()).toEqual([])
    await acknowledge(foreign('f', sing('theirs', data.copy({ id: 'e' }))))
    expect(regions().flat()).toContain('theirs')
    // The undos switched the rename off as well, so the track returns as 'a'; a removal leaves the
    // rename in force, hence 'Lead'.
    expect(names()).toEqual([change === undo ? 'a' : 'Lead'])
    await isSameFromStart()
  })

  test('goes with the track after all once they have taken it back', async () => {
    await persist(addTrack('a').andThen(sing('mine')))
    await persist(removeSeenTrack(project().getTrack('a') as Track))
    await acknowledge(...history().unacknowledged.map(numbered))
    await acknowledge(foreign('f', sing('theirs', data.copy({ id: 'e' }))))
    // The track stays for their region, while 'mine', which the removal knew of, is gone.
    expect(regions()).toEqual([['theirs']])
    await acknowledge(foreign('u', takeBack('f')))
    expect(regions()).toEqual([])
    await isSameFromStart()
  })

  test('comes back with its track when they redo it and have not heard yet that the track was undone', async () => {
    await persist(addTrack('a'))
    await acknowledge(numbered(history().unacknowledged[0] as JournalEntry))
    await acknowledge(foreign('f', sing('theirs')), foreign('u', takeBack('f')))
    await undo()
    await acknowledge(...history().unacknowledged.map(numbered))
    expect(regions()).toEqual([])
    // By number the order is add 1, f 2, u 3, undo 4, r 5. With f switched on again, the track
    // holds something of theirs and outlasts the undo.
    await acknowledge(foreign('r', new SetJournalEntryEnabled({ journalEntryId: 'f', enabled: true })))
    expect(regions()).toEqual([['theirs']])
    await isSameFromStart()
  })

  test('can not be redone', async () => {
    await persist(addTrack('a'))
    await acknowledge(numbered(history().unacknowledged[0] as JournalEntry), foreign('f', sing('theirs')))
    await undo()
    // The track had to stay, so there is nothing to bring back: the replay keeps on the redo stack
    // just the entries that are switched off.
    expect([regions(), history().redoStack]).toEqual([[['theirs']], []])
  })

  test('is not what they have cut out of it', async () => {
    await persist(addTrack('a').andThen(sing('mine')))
    await acknowledge(numbered(history().unacknowledged[0] as JournalEntry), foreign('f', sing('half')))
    await undo()
    expect(regions()).toEqual([])
  })

  test.each(['before', 'after'])(
    'comes back with its track when they take its removal back, %s which the track was undone',
    async (moment) => {
      await persist(addTrack('a').andThen(sing('mine')))
      const [added] = history().unacknowledged as [JournalEntry]
      await acknowledge(numbered(added))
      await persist(removeSeenTrack(project().getTrack('a') as Track))
      // In one round the removal gets number 2 and u gets 3; in the other the removal has no
      // number yet, so u acts before it.
      if (moment === 'before') await acknowledge(...history().unacknowledged.map(numbered))
      await acknowledge(foreign('u', takeBack(added.id)))
      // Takes back the removal. The track returns with 'mine' although u has switched off the
      // entry that added both.
      await undo()
      expect(regions()).toEqual([['mine']])
      await redo()
      expect(regions()).toEqual([])
      await undo()
      await acknowledge(...history().unacknowledged.map(numbered))
      await isSameFromStart()
    },
  )
})

test('what lies on a track on this device alone goes with it, and keeps it from nobody', async () => {
  await persist(addTrack('a'))
  const data = new AudioData({ id: 'd', blob: BufferAudioBlob.create(1000, 1, 1000) })
  const place = { trackId: 'a', startBeat: 0, length: 2, dataStart: 0, dataEnd: 1, data }
  await store.perform(new AddAudioRegion({ ...plainAudioRegion, ...place, regionId: 'r' }), 'local')
  // The set is empty because others can't know of region 'r'. It is still a set, so the replay
  // adds the ids of regions that are on this device alone before it removes the track.
  const remove = new RemoveTrack({ trackId: 'a', known: new Set() })
  await acknowledge(numbered(history().unacknowledged[0] as JournalEntry), foreign('f', remove))
  expect(names()).toEqual([])
})

test('another project has a history of its own', async () => {
  await persist(addTrack('a'))
  await store.perform(new LoadProject('other'), 'persist')
  expect(history()).toMatchObject({ entries: { length: 0 }, undoStack: [], unacknowledged: [] })
  expect(await undo()).toBeUndefined()
})
