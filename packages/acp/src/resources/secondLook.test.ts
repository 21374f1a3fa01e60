/*
 * Follows notes from lost to found, with a real store, resource slice and HTTP client against a
 * local server. The server's answer hangs on `status`, which the test changes midway, and
 * `requests` counts what arrives. Each phase waits until the requests have stopped, so that the
 * next rise in the count can be put down to the step under test.
 */
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { answerFrom } from '@quavella/qapirequest/testing/answerFrom'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { encodeJson } from '@quavella/qutils/json'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { Subject } from 'rxjs'
import { expect, onTestFinished, test } from 'vitest'
import { AddTrack } from '../project_management/commands/AddTrack.ts'
import { LoadProject } from '../project_management/commands/projectCommands.ts'
import { AddNoteRegion } from '../project_management/commands/regionCommands.ts'
import type { ConnectionState } from '../sync/RealtimeProvider.ts'
import { createHistoryStore } from '../testing/historyStore.ts'
import { MemoryStorage } from '../testing/MemoryStorage.ts'
import { projectOf } from '../testing/projectStore.ts'
import { UserNoteDataSlice } from '../user_note/UserNoteDataSlice.ts'
import { ContentClients } from './ContentClients.ts'
import { ResourceController, ResourceSlice } from './ResourceSlice.ts'

/**
 * The server sends this once `status` is 200; its single note is what the last expectation counts.
 */
const data = NoteData.create(createUuid(), undefined, [
  new Note({ beat: 1, pitch: Pitch.fromMidi(60), velocity: 1 }),
])

test('notes that seemed lost are asked for again when somebody misses them, or the connection is back', async () => {
  let status = 404
  let requests = 0
  Origins.web = await answerFrom((_, response) => {
    requests++
    response.writeHead(status).end(status === 200 ? encodeJson(data.toJson()) : '')
  })
  // Nothing is emitted until the end, so the first two phases run without any news of the
  // connection.
  const connectionStates = new Subject<ConnectionState>()
  const storage = { getProjectStorageManager: () => ({}) as never }
  const resources = new ResourceSlice(storage, new MemoryStorage(), connectionStates)
  const notes = new UserNoteDataSlice(new ContentClients(new HttpClient()), resources.loader)
  const { store } = await createHistoryStore(resources, notes)
  onTestFinished(() => resources.dispose())
  await store.perform(new LoadProject('song'), 'persist')
  await store.perform(new AddTrack('Keys', Preset.empty, TrackType.keyboard, { trackId: 'k' }), 'persist')
  const region = { ...plainRegion, dataStartBeat: 0, dataEndBeat: 4, startBeat: 0, length: 4 }
  // Only the ids are known here, so the content has to come from the server.
  const noteData = NoteData.unloaded(data.id, 'n1')
  await store.perform(
    new AddNoteRegion({ trackId: 'k', regionId: createUuid(), noteData, ...region }),
    'persist',
  )
  const found = () => projectOf(store).noteRegions[0]?.noteData
  // Neither loading nor loaded means that the loader has given up for now.
  const isLost = () => !found()?.isLoading && !found()?.isLoaded
  // Half a second without a new request counts as rest.
  const isAtRest = async () => {
    const before = requests
    await new Promise((resolve) => setTimeout(resolve, 500))
    return requests === before
  }
  const patience = { timeout: 20_000 }
  await expect.poll(isLost, patience).toBe(true)
  await expect.poll(isAtRest, patience).toBe(true)

  // Taken at rest, so a higher count comes from `lookAgain` and not from a late retry.
  const before = requests
  resources.getController(ResourceController)?.lookAgain()
  await expect.poll(() => requests, patience).toBeGreaterThan(before)
  await expect.poll(isAtRest, patience).toBe(true)
  // The server still answers 404, so the second look has to end as lost again and not stay
  // loading.
  expect(isLost()).toBe(true)

  // The status changes before the connection is announced, because the announcement is what sets
  // off the next request.
  status = 200
  connectionStates.next('connected')
  await expect.poll(() => found()?.notes.length, patience).toBe(1)
})
