/*
 * Exercises the catalogue through a running studio: lists, loop audio, recommendations, presets,
 * instruments and who may see or change them. One studio, its database and the users ada and eve
 * are shared by the tests, which run in order and leave things behind, so a new test has to reckon
 * with what earlier ones stored. Expected values come from the same seed that the tests read at
 * the start. Sounds are checked by decoding the answers and measuring their samples.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Origins } from '@quavella/qapirequest/Origins'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { DefaultJsonParser } from '@quavella/qv_api_client/catalogues/JsonParser'
import { LoopApi } from '@quavella/qv_api_client/catalogues/LoopApi'
import { PresetApi } from '@quavella/qv_api_client/catalogues/PresetApi'
import { AssetsApi } from '@quavella/qv_api_client/content/AssetsApi'
import {
  instrumentCalls,
  type LoopRow,
  loopCalls,
  presetCalls,
  publishedPaths,
} from '@quavella/qv_api_client/contract/catalogue'
import { contentCalls } from '@quavella/qv_api_client/contract/content'
import { pathTo } from '@quavella/qv_api_client/contract/pathTo'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { Accounts } from '../accounts/Accounts.ts'
import { readSound } from '../sound/soundFiles.ts'
import { clientOf, TestStudio, type Visitor } from '../testing/TestStudio.ts'
import { Loops } from './Loops.ts'
import { readSeed, type SeedLoop } from './Seed.ts'

const seed = readSeed()
const studio = new TestStudio()
let ada: Awaited<ReturnType<TestStudio['signIn']>>
let eve: typeof ada
beforeAll(async () => {
  // Port 0 lets the system choose a free port, so the addresses are known only once the service
  // listens. They have to be set before the tests compare or cut addresses with them.
  Origins.web = `http://localhost:${new URL(await studio.service.listen({ port: 0 })).port}`
  Origins.static = `${Origins.web}/static`
  ada = await studio.signIn('ada')
  eve = await studio.signIn('eve')
  // Later tests add a loop to this project and name it when they ask for a key map.
  await ada.post(projectCalls.create.path, { id: 'song', title: 'Song', opData: '[]' })
})
afterAll(() => studio.close())

const presetApi = (visitor: Visitor) => new PresetApi(clientOf(visitor), new DefaultJsonParser())
const loopApi = (visitor: Visitor) => new LoopApi(clientOf(visitor), new DefaultJsonParser())
/**
 * The cast hides that nothing may fit. A seed without such a loop gives undefined, and taking the
 * row apart then throws.
 */
const find = (fits: (loop: SeedLoop) => boolean) => seed.loops.find(fits)?.row as LoopRow

const askForLoop = (visitor: Visitor, loopId: string, tempoAndChord: string) =>
  visitor.get(pathTo(loopCalls.audio.path, { loopId, tempoAndChord }))
/** What a loop sounds like: seconds, and the step from its last to its first sample next to others near it. */
async function listen(visitor: Visitor, loopId: string, tempoAndChord: string) {
  const { statusCode, headers, rawPayload } = await askForLoop(visitor, loopId, tempoAndChord)
  expect([statusCode, headers['content-type']]).toEqual([200, 'audio/ogg'])
  // The same file is overwritten by each call, so two calls must not overlap.
  const file = join(studio.folder, 'heard.ogg')
  writeFileSync(file, rawPayload)
  return readSound(file)
}

test('the app reads the whole catalogue', async () => {
  const { presets, instruments } = await presetApi(ada).getPresetsAndInstruments1('public')
  // Hidden presets are left out, and the order has to be that of the seed.
  expect(presets.map(({ id }) => id)).toEqual(
    seed.presets.filter(({ isHidden }) => !isHidden).map(({ id }) => id),
  )
  expect(instruments.map(({ id }) => id)).toEqual(Object.keys(seed.instruments))
  for (const { id, assetsUrl } of instruments)
    expect(assetsUrl).toBe(`${Origins.web}/user-assets/si/v2/${id}/`)
  const loops = await loopApi(ada).callSearchApi('public')
  expect(loops).toHaveLength(seed.loops.length)
  // Sets are compared here, so the order of the new loops does not matter.
  expect(new Set(loops.filter(({ isNew }) => isNew).map(({ id }) => id))).toEqual(
    new Set(seed.loops.filter(({ isNew }) => isNew).map(({ row: [id] }) => id)),
  )
  const [notes] = loops.filter(({ type }) => type === 'midi')
  expect(
    (await loopApi(ada).loadLoopJsonData1(`${notes?.id}`, { isPublished: true })).noteData.notes,
  ).not.toEqual([])
})

