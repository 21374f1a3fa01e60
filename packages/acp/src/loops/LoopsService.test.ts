/*
 * Runs the loops service against a local server that knows the loop but answers every PUT with
 * 404, and checks what addToProject makes of that.
 */
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { answerFrom } from '@quavella/qapirequest/testing/answerFrom'
import { Ancestor } from '@quavella/qproject/content/Ancestor'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { LoopApi } from '@quavella/qv_api_client/catalogues/LoopApi'
import { AuthorizationApi } from '@quavella/qv_api_client/users/AuthorizationApi'
import { expect, test } from 'vitest'
import { AuthorizationSlice } from '../authorization/AuthorizationSlice.ts'
import { ContentClients } from '../resources/ContentClients.ts'
import { createHistoryStore } from '../testing/historyStore.ts'
import { LoopsSlice } from './LoopsSlice.ts'

test('a loop that the service no longer has is sent as sound', async () => {
  // Requests go to the address in Origins.web, so it has to be set before the service is used.
  Origins.web = await answerFrom((request, response) => {
    if (request.method === 'PUT') response.writeHead(404).end('{"name":"NotFoundException"}')
    else response.end('["l1","Street",0,"Am",126,4,"",0,0,[],[],null,0,2,0]')
  })
  const client = new HttpClient()
  // The arguments given as undefined would throw if a member of theirs were read, so this case
  // must get by without them.
  const loops = new LoopsSlice(
    new LoopApi(client, undefined as never),
    new ContentClients(client),
    undefined as never,
  )
  await createHistoryStore(loops, new AuthorizationSlice(new AuthorizationApi(client, '')))
  // The loop id is the one in the record that the server sends.
  const ancestor = new Ancestor({ loopId: 'l1', shouldNotStretch: false })
  const transfer = { resource: AudioData.unloaded(createUuid(), undefined, ancestor), projectId: 'song' }
  const added = loops.service.addToProject({ ...transfer, signal: new AbortController().signal } as never)
  // The 404 must not reach the caller as a rejection; undefined tells it that the loop was not
  // added.
  expect(await added).toBeUndefined()
})
