/*
 * Checks the requests that register content with a project and find it again, and how their
 * answers are read. One client and one `AssetsApi` serve the tests; `answer` redirects them by
 * setting `Origins.web`, so it has to be awaited before a call is made. It returns the list that
 * its server fills, which a later `answer` does not touch.
 */
import { HttpClient } from '@quavella/qapirequest/HttpClient'
import { Origins } from '@quavella/qapirequest/Origins'
import { NoRetry } from '@quavella/qapirequest/Retry'
import { answerFrom, bodyOf } from '@quavella/qapirequest/testing/answerFrom'
import { toUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import { expect, test } from 'vitest'
import { ProjectApi } from '../projects/ProjectApi.ts'
import { AssetsApi } from './AssetsApi.ts'
import { VideoLibraryApi } from './VideoLibraryApi.ts'

const clientId = '00112233-4455-6677-8899-aabbccddeeff'
const reference = toUrlSafeUuid(clientId)
const client = new HttpClient()
const api = new AssetsApi(client)
/**
 * Saving audio falls back to `ForeverRetry` when no retry is given; with this one a failure ends
 * the call.
 */
const retry = new NoRetry()

/** Answers every call alike; gives the calls with their bodies. */
async function answer(body: string, status = 200) {
  const calls: string[] = []
  Origins.web = await answerFrom(async (request, response) => {
    calls.push(`${request.method} ${request.url} ${await bodyOf(request)}`)
    response.writeHead(status).end(body)
  })
  return calls
}

// The tempo is rounded and sent as text, 92.6 as `'93'`. A tempo of 0 is still sent; only an
// undefined one is left out.
test.each([
  [{ bpm: 92.6 }, { bpm: '93' }],
  [
    { bpm: 0, chord: 'F#m' },
    { bpm: '0', chord: 'F#m' },
  ],
  [{}, {}],
])('a loop is added with %o', async (harmony, sent) => {
  const [calls, loop] = [await answer('{"blobId":12}'), { projectId: 'p1', loopId: 'brk-126' }]
  expect(await api.addLoopToProject2({ ...loop, clientId, ...harmony }, { retry })).toBe('12')
  // Splitting at spaces keeps the body in one piece only because neither the JSON nor its values
  // contain any.
  const [method, path, body = ''] = calls[0]?.split(' ') ?? []
  expect([method, path]).toEqual(['PUT', '/api/project/addLoopToProject2/'])
  expect(JSON.parse(body)).toEqual({ ...loop, journalReferenceId: reference, ...sent })
})

const part = (name: string, value: string) => `name="${name}"\r\n\r\n${value}\r\n`
/**
 * A file part carries its name and content type ahead of the JSON.
 */
const file = (name: string, json: string) =>
  `name="blob"; filename="${name}"\r\nContent-Type: application/json;charset=utf-8\r\n\r\n${json}\r\n`

test.each([
  [
    'recorded audio',
    () => api.saveAudioDataBlob('p1', 'gs://qvuau/a.ogg', { clientId, retry }),
    '/api/project/saveAudio2/',
    [part('blob_url', 'gs://qvuau/a.ogg'), part('type', 'track'), part('journalReferenceId', reference)],
  ],
  [
    'a stem',
    () => api.saveAudioStemBlob('p1', 'gs://qvuau/a.ogg'),
    '/api/project/saveAudio2/',
    [part('type', 'stem')],
  ],
  [
    'notes',
    () => api.saveNotes1('p1', '{"v":3}', clientId, { retry }),
    '/api/project/saveNotes1/',
    [file('notes.not', '{"v":3}'), part('journalReferenceId', reference)],
  ],
  [
    'a transcript',
    () => new ProjectApi(client).saveTranscript1('p1', '{"v":1}', clientId),
    '/api/project/saveTranscript1/',
    [file('transcript.tra', '{"v":1}'), part('journalReferenceId', reference)],
  ],
])('%s is registered with its project', async (_, save, path, parts) => {
  const calls = await answer('{"blob_id":"b7"}')
  expect(await save()).toBe('b7')
  expect(calls).toHaveLength(1)
  // Only fragments of the form are compared, so the boundary and the order of the parts do not
  // matter.
  for (const expected of [`POST ${path} `, part('id', 'p1'), ...parts]) expect(calls[0]).toContain(expected)
})

test('stored content is found by its server id, its client id, or as a sample', async () => {
  const calls = await answer('{"id":"b7","url":"http://a.test/b7"}')
  // The answer has no headers, which are read as an empty object.
  const found = { id: 'b7', url: 'http://a.test/b7', headers: {} }
  expect(await api.getBlobUrlByServerId('p1', 'b7', 'ogg')).toEqual(found)
  expect(await api.getBlobUrlByReference('p1', clientId, 'not')).toEqual(found)
  expect(await api.getSampledInstrumentAssetBlobUrl3ByServerId('p1', 'piano1', 'b7', 'ogg')).toEqual(found)
  // The client id goes into the path in its URL-safe form, while server ids stand there as they
  // are.
  expect(calls.map((call) => call.trim())).toEqual([
    'GET /user-assets/bloburl3/p1/b7.ogg',
    `GET /user-assets/bloburlbyreference2/p1/${reference}/not`,
    'GET /user-assets/si/v2/piano1/b7.ogg/?projectId=p1',
  ])
})

// The status 202 decides before the body is decoded, so even an empty body, which is no JSON,
// gives the same exception.
test.each(['{"name":"NotYetAvailableException","message":""}', ''])(
  'content that is still on its way is not taken for found, whatever the answer says: %j',
  async (body) => {
    await answer(body, 202)
    await expect(api.getBlobUrlByReference('p1', clientId, 'ogg', { retry })).rejects.toMatchObject({
      name: 'NotYetAvailableException',
      message: 'Blob not yet available',
      statusCode: 202,
    })
  },
)

test('the video library is read whole or not at all', async () => {
  const video = { id: 7, title: 'Rain', videoUrl1080p: 'a', videoUrl480p: 'b', duration: 12.5 }
  const library = new VideoLibraryApi(client)
  const calls = await answer(JSON.stringify([video]))
  expect(await library.getLibrary()).toMatchObject([{ id: '7', videoUrl480p: 'b' }])
  expect(calls).toEqual(['GET /api/videolibrary/ '])
  // One video without a duration is enough to fail the list, although the first could be read.
  await answer(JSON.stringify([video, { ...video, duration: null }]))
  await expect(library.getLibrary()).rejects.toThrow(TypeError)
})