test('loops of many kinds come first in turn, and those that go with a song are found', async () => {
  const { loopOrder } = (await ada.get(loopCalls.order.path, { sorting_name: '0_to_3_adds_v1' })).json()
  // Sorting both sides checks that no loop is lost or doubled, whatever the order. The answer also
  // holds the user's own loops, so this has to run before the test that adds one for ada.
  expect(loopOrder.toSorted()).toEqual(seed.loops.map(({ row: [id] }) => id).toSorted())
  // The tags are the tenth field of a row. With more than one there is a better chance of finding
  // relatives; the unknown id 'gone' in the request must not spoil the answer.
  const [id, , , , , , , , , tags] = find(({ row }) => row[9].length > 1)
  const { loopIds } = (
    await ada.get(loopCalls.recommendations.path, { loopIds: `${id},gone`, count: '3' })
  ).json()
  expect(loopIds.length).toBeGreaterThan(0)
  expect(loopIds).not.toContain(id)
  for (const other of loopIds) {
    expect(find(({ row }) => row[0] === other)[9].some((tag) => tags.includes(tag))).toBe(true)
  }
})

test.each([
  ['a recorded one', find(({ row, parts }) => !parts && row[4] > 0)],
  ['one in a key', find(({ row, parts }) => parts !== undefined && row[2] === 1 && row[3] !== '')],
  ['notes for drums', find(({ row }) => row[2] === 2 && row[3] === '')],
])('a loop has its exact length at any tempo and goes round without a click: %s', async (_, row) => {
  const [id, , , , ownTempo, beats] = row
  // The first request keeps the loop's own tempo and key; the second is 7 faster and in another
  // key, written F%23m for F#m.
  for (const [request, tempo] of [
    ['0_', ownTempo],
    [`${ownTempo + 7}_F%23m`, ownTempo + 7],
  ] as const) {
    const { frames, sampleRate, channels } = await listen(ada, id, decodeURIComponent(request))
    // Four beats at tempo 126 and 48000 samples a second are 91428.57 frames, so 91429 are
    // expected. The request stands on both sides so that a failure shows which one it was.
    expect([request, frames]).toEqual([request, Math.ceil((beats * 60 * sampleRate) / tempo)])
    const [samples = new Float32Array()] = channels
    // Looks at 2000 steps around the seam. Index 1000 gives at = frames, which wraps to sample 0
    // and is compared with the last sample; the others lie up to 1000 frames to either side.
    const steps = Array.from({ length: 2000 }, (_, index) => {
      const at = frames - 1000 + index
      return Math.abs((samples[at % frames] as number) - (samples[(at - 1) % frames] as number))
    })
    // The seam may be at most 0.05 larger than the largest step near it. A fixed limit alone would
    // fail loud or bright loops that have such steps anyway.
    expect(steps[1000]).toBeLessThan(0.05 + Math.max(...steps.toSpliced(1000, 1)))
    // Silence would pass the check of the seam, so something has to be heard as well.
    expect(samples.some((sample) => Math.abs(sample) > 0.05)).toBe(true)
  }
})

test('a guitar that was played twice comes from both sides', async () => {
  const [id] = find(({ parts }) => parts?.[0]?.pan !== undefined && parts.length === 2)
  const [left, right] = (await listen(ada, id, '0_')).channels as readonly [Float32Array, Float32Array]
  const power = (sound: Float32Array) => sound.reduce((sum, sample) => sum + sample * sample, 0)
  // Equal channels would leave a difference of 0, while two unrelated ones leave about the sum of
  // both powers. The limit of 0.4 of that sum lies between.
  const apart = power(left.map((sample, i) => sample - (right[i] as number)))
  expect(apart).toBeGreaterThan(0.4 * (power(left) + power(right)))
  // Neither side may have more than about 1.41 times the power of the other, as the logarithm to
  // base 2 of that is 0.5.
  expect(Math.abs(Math.log2(power(left) / power(right)))).toBeLessThan(0.5)
})

test('who asks for the same loop at once shares it, and the next one has it at once', async () => {
  const [id] = find(({ parts }) => parts !== undefined)
  const sounds = () => readdirSync(join(studio.folder, 'sounds')).length
  const before = sounds()
  // The three requests start together and may add one file between them. The tempo has to be one
  // that this loop has not been asked for before, or the count would not grow.
  const answers = await Promise.all([1, 2, 3].map(() => askForLoop(ada, id, '133_')))
  expect(new Set(answers.map(({ rawPayload }) => rawPayload.length)).size).toBe(1)
  expect(sounds()).toBe(before + 1)
  // Another user gets the file that is there already, so the count stays.
  await askForLoop(eve, id, '133_')
  expect(sounds()).toBe(before + 1)
})

