import { Slice } from '@quavella/freedux/Slice'
import { Store } from '@quavella/freedux/Store'
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { BackgroundJsonParser } from '@quavella/qv_api_client/catalogues/BackgroundJsonParser'
import { LoopApi } from '@quavella/qv_api_client/catalogues/LoopApi'
import { filter, firstValueFrom } from 'rxjs'
import { test } from 'vitest'
import { AuthorizationState } from '../authorization/AuthorizationSlice.ts'
import { ContentClients } from '../resources/ContentClients.ts'
import { CommittingHistory } from '../testing/CommittingHistory.ts'
import { SetUser, type User, UserSlice } from '../user/UserState.ts'
import { LoopsSlice } from './LoopsSlice.ts'
import { LoopsState } from './LoopsState.ts'

const frame = 16
const keys = ['Am', 'C', 'F#m', '']
const tags = ['beats', 'drums', 'hip hop', 'originals']
const created = '2026-03-01T00:00:00Z'
const catalogue = JSON.stringify(
  Array.from({ length: 5000 }, (_, index) => {
    const id = `loop-${(index * 7919) % 5000}`
    return [id, `Street ${index}`, 1, keys[index % 4], 126, 4, '', 0, 0, tags, [], null, 0, 2, 0, created]
  }),
)

class Rights extends Slice {
  override readonly subStates = [AuthorizationState.empty]
}

/** Messages to itself show how long the page can do nothing else. */
function watchPage() {
  const { port1, port2 } = new MessageChannel()
  let [last, longest] = [performance.now(), 0]
  port1.onmessage = () => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
    port2.postMessage(undefined)
  }
  port2.postMessage(undefined)
  return () => {
    port1.close()
    return longest
  }
}

test('the page while 5,000 loops are read', { timeout: 60_000 }, async () => {
  const client = new HttpClient()
  client.addInterceptor(async ({ url }) => new Response(url.includes('public') ? catalogue : '[]'))
  const blocks: number[] = []
  for (let round = 0; round < 20; round++) {
    const api = new LoopApi(client, new BackgroundJsonParser())
    const loops = new LoopsSlice(api, new ContentClients(client), {} as never)
    const slices = [loops, new UserSlice(), new Rights()]
    const store = await Store.fromSlices(slices, {}, () => new CommittingHistory())
    const stop = watchPage()
    await store.perform(new SetUser({ id: 1 } as User))
    await firstValueFrom(store.stateStream(LoopsState).pipe(filter((state) => state.loops.size === 5000)))
    blocks.push(stop())
    await loops.dispose()
  }
  const [least = 0, median = 0] = [0, 10].map((place) => blocks.toSorted((a, b) => a - b)[place])
  console.log(
    `longest block: ${least.toFixed(1)} ms at best, ${median.toFixed(1)} ms mostly; a frame is ${frame} ms`,
  )
})
