/*
 * Drives the content service through a listening port, with a proxy in between that can cut
 * connections, and as two signed-in users. A file goes through three stages: a session is opened
 * for a stated size, pieces fill it, and a save call makes it content of a project, which members
 * can then fetch. Most tests share one studio, its database and the project "song", so what one
 * test leaves there the next one meets. Some work below HTTP with Uploads, StoredFiles and
 * Snapshots, and those that fake the clock bring the real one back before they end.
 */
import { createHash, randomBytes } from 'node:crypto'
import { readdirSync, readFileSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { Origins } from '@quavella/qapirequest/Origins'
import { ForeverRetry, NoRetry } from '@quavella/qapirequest/Retry'
import { uploadBlob } from '@quavella/qapirequest/uploadBlob'
import { day } from '@quavella/qutils/durations'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { AssetsApi } from '@quavella/qv_api_client/content/AssetsApi'
import { csrfHeader } from '@quavella/qv_api_client/contract/account'
import { contentCalls, uploadCalls } from '@quavella/qv_api_client/contract/content'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { Snapshots } from '../journal/Snapshots.ts'
import { takeSnapshot } from '../journal/takeSnapshot.ts'
import { cutAfterRequest, cutBeforeRequest, FaultProxy } from '../testing/FaultProxy.ts'
import { clientOf, TestStudio, type Visitor } from '../testing/TestStudio.ts'
import { StoredFiles } from './StoredFiles.ts'
import { Uploads } from './Uploads.ts'

const studio = new TestStudio()
const files = join(studio.folder, 'files')
let port: number
/**
 * Takes a function because the port is only known once the service listens.
 */
const proxy = new FaultProxy(() => port)
let ada: Awaited<ReturnType<TestStudio['signIn']>>
let eve: typeof ada
beforeAll(async () => {
  port = Number(new URL(await studio.service.listen({ port: 0 })).port)
  // What is sent to either origin passes through the proxy, and fetchAs cuts this same origin off
  // the addresses that the service gives.
  Origins.web = await proxy.listen()
  Origins.storage = Origins.web
  ada = await studio.signIn('ada')
  eve = await studio.signIn('eve')
  // Ada alone joins the song. The tests that expect Eve to be refused rest on this.
  await ada.post(projectCalls.create.path, { id: 'song', title: 'Song', opData: '[]' })
})
afterAll(async () => {
  proxy.close()
  await studio.close()
})

const retry = new ForeverRetry({ delay: 1 })
/**
 * Begins with the four bytes "OggS", so size must be at least 4. The blob claims to be text/html,
 * yet the first test expects audio/ogg: the type in the answer must not follow the sender's claim.
 */
const recording = (size: number) => new Blob(['OggS', randomBytes(size - 4)], { type: 'text/html' })
const hash = (bytes: Uint8Array) => createHash('md5').update(bytes).digest('hex')
/**
 * A fresh name for each file keeps uploads of different tests apart.
 */
const send = (visitor: Visitor, file: Blob, name = `${createUuid()}.ogg`) =>
  uploadBlob(clientOf(visitor), name, file, { retry })

/** A GET with the visitor's cookies, of an address that the service has given. */
const fetchAs = (visitor: Visitor, url: string, headers = {}) =>
  visitor.request({ method: 'GET', url: url.slice(Origins.web.length), headers })

test('a recording arrives over a connection that breaks, and goes to all who work on the song', async () => {
  const file = recording(5_000_000)
  const api = new AssetsApi(clientOf(ada))
  const clientId = createUuid()
  // Two faults of each kind lie in the way of the upload. The digests compared below show that no
  // piece was lost or written twice on the repeats.
  proxy.faults = [cutBeforeRequest, cutAfterRequest, cutAfterRequest, cutBeforeRequest]
  const location = await send(ada, file, `${clientId}.ogg`)
  const [id, again] = [
    await api.saveAudioDataBlob('song', location, { clientId }),
    await api.saveAudioDataBlob('song', location, { clientId }),
  ]
  // Comparing crosswise checks two things at once: both saves gave the same id, and that id has
  // only letters and digits. A client that lost the first answer can therefore ask again without
  // making a second copy.
  expect([again, id]).toEqual([id, expect.stringMatching(/^[A-Za-z0-9]+$/)])

  const found = await api.getBlobUrlByReference('song', clientId, 'ogg')
  expect(found).toEqual({ id, url: expect.any(String), headers: {} })
  expect(await api.getBlobUrlByServerId('song', id, 'ogg')).toEqual(found)
  const { headers, rawPayload } = await fetchAs(ada, `${found.url}`)
  // Digests stand for the contents, so that a failure doesn't print five million bytes.
  expect(hash(rawPayload)).toBe(hash(new Uint8Array(await file.arrayBuffer())))
  expect(headers).toMatchObject({
    'content-type': 'audio/ogg',
    'x-content-type-options': 'nosniff',
    'cache-control': 'private, max-age=31536000, immutable',
  })
  // Both ends of a range header count, so 0-3 asks for four bytes.
  const part = await fetchAs(ada, `${found.url}`, { range: 'bytes=0-3' })
  expect([part.statusCode, part.body]).toEqual([206, 'OggS'])
  // Knowing the address isn't enough, as the blob route opens the project for whoever asks.
  expect((await fetchAs(eve, `${found.url}`)).statusCode).toBe(403)
  // The file on the disk is named by the content id. Without it the row in the database is still
  // found, but no type can be read from the file.
  rmSync(join(files, id))
  // After a failure of another kind the app would ask for ever.
  expect((await fetchAs(ada, `${found.url}`)).statusCode).toBe(404)
  await expect(new AssetsApi(clientOf(eve)).getBlobUrlByServerId('song', id, 'ogg')).rejects.toMatchObject({
    name: 'AccessDeniedException',
  })
})

test.each([0, 1, 2_097_152])('a file of %i bytes arrives', async (size) => {
  const location = await send(ada, new Blob([new Uint8Array(size)]))
  const api = new AssetsApi(clientOf(ada))
  const id = await api.saveAudioStemBlob('song', location)
  // No client id is given here. The route then takes the address of the upload as the reference,
  // so the second save meets the first.
  expect(await api.saveAudioStemBlob('song', location)).toBe(id)
  const { url } = await api.getBlobUrlByServerId('song', id, 'ogg')
  const { rawPayload, headers } = await fetchAs(ada, `${url}`)
  // Zeros look like no known kind of file, and neither does an empty one, so the general type is
  // expected.
  expect([rawPayload.length, headers['content-type']]).toEqual([size, 'application/octet-stream'])
})

test('a recording that begins like a compressed stream arrives as it is', async () => {
  // 0x78 0x9c is how a zlib stream commonly begins. With 50,002 bytes the file is also above the
  // threshold of 20,000 from which createService compresses answers, so only the blob route's own
  // setting keeps it as it is.
  const file = new Blob([new Uint8Array([0x78, 0x9c]), randomBytes(50_000)])
  const api = new AssetsApi(clientOf(ada))
  const { url } = await api.getBlobUrlByServerId(
    'song',
    await api.saveAudioStemBlob('song', await send(ada, file)),
    'ogg',
  )
  const { rawPayload, headers } = await fetchAs(ada, `${url}`, { 'accept-encoding': 'gzip' })
  expect(headers['content-encoding']).toBeUndefined()
  expect(hash(rawPayload)).toBe(hash(new Uint8Array(await file.arrayBuffer())))
})

test('pieces that do not fit are refused', async () => {
  // Opens a session by hand, so that the test can choose each range itself, and returns only the
  // path, which is what request takes.
  const open = async (size: number) => {
    const headers = { 'x-upload-content-length': `${size}` }
    const url = `${uploadCalls.open.path}?uploadType=resumable&name=a.ogg`
    const response = await ada.request({ method: 'POST', url, headers })
    return new URL(`${response.headers.location}`, 'http://localhost').pathname
  }
  const put = async (url: string, range: string, bytes: string, by: Visitor = ada) => {
    const headers = { 'content-range': range, 'content-type': 'audio/ogg' }
    return by.request({ method: 'PUT', url, headers, payload: Buffer.from(bytes) })
  }
  const url = await open(6)
  const first = await put(url, 'bytes 0-2/6', 'abc')
  // Three of six bytes have come, so the answer is 308 with the last byte held, counted from 0.
  // Elsewhere 308 is a redirect, hence the check that no Location goes with it.
  expect([first.statusCode, first.headers.range, first.headers.location]).toEqual([
    308,
    'bytes=0-2',
    undefined,
  ])
  // In turn: a gap after byte 2, a wrong total, a last byte beyond the end, fewer bytes than the
  // range names, and the form for empty files on one of six bytes. None may change the upload, or
  // the right piece further down would no longer fit.
  for (const [range, bytes] of [
    ['bytes 4-5/6', 'ef'],
    ['bytes 3-4/5', 'de'],
    ['bytes 3-6/6', 'defg'],
    ['bytes 3-5/6', 'de'],
    ['bytes */0', ''],
  ] as const) {
    // The range stands on both sides so that a failure shows which case it was.
    expect([range, (await put(url, range, bytes)).statusCode]).toEqual([range, 400])
  }
  // Uploads are looked up by id and user together, so another user's upload is as good as none.
  expect((await put(url, 'bytes 3-5/6', 'def', eve)).statusCode).toBe(404)
  // Only half of the bytes are there at this point, and an unfinished upload can't become content.
  const unfinished = new AssetsApi(clientOf(ada)).saveAudioStemBlob('song', 'gs://qvuau/a.ogg')
  await expect(unfinished).rejects.toMatchObject({ name: 'BadRequestException' })
  // The last piece is sent twice, as by a client that never got the first answer. The repeat must
  // get the same answer rather than a refusal.
  for (let time = 0; time < 2; time++) {
    expect((await put(url, 'bytes 3-5/6', 'def')).json()).toEqual({ name: 'a.ogg' })
  }
  // The upload is complete now, but Eve is no member of the song, and projects.open refuses her
  // before the upload is looked for.
  const stolen = new AssetsApi(clientOf(eve)).saveAudioStemBlob('song', 'gs://qvuau/a.ogg')
  await expect(stolen).rejects.toMatchObject({ name: 'AccessDeniedException' })
  expect((await open(-1)) === url).toBe(false)
})

test('notes and transcripts are kept once, as they are', async () => {
  const [clientId, notes] = [createUuid(), '{"v":3,"data":["1.5,C4,0.800,0.250000"]}']
  const api = new AssetsApi(clientOf(ada))
  const id = await api.saveNotes1('song', notes, clientId)
  expect(await api.saveNotes1('song', notes, clientId)).toBe(id)
  expect(
    (await ada.get(pathTo(contentCalls.blob.path, { projectId: 'song', serverId: id, extension: 'not' })))
      .body,
  ).toBe(notes)
  const transcript = await new ProjectApi(clientOf(ada)).saveTranscript1(
    'song',
    '{"v":1,"words":[]}',
    createUuid(),
  )
  expect((await api.getBlobUrlByServerId('song', transcript, 'tra')).url).toContain(`/song/${transcript}.tra`)
  // The second doesn't parse at all; the others are valid JSON, but an array and a number instead
  // of an object.
  for (const json of ['[]', '{', '7']) {
    await expect(api.saveNotes1('song', json, createUuid())).rejects.toMatchObject({
      name: 'BadRequestException',
    })
  }
})

test('notes take little room, and those that an earlier version has kept stay', async () => {
  // The 200 notes differ only in their beat, so they pack well. A quarter of their length is a
  // loose bound for that.
  const data = Array.from({ length: 200 }, (_, index) => `${index / 4},C4,0.800,0.250000`)
  const notes = JSON.stringify({ v: 3, data })
  const api = new AssetsApi(clientOf(ada))
  const read = async (serverId: string) =>
    (await ada.get(pathTo(contentCalls.blob.path, { projectId: 'song', serverId, extension: 'not' }))).body
  const id = await api.saveNotes1('song', notes, createUuid())
  expect(await read(id)).toBe(notes)
  const row = studio.database.get<{ size: number }>(
    'SELECT length(packed) AS size FROM contents WHERE id = ?',
    id,
  )
  expect(row?.size).toBeLessThan(notes.length / 4)
  // Brings the row into the older form, with plain text and nothing packed. Reading must cope with
  // both, as such rows are not converted beforehand.
  studio.database.run('UPDATE contents SET text = ?, packed = NULL WHERE id = ?', notes, id)
  expect(await read(id)).toBe(notes)
})

test('what the journal names is on its way, and only other things are lost', async () => {
  const clientId = createUuid()
  const api = new AssetsApi(clientOf(ada))
  // Without this the client might go on asking when told to wait, and the refusal would never
  // reach the test.
  const options = { retry: new NoRetry() }
  const find = () => api.getBlobUrlByReference('song', clientId, 'ogg', options)
  await expect(find()).rejects.toMatchObject({ name: 'NotFoundException' })
  const opData = JSON.stringify([{ type: 'AddAudioRegion', audioData: { clientId } }])
  // The journal of "other" now names the client id, while that of "song" still doesn't. The same
  // id must therefore stay lost in one project and be awaited in the other.
  await ada.post(projectCalls.create.path, { id: 'other', title: 'Other', opData })
  await expect(find()).rejects.toMatchObject({ name: 'NotFoundException' })
  const awaited = api.getBlobUrlByReference('other', clientId, 'ogg', options)
  await expect(awaited).rejects.toMatchObject({ name: 'NotYetAvailableException', statusCode: 202 })
})

test('a snapshot names content whose sender has gone before the journal did', async () => {
  const clientId = createUuid()
  const track = { trackId: 't', name: 'Keys', typeCode: 'k', transcriptVisible: false, userInitiated: true }
  const window = {
    startBeat: 0,
    length: 4,
    dataStartBeat: 0,
    dataEndBeat: 4,
    fadeInBeats: 0,
    fadeOutBeats: 0,
  }
  const region = { trackId: 't', regionId: 'r', name: 'Hook', muted: false, noteData: { clientId } }
  // The region names its notes by client id only. No command ever says which server id they got,
  // so the snapshot has to learn it from the contents table.
  const commands = [
    { type: 'AddTrack', ...track },
    { type: 'AddNoteRegion', ...region, ...window },
  ]
  await ada.post(projectCalls.create.path, {
    id: 'sketch',
    title: 'Sketch',
    opData: JSON.stringify(commands),
  })
  const id = await new AssetsApi(clientOf(ada)).saveNotes1('sketch', '{"v":3,"data":[]}', clientId)
  await takeSnapshot(studio.database, 'sketch')
  const snapshot = new Snapshots(studio.database).newestToOpen('sketch', 1)
  // This is the join that nameContent makes: the content's reference is matched with the client
  // id, and the server id is written beside it.
  expect(JSON.parse(`${snapshot?.data}`).datas).toMatchObject({ [clientId]: { server_id: id } })
})

test('a project has one set of stems for each version', async () => {
  const { path } = contentCalls.saveStems
  const ask = () => ada.get(contentCalls.stems.path, { id: 'song', version: '1' })
  expect((await ask()).statusCode).toBe(404)
  // The second round sends another checksum under the same version and must replace the first set,
  // not add to it. The version is asked for as text and comes back as a number.
  for (const checksum of ['a', 'b']) {
    const stems = [{ trackId: 't', startBeat: 0.5, length: 4, blobId: 'x', checksum }]
    expect((await ada.put(path, { id: 'song', version: 1, stems })).json()).toEqual({})
    expect((await ask()).json()).toEqual({ id: 'song', version: 1, stems })
  }
})

test('a full disk is told at once, and gets back what the upload has taken', async () => {
  const errors = vi.spyOn(console, 'error').mockReturnValue()
  const size = 2 ** 21
  const headers = { 'x-upload-content-length': `${size}` }
  const url = `${uploadCalls.open.path}?uploadType=resumable&name=full.ogg`
  const { location } = (await ada.request({ method: 'POST', url, headers })).headers
  const session = new URL(`${location}`).pathname
  // The last part of the session's path is also the name of the file that the upload fills.
  const file = join(files, session.split('/').at(-1) ?? '')
  // Goes over a real connection, so the cookies and the CSRF header have to be set by hand.
  const put = () =>
    fetch(`http://localhost:${port}${session}`, {
      method: 'PUT',
      headers: {
        cookie: Array.from(ada.cookies, ([name, value]) => `${name}=${value}`).join('; '),
        [csrfHeader]: ada.authToken,
        'content-range': `bytes 0-${size - 1}/${size}`,
        'content-type': 'audio/ogg',
      },
      body: new Uint8Array(size),
    })
  rmSync(file)
  // Every write to this Linux device fails with ENOSPC, so the upload meets a full disk without
  // the test having to fill one.
  symlinkSync('/dev/full', file)
  const refused = await put()
  expect([refused.status, await refused.json()]).toEqual([503, { message: 'The service has no space left.' }])
  // Otherwise browsers would wait for a minute with the rest of what they send.
  expect(refused.headers.get('connection')).toBe('close')
  // Exactly one message is logged for the failure; the spy also keeps it out of the test's output.
  expect(errors.mock.calls).toEqual([[expect.stringContaining('the disk is full')]])
  errors.mockRestore()
  expect(readdirSync(files)).not.toContain(session.split('/').at(-1))
  // The app begins anew.
  expect((await put()).status).toBe(404)
})

test('uploads leave the space to each other that they are still to fill', async () => {
  let free = 10
  // Plays the disk: it fails like a full one as soon as more is asked for than is free.
  const check = (_: string, size = 0) => {
    if (size > free) throw Object.assign(new Error('No space'), { code: 'ENOSPC' })
  }
  const stored = new StoredFiles(join(studio.folder, 'crowded'))
  const uploads = new Uploads(studio.database, stored, check)
  const open = async (size: number) => {
    const upload = uploads.find(await uploads.open(ada.user.id, 'a.ogg', size), ada.user.id)
    if (!upload) throw new Error('There is no upload')
    return upload
  }
  // The end is exclusive, so 0 to 3 is three bytes. Free space only shrinks once the write has
  // gone through.
  const write = async (upload: Awaited<ReturnType<typeof open>>, start: number, end: number) => {
    await uploads.write(upload, { start, end }, Readable.from([Buffer.alloc(end - start)]))
    free -= end - start
  }
  const noSpace = { code: 'ENOSPC' }
  // The two claim 4 + 5 = 9 of 10 bytes before a single one is written. Another 2 would make 11
  // and are refused.
  const [one, other] = await Promise.all([open(4), open(5)])
  await expect(open(2)).rejects.toMatchObject(noSpace)
  await write(one, 0, 3)
  // After three bytes of the first, 7 are free and 1 + 5 are still claimed. One more byte just
  // fits.
  const third = await open(1)
  expect(free).toBe(7)

  // Something else has filled the disk: one gives way, and the others get through.
  free = 6
  // Now 1 + 5 + 1 = 7 bytes are still to come but only 6 are free. The upload that writes next is
  // given up whole, file included, which leaves 2 bytes to come for the remaining ones.
  await expect(write(other, 0, 2)).rejects.toMatchObject(noSpace)
  expect(uploads.has(other.id)).toBe(false)
  expect(readdirSync(stored.folder).sort()).toEqual([one.id, third.id].sort())
  free = 2
  await write(one, 3, 4)
  await write(third, 0, 1)

  // Who never comes back keeps nothing from others.
  free = 10
  await open(10)
  // An hour later the unused claim on all 10 bytes has lapsed, so the same size can be opened
  // again. Only Date is faked, so that file work isn't held up.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 60 * 60 * 1000 })
  await open(10)
  vi.useRealTimers()
})

test('what nobody has registered for a day is put away', async () => {
  // Has to come before the studio is made, or its intervals would run on the real clock and never
  // see the two days pass.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  const other = new TestStudio()
  const folder = join(other.folder, 'files')
  const bob = await other.signIn('bob')
  await bob.post(projectCalls.create.path, { id: 'tune', title: 'Tune', opData: '[]' })
  const send = async (name: string) => {
    // One set of headers serves both requests: the first reads the length, the second the range of
    // an empty file.
    const headers = { 'x-upload-content-length': '0', 'content-range': 'bytes */0' }
    const url = `${uploadCalls.open.path}?uploadType=resumable&name=${name}`
    const { location } = (await bob.request({ method: 'POST', url, headers })).headers
    await bob.request({ method: 'PUT', url: new URL(`${location}`).pathname, headers })
  }
  await send('lost.ogg')
  await send('kept.ogg')
  const form = new FormData()
  const fields = { id: 'tune', blob_url: 'gs://qvuau/kept.ogg', type: 'track', journalReferenceId: 'k' }
  for (const [name, value] of Object.entries(fields)) form.append(name, value)
  // Response turns the form into bytes and makes the content type with the matching boundary.
  const request = new Response(form)
  const payload = Buffer.from(await request.arrayBuffer())
  const headers = { 'content-type': `${request.headers.get('content-type')}` }
  const saved = await bob.request({ method: 'POST', url: contentCalls.saveAudio.path, headers, payload })
  expect(readdirSync(folder)).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(2 * day)
  vi.useRealTimers()
  // Files are deleted in real time, which the faked clock doesn't wait for, hence the polling.
  // What stays bears the content id, no longer the id of its upload.
  await expect.poll(() => readdirSync(folder)).toEqual([saved.json().blob_id])
  await other.close()
})

test('a file that vanishes while old ones are deleted keeps none of them', async () => {
  const stored = new StoredFiles(join(studio.folder, 'others'))
  for (const name of ['one', 'other']) {
    writeFileSync(stored.path(name), '')
    // Dates the file to 1970, so that it counts as old.
    utimesSync(stored.path(name), 0, 0)
  }
  let vanished = ''
  // The callback says whether a file is still needed. On the first name it is asked about it
  // deletes that file itself, and cleaning must still go on to the other.
  await stored.clean((name) => {
    vanished ||= name
    if (name === vanished) rmSync(stored.path(name))
    return false
  })
  expect(readdirSync(stored.folder)).toEqual([])
})

test('the recordings of a deleted song are there again for whoever goes back to a copy of the database', async () => {
  const stored = new StoredFiles(join(studio.folder, 'restored'))
  const write = () => {
    writeFileSync(stored.path('take'), 'sound')
    utimesSync(stored.path('take'), 0, 0)
  }
  const nobody = () => false
  const song = () => true
  write()
  // Nobody needs the file, so it leaves the folder but is only put aside: the next call, where the
  // song needs it again, brings it back.
  await stored.clean(nobody)
  expect(readdirSync(stored.folder)).toEqual([])
  await stored.clean(song)
  expect(readFileSync(stored.path('take'), 'utf8')).toBe('sound')

  write()
  await stored.clean(nobody)
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 8 * day })
  // On a machine that seldom runs, there are still copies that name it.
  await stored.clean(nobody, Date.now() - 9 * day)
  await stored.clean(song)
  expect(readdirSync(stored.folder)).toEqual(['take'])

  utimesSync(stored.path('take'), 0, 0)
  await stored.clean(nobody)
  vi.setSystemTime(Date.now() + 8 * day)
  // This time the file was put aside eight days ago and the oldest copy is one day old. No copy
  // can name it any more, so it is gone for good and the last call finds nothing to bring back.
  await stored.clean(nobody, Date.now() - day)
  vi.useRealTimers()
  await stored.clean(song)
  expect(readdirSync(stored.folder)).toEqual([])
})