test('what cannot be is refused', async () => {
  const [id] = find(({ row }) => row[3] !== '')
  // 9 and 1000 lie just outside the range of tempos, and 'fast' has no number at all. Both bad
  // chords come with a good tempo, so it is the chord that is refused. The last case is well
  // formed and fails for its loop.
  for (const [loopId, fitting, status] of [
    [id, '9_', 400],
    [id, '1000_', 400],
    [id, 'fast', 400],
    [id, '120_H', 400],
    [id, '120_C/x', 400],
    ['gone', '120_', 404],
  ] as const) {
    expect([fitting, (await askForLoop(ada, loopId, fitting)).statusCode]).toEqual([fitting, status])
  }
})

test('a loop becomes a part of a project once', async () => {
  const [loopId] = find(({ parts }) => !parts)
  const clientId = createUuid()
  const api = new AssetsApi(clientOf(ada))
  // The clientId stays the same for both calls, which is what makes the second one a repetition
  // instead of a new part.
  const add = () => api.addLoopToProject2({ projectId: 'song', loopId, clientId, bpm: 120, chord: 'Am' })
  const id = await add()
  expect(await add()).toBe(id)
  const { url } = await api.getBlobUrlByReference('song', clientId, 'ogg')
  // The client gives a full address, but the visitor asks by path, so the origin is cut off.
  const { rawPayload } = await ada.get(`${url}`.slice(Origins.web.length))
  // The stored part has the same bytes as the audio that is asked for directly with tempo 120 and
  // chord Am.
  expect(rawPayload.equals((await askForLoop(ada, loopId, '120_Am')).rawPayload)).toBe(true)
  const stolen = new AssetsApi(clientOf(eve)).addLoopToProject2({ projectId: 'song', loopId, clientId })
  await expect(stolen).rejects.toMatchObject({ name: 'AccessDeniedException' })
})

test('a project that is deleted while it gets a loop is no failure', async () => {
  const errors = vi.spyOn(console, 'error')
  // The route looks for the loop after its first check of the project and before it copies the
  // sound. Waiting for this call puts the deletion between the first check and the second.
  const finding = vi.spyOn(Loops.prototype, 'find')
  await ada.post(projectCalls.create.path, { id: 'short', title: 'Short', opData: '[]' })
  const [loopId] = find(({ parts }) => parts !== undefined)
  // Not awaited yet, as the project has to be deleted while this request is under way.
  const adding = ada.put(contentCalls.addLoop.path, {
    projectId: 'short',
    loopId,
    journalReferenceId: 'loop',
    bpm: '131',
  })
  await expect.poll(() => finding).toHaveBeenCalled()
  await ada.delete(projectCalls.delete.path, { id: 'short' })
  expect((await adding).statusCode).toBe(404)
  expect(errors).not.toHaveBeenCalled()
  // Gives the real methods back to the tests that follow.
  vi.restoreAllMocks()
})

test('a loop that somebody has added is theirs alone', async () => {
  const [source] = find(({ row, parts }) => !parts && row[4] > 0)
  const recording = await askForLoop(ada, source, '0_')
  const id = 'a'.repeat(32)
  // The audio of an added loop lies in the files folder under the loop's id, so it has to be there
  // before anybody listens.
  writeFileSync(join(studio.folder, 'files', id), recording.rawPayload)
  const loop = { id, name: 'Mine', key: '', tempo: 126, beats: 4, isOneShot: false, tags: ['drums'] }
  // A second Loops object on the same database is enough: the service finds the new loop there.
  new Loops(studio.database, seed).add(ada.user.id, loop)
  expect(await loopApi(ada).callSearchApi('user')).toMatchObject([{ id, status: 'private', bpm: 126 }])
  expect(await loopApi(eve).callSearchApi('user')).toEqual([])
  // Four beats at tempo 100 last 4 * 60 / 100 = 2.4 seconds.
  expect((await listen(ada, id, '100_')).duration).toBeCloseTo(2.4, 4)
  // Others get the same 404 as for a loop that does not exist, so the answer does not tell them
  // that it does.
  expect((await askForLoop(eve, id, '100_')).statusCode).toBe(404)
  expect((await eve.get(loopCalls.loop.path, { id })).statusCode).toBe(404)
})

