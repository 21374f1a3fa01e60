import type { Command } from '@quavella/freedux/Command'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { answerFrom, bodyOf } from '@quavella/qapirequest/testing/answerFrom'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { encodeJson } from '@quavella/qutils/json'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { AcknowledgeEntries } from '../history/AcknowledgeEntries.ts'
import { HistoryState } from '../history/HistoryState.ts'
import { Redo, Undo } from '../history/historyCommands.ts'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import { LoadProject, SetProjectVersion } from '../project_management/commands/projectCommands.ts'
import { AddNoteRegion, SetRegionData } from '../project_management/commands/regionCommands.ts'
import { StretchRegions } from '../project_management/commands/selectionCommands.ts'
import { ContentClients } from '../resources/ContentClients.ts'
import { ResourceSlice } from '../resources/ResourceSlice.ts'
import { createHistoryStore } from '../testing/historyStore.ts'
import { MemoryStorage } from '../testing/MemoryStorage.ts'
import { projectOf } from '../testing/projectStore.ts'
import { UserNoteDataSlice } from './UserNoteDataSlice.ts'

/** Texts as the service has them, by server id. */
const texts = new Map<string, string>()
beforeEach(async () => {
  texts.clear()
  Origins.web = await answerFrom(async (request, response) => {
    const { url = '' } = request
    const [, json = ''] = /(\{.*\})/.exec(await bodyOf(request)) ?? []
    if (url.includes('saveNotes1')) texts.set(`n${texts.size + 1}`, json)
    const [, , , , file = ''] = url.split('/')
    response.end(json ? `{"blob_id":"n${texts.size}"}` : texts.get(file.replace('.not', '')))
  })
})

const data = NoteData.create(createUuid(), undefined, [
  new Note({ beat: 1, pitch: Pitch.fromMidi(60), velocity: 1 }),
])

async function open() {
  const clients = new ContentClients(new HttpClient())
  const resources = new ResourceSlice({ getProjectStorageManager: () => ({}) as never }, new MemoryStorage())
  const { store } = await createHistoryStore(resources, new UserNoteDataSlice(clients, resources.loader))
  onTestFinished(() => resources.dispose())
  const perform = (command: Command<unknown>, name: string) => store.perform(command, 'persist', name)
  await perform(new LoadProject('song'), '')
  await perform(new SetProjectVersion({ version: 1 }), '')
  await perform(new AddTrack('Keys', Preset.empty, TrackType.keyboard, { trackId: 'keys' }), 'Add')
  const addRegion = (noteData: NoteData) => {
    const window = { dataStartBeat: 0, dataEndBeat: 4, startBeat: 0, length: 4 }
    return perform(
      new AddNoteRegion({ trackId: 'keys', regionId: createUuid(), noteData, ...plainRegion, ...window }),
      'Add',
    )
  }
  const notes = () => projectOf(store).noteRegions.map(({ noteData }) => noteData)
  return { store, perform, addRegion, notes, loader: resources.loader }
}

test('notes go to the service once, come back to others, and stay through undo and redo', async () => {
  const ada = await open()
  await ada.addRegion(data)
  await ada.addRegion(data)
  await expect.poll(() => ada.notes().map(({ serverId }) => serverId)).toEqual(['n1', 'n1'])
  const shared = ada.store.get(HistoryState).unacknowledged.at(-1)
  expect(shared?.ops).toHaveLength(2)

  const bea = await open()
  await bea.addRegion(NoteData.unloaded(data.id, 'n1'))
  await expect.poll(() => bea.notes()[0]?.notes.map(({ beat }) => beat)).toEqual([1])
  await bea.perform(new Undo(), 'Undo')
  expect(bea.notes()).toEqual([])
  await bea.perform(new Redo(), 'Redo')
  expect(bea.notes()[0]?.notes).toHaveLength(1)
  await bea.perform(new AddTrack('More', Preset.empty, TrackType.loop), 'Add')
  expect(bea.notes()[0]?.notes).toHaveLength(1)
  expect(texts.size).toBe(1)
})

test('notes that are stretched before they are here are stretched when they come', async () => {
  texts.set('n1', encodeJson(data.toJson()))
  const { addRegion, perform, notes, store } = await open()
  await addRegion(NoteData.unloaded(data.id, 'n1'))
  const [region] = projectOf(store).noteRegions
  const stretched = { regionId: region?.id ?? '', deltaValue: 4, gapEdit: false, newDataUuid: createUuid() }
  await perform(new StretchRegions(stretched), 'Stretch')
  await expect.poll(() => notes()[0]?.notes.map(({ beat }) => beat)).toEqual([2])
  await expect.poll(() => notes()[0]).toMatchObject({ id: stretched.newDataUuid, serverId: 'n2' })
})

test('nobody waits for the earlier notes of a song that is closed', async () => {
  const { addRegion, loader, notes, perform, store } = await open()
  await addRegion(data)
  const [region] = projectOf(store).noteRegions
  const place = { trackId: 'keys', regionId: region?.id ?? '' }
  const write = (from: NoteData, to: NoteData) =>
    [from, to].map((data) => new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: data === from }))
  const [early, late] = ['early', 'late'].map((id) => NoteData.unloaded(id, id)) as [NoteData, NoteData]
  const fields = { originator: Originator.empty, name: 'Note', locallyCreated: new Date(0) }
  const { unacknowledged } = store.get(HistoryState)
  const others = [early, late].map(
    (to) => new JournalEntry({ ...fields, id: to.id, ops: write(data, to), sequenceNumber: 0 }),
  )
  const journal = [...unacknowledged, ...others].map((entry, index) =>
    entry.copy({ sequenceNumber: index + 1 }),
  )
  await store.perform(new AcknowledgeEntries('song', journal))
  expect(notes()[0]?.id).toBe('late')
  await expect.poll(() => loader.isLoading('song', 'early')).toBe(true)
  await perform(new LoadProject(''), '')
  expect(loader.isLoading('song', 'early')).toBe(false)
})
