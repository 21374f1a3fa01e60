import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { CanceledError } from '@quavella/qapirequest/RemoteException'
import { answerFrom } from '@quavella/qapirequest/testing/answerFrom'
import { Ancestor } from '@quavella/qproject/content/Ancestor'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Project } from '@quavella/qproject/project/Project'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { LoopApi } from '@quavella/qv_api_client/catalogues/LoopApi'
import { readLoopRecord } from '@quavella/qv_api_client/catalogues/LoopRecord'
import { AuthorizationApi } from '@quavella/qv_api_client/users/AuthorizationApi'
import { expect, test, vi } from 'vitest'
import { AuthorizationSlice } from '../authorization/AuthorizationSlice.ts'
import { ContentClients } from '../resources/ContentClients.ts'
import type { Tracker } from '../resources/TrackingHelper.ts'
import { createHistoryStore } from '../testing/historyStore.ts'
import { SetUser, type User } from '../user/UserState.ts'
import { LoopsController } from './LoopsController.ts'
import { LoopsSlice } from './LoopsSlice.ts'

const row = ['l1', 'Street', 1, 'Am', 126, 4, '', 0, 0, [], [], null, 0, 2, 0]

async function openLoops(storage?: object, tracker?: Tracker) {
  const client = new HttpClient()
  const loader = { getStorage: () => storage } as never
  const clients = new ContentClients(client, tracker)
  const slice = new LoopsSlice(new LoopApi(client, undefined as never), clients, loader)
  const { store } = await createHistoryStore(slice, new AuthorizationSlice(new AuthorizationApi(client, '')))
  return { slice, store }
}

test('a loop that the service no longer has is sent as sound', async () => {
  Origins.web = await answerFrom((request, response) => {
    if (request.method === 'PUT') response.writeHead(404).end('{"name":"NotFoundException"}')
    else response.end(JSON.stringify(row))
  })
  const { slice } = await openLoops()
  const ancestor = new Ancestor({ loopId: 'l1', shouldNotStretch: false })
  const transfer = { resource: AudioData.unloaded(createUuid(), undefined, ancestor), projectId: 'song' }
  const added = slice.service.addToProject({ ...transfer, signal: new AbortController().signal } as never)
  expect(await added).toBeUndefined()
})

test('a loop that is called off on its way into a project does not count as failed', async () => {
  const asked = Promise.withResolvers<void>()
  Origins.web = await answerFrom((request, response) => {
    if (request.method === 'PUT') asked.resolve()
    else response.end(JSON.stringify(row))
  })
  const event = vi.fn()
  const { slice } = await openLoops(undefined, { event, warning() {} })
  const ancestor = new Ancestor({ loopId: 'l1', shouldNotStretch: false, stretchBpm: 97 })
  const calling = new AbortController()
  const transfer = { resource: AudioData.unloaded(createUuid(), undefined, ancestor), projectId: 'song' }
  const added = slice.service.addToProject({ ...transfer, signal: calling.signal } as never)
  await asked.promise
  calling.abort()
  await expect(added).rejects.toThrow(CanceledError)
  const extras = { loop_id: 'l1', bpm: 97 }
  expect(event.mock.calls).toEqual([['Save resource', 'Cancelled adding loop to project', extras]])
})

test('the notes of a loop are fetched until they have come once', async () => {
  const preset = {
    id: 'p',
    name: 'Keys/Piano',
    engine: 'synth84',
    channelParams: { v: 1, fx: [], pan: 0, volume: 0 },
  }
  const content = { v: 1, preset, noteData: { v: 3, data: ['1.5,C4,0.800,0.250000'] } }
  const answers = ['nothing that can be read', JSON.stringify(content)]
  Origins.web = await answerFrom((_, response) => response.end(answers.shift()))
  const { slice, store } = await openLoops()
  const loops = slice.getController(LoopsController) as LoopsController
  const loop = Loop1.fromRecord(readLoopRecord(row.with(2, 2)))
  const add = async (trackId: string) => {
    const place = { trackId, regionId: `region of ${trackId}`, startBeat: 0 }
    return store.perform(await loops.buildAddNoteLoopCommand(loop, Project.empty, place))
  }
  await expect(add('a')).rejects.toThrow()
  for (const trackId of ['a', 'b']) expect((await add(trackId))?.region.id).toBe(`region of ${trackId}`)
})

test('who signs out while a loop comes has it after the next log-in', async () => {
  const asked = Promise.withResolvers<() => void>()
  Origins.web = await answerFrom((request, response) => {
    if (request.url?.includes('l1')) asked.resolve(() => response.end('sound'))
    else response.writeHead(404).end()
  })
  const blob = BufferAudioBlob.create(9, 1, 48000)
  const { slice, store } = await openLoops({ storeAudioBytes: async () => blob })
  const loops = slice.getController(LoopsController) as LoopsController
  const loop = Loop1.fromRecord(readLoopRecord(row))
  const signIn = (id: number) => store.perform(new SetUser({ id } as User))
  await signIn(1)
  const first = loops.getAudioLoopData(loop, Project.empty)
  const answer = await asked.promise
  await signIn(2)
  answer()
  expect(await first).toBeUndefined()
  await signIn(1)
  expect((await loops.getAudioLoopData(loop, Project.empty))?.blob).toBe(blob)
})