test('presets are saved by their owners and published by others', async () => {
  const [published] = (await presetApi(ada).getPresetsAndInstruments1('public')).presets
  if (!published) throw new Error('The catalogue is empty')
  const mine = published.copy({ id: 'mine', name: 'Keys/Mine/Soft', statusString: 'published' })
  // The owner asks for 'published' and gets 'pending', since saving alone does not publish. A
  // private preset stays private, as the next save shows.
  expect(await presetApi(ada).save1(mine)).toMatchObject({
    id: 'mine',
    statusString: 'pending',
    preview: false,
  })
  const changed = await presetApi(ada).save1(mine.copy({ statusString: 'private', name: 'Keys/Mine/Loud' }))
  expect(changed).toMatchObject({ name: 'Keys/Mine/Loud', statusString: 'private' })
  const view = await presetApi(ada).getPresetsAndInstruments1('user')
  // The user's view brings just the instrument that the preset plays, or none if it plays none.
  expect([view.presets.map(({ name }) => name), view.instruments.map(({ id }) => id)]).toEqual([
    ['Keys/Mine/Loud'],
    published.sampledInstrumentId ? [published.sampledInstrumentId] : [],
  ])
  expect((await presetApi(eve).getPresetsAndInstruments1('user')).presets).toEqual([])
  for (const preset of [mine, published]) {
    await expect(presetApi(eve).save1(preset)).rejects.toMatchObject({ name: 'AccessDeniedException' })
  }
  // These parameters have no fx list, and the route checks for one before it saves.
  await expect(presetApi(ada).save1(mine.copy({ channelParams: { v: 1 } }))).rejects.toThrow()

  // The preset was last saved as private; saving the first copy again makes it pending, so that
  // there is something to see in that view.
  await presetApi(ada).save1(mine)
  const pending = presetApi(eve).getPresetsAndInstruments1('pending')
  await expect(pending).rejects.toMatchObject({ name: 'AccessDeniedException' })
  new Accounts(studio.database).setPermission(eve.user, 'PENDING_AND_DELETED_CONTENT_VIEW', true)
  expect((await presetApi(eve).getPresetsAndInstruments1('pending')).presets).toMatchObject([{ id: 'mine' }])
  // The permission to see pending presets does not extend to deleting them.
  await expect(presetApi(eve).delete1('mine')).rejects.toMatchObject({ name: 'NotFoundException' })
  await presetApi(ada).delete1('mine')
  expect((await presetApi(ada).getPresetsAndInstruments1('user')).presets).toEqual([])
})

test('instruments come with their samples, to visitors too', async () => {
  const [instrumentId = ''] = Object.keys(seed.instruments)
  const visitor = await studio.visitor()
  const keyMap = await visitor.get(`/static${pathTo(publishedPaths.keyMap, { instrumentId })}`)
  const own = pathTo(instrumentCalls.keyMap.path, { instrumentId })
  expect((await ada.get(own, { projectId: 'song' })).json()).toEqual(keyMap.json())
  const [{ file }] = keyMap.json().samples
  const sample = await visitor.get(`/static${pathTo(publishedPaths.instrumentFile, { instrumentId, file })}`)
  // Ogg data begins with the four letters OggS.
  expect([sample.headers['content-type'], sample.body.slice(0, 4)]).toEqual(['audio/ogg', 'OggS'])
  const address = pathTo(instrumentCalls.file.path, { instrumentId, file })
  expect((await ada.get(address)).rawPayload.equals(sample.rawPayload)).toBe(true)
  // A closing slash, a wrong file name and an unknown instrument each have to end in 404.
  for (const missing of [`${address}/?projectId=song`, `${address}x`, '/static/sampinst/gone00/a.ogg']) {
    expect([missing, (await ada.get(missing)).statusCode]).toEqual([missing, 404])
  }
  // Decoded, the path would climb two folders up to a file beside the instruments. Which error
  // comes is left open, as long as the file does not.
  expect((await ada.get(`/static/sampinst/${instrumentId}/..%2F..%2Finstruments.json`)).statusCode).not.toBe(
    200,
  )
  // The same sample that is public under /static needs a signed-in user here.
  expect((await visitor.get(address)).statusCode).toBe(401)
})

test('a preset can be heard before it is chosen', async () => {
  const preset = seed.presets.find(({ preview, engine }) => preview && engine)
  const visitor = await studio.visitor()
  const preview = await visitor.get(
    `/static${pathTo(publishedPaths.presetPreview, { presetId: `${preset?.id}` })}`,
  )
  expect([preview.statusCode, preview.headers['content-type']]).toEqual([200, 'audio/ogg'])
  expect((await ada.get(pathTo(presetCalls.preview.path, { presetId: 'gone' }))).statusCode).toBe(404)
})
