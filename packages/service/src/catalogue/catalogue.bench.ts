/*
 * Measures how long a small account request takes while the service is at rest, then while five
 * loops are being fetched at the same time. One signed-in test process serves the whole run. In
 * three rounds the loop requests start together, and the small request is repeated one after the
 * other until the last of them is answered. The results go to the console and nothing is asserted.
 */
import { Agent, request } from 'node:http'
import { accountCalls } from '@quavella/qv_api_client/contract/account'
import { loopCalls } from '@quavella/qv_api_client/contract/catalogue'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { afterAll, beforeAll, test } from 'vitest'
import { TestProcess } from '../testing/TestProcess.ts'
import { readSeed } from './Seed.ts'

const service = new TestProcess()
beforeAll(() => service.start())
afterAll(() => service.close())

/**
 * Sorts the array in place and reads one position: four times with a share of 0.5 give index 2,
 * the third smallest. The share has to stay below 1, as 1 would point past the end; hence 1 - 1e-9
 * for the largest. An empty array gives 0.0.
 */
const percentile = (times: number[], share: number) =>
  (times.sort((a, b) => a - b)[Math.floor(times.length * share)] ?? 0).toFixed(1)

test('who am I, while five loops are being made', { timeout: 120_000 }, async () => {
  const { cookies } = await service.signIn('ada')
  const cookie = Array.from(cookies, (pair) => pair.join('=')).join('; ')
  const agent = new Agent({ keepAlive: true })
  const get = async (path: string) => {
    const start = performance.now()
    await new Promise<void>((resolve, reject) => {
      // The body is thrown away but has to be drained, since 'end' does not come before that. The
      // time therefore covers the whole answer.
      request({ port: service.port, path, agent, headers: { cookie } }, (response) =>
        response.resume().on('end', resolve),
      )
        .on('error', reject)
        .end()
    })
    return performance.now() - start
  }
  const ask = async (until: Promise<unknown>) => {
    const times: number[] = []
    let isOver = false
    // The flag is looked at between requests, so the last request may end after the work is over,
    // and there is at least one time.
    until.finally(() => {
      isOver = true
    })
    while (!isOver) times.push(await get(accountCalls.me.path))
    return `${times.length} answers, median ${percentile(times, 0.5)} ms, 95 % within ${percentile(times, 0.95)} ms, all within ${percentile(times, 1 - 1e-9)} ms`
  }
  console.log(`at rest: ${await ask(new Promise((resolve) => setTimeout(resolve, 2000)))}`)
  const loops = readSeed().loops.filter(({ row }) => row[4] > 0)
  for (let round = 1; round <= 3; round++) {
    const making = Array.from({ length: 5 }, (_, index) => {
      const [loopId = ''] = loops[index % loops.length]?.row ?? []
      // Round 1 asks for tempos 110 to 114, round 3 for 130 to 134. No tempo comes twice, so no
      // round can profit from sounds of an earlier one.
      const tempoAndChord = `${100 + 10 * round + index}_`
      return get(pathTo(loopCalls.audio.path, { loopId, tempoAndChord }))
    })
    const answers = await ask(Promise.all(making))
    const times = (await Promise.all(making)).map((time) => time.toFixed())
    console.log(`round ${round}: ${answers}; the loops took ${times.join(', ')} ms`)
  }
  agent.destroy()
})
