/*
 * Checks that a signed-in user who is no member of a project is refused by the calls that name
 * one. The calls are gathered from the contract modules, so a new one with a project id field is
 * tested without being listed here. Ada's project is made once before the tests, and Eve then
 * sends each call with made-up values for its fields.
 */
import { Origins } from '@quavella/qapirequest/Origins'
import type { Codec } from '@quavella/qutils/codecs'
import * as account from '@quavella/qv_api_client/contract/account'
import * as appServices from '@quavella/qv_api_client/contract/appServices'
import type { Call } from '@quavella/qv_api_client/contract/call'
import * as catalogue from '@quavella/qv_api_client/contract/catalogue'
import * as collaboration from '@quavella/qv_api_client/contract/collaboration'
import * as content from '@quavella/qv_api_client/contract/content'
import * as journal from '@quavella/qv_api_client/contract/journal'
import * as projects from '@quavella/qv_api_client/contract/projects'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { clientOf, TestStudio } from '../testing/TestStudio.ts'

type AnyCall = Call<Readonly<Record<string, Codec<unknown>>>, unknown>

/** Whose ids are not those of songs that are there already. */
const others: readonly unknown[] = [
  account.accountCalls.avatar,
  // Instruments are for everybody.
  catalogue.instrumentCalls.keyMap,
  catalogue.instrumentCalls.sampleUrl,
  catalogue.loopCalls.loop,
  catalogue.presetCalls.save,
  catalogue.presetCalls.delete,
  content.stretchCalls.result,
  content.uploadCalls.chunk,
  projects.folderCalls.folder,
  projects.projectCalls.create,
  // Wants a token, which strangers can't have either.
  collaboration.realtimeCalls.channel,
]

/**
 * The exceptions are compared by identity, so their list must hold the same call objects that the
 * contracts export.
 */
const isAboutSong = (call: AnyCall) =>
  ['id', 'projectId', 'project_id'].some((name) => name in call.fields) && !others.includes(call)

const calls = [account, appServices, catalogue, collaboration, content, journal, projects]
  .flatMap((contract) => Object.entries(contract))
  .filter(([name]) => name.endsWith('Calls'))
  .flatMap(([, group]) => Object.values(group) as unknown as AnyCall[])
  .filter(isAboutSong)

const song = 'guarded'
/**
 * Order matters: undefined comes first and leaves optional fields unset, and the project's id
 * comes before the other strings, so that a text field names the guarded project.
 */
const values = [undefined, song, 1, '1', false, 'i', 'my', 'wav', 'track', [], new Blob(['notes'])]

/** The first value that the field takes. */
function valueFor([name, codec]: [string, Codec<unknown>]): [string, unknown] {
  for (const value of values) {
    // A codec that throws has refused the value, and the next one is tried.
    try {
      codec.read(value as never)
      return [name, value]
    } catch {}
  }
  throw new Error(`Add a value that "${name}" takes.`)
}

class AnyApi extends ServiceApi {
  /**
   * The header names the project too, whatever fields the call has.
   */
  sendAny = (call: AnyCall) =>
    this.send(call, Object.fromEntries(Object.entries(call.fields).map(valueFor)), {
      headers: { [collaboration.projectIdHeader]: song },
    })
}

const studio = new TestStudio()
let eve: Awaited<ReturnType<TestStudio['signIn']>>
beforeAll(async () => {
  // Port 0 lets the system pick a free one, and the address that comes back becomes the web
  // origin.
  Origins.web = await studio.service.listen({ port: 0, host: 'localhost' })
  const ada = await studio.signIn('ada')
  await ada.post(projects.projectCalls.create.path, { id: song, title: 'Ours', opData: '[]' })
  eve = await studio.signIn('eve')
})
afterAll(() => studio.close())

test.each(
  [...calls, collaboration.collaborationCalls.threads].map((call) => [call.method, call.path, call] as const),
)('a stranger is refused: %s %s', async (_method, _path, call) => {
  await expect(new AnyApi(clientOf(eve)).sendAny(call)).rejects.toMatchObject({
    name: 'AccessDeniedException',
  })
})

test.each(['/studio/guarded', '/studio/guarded/open'])('a stranger is refused: the page %s', async (path) => {
  expect((await eve.get(path)).statusCode).toBe(403)
})
