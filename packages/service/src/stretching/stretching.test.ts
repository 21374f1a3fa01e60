/*
 * Tries the stretch routes on a whole service that listens on a port: sounds are uploaded,
 * stretched and read back as an app would do it. A test makes a tone, uploads it, starts a task
 * with the address it got, and polls until the task is no longer pending. The tests share one
 * studio and the visitor ada, so their uploads have different names.
 */
import { renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { WavWriter } from '@quavella/acp_platform/audio_files/WavWriter'
import { Origins } from '@quavella/qapirequest/Origins'
import { uploadBlob } from '@quavella/qapirequest/uploadBlob'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { type StretchTask, stretchCalls } from '@quavella/qv_api_client/contract/content'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { readSound } from '../sound/soundFiles.ts'
import { clientOf, TestStudio, type Visitor } from '../testing/TestStudio.ts'

const studio = new TestStudio()
let ada: Visitor
// Port 0 lets the system pick a free one, known only once the service listens. The origins have to
// be set before the first upload.
beforeAll(async () => {
  Origins.web = `http://localhost:${new URL(await studio.service.listen({ port: 0 })).port}`
  Origins.storage = Origins.web
  ada = await studio.signIn('ada')
})
afterAll(() => studio.close())

const rate = 44100
/** A tone of 441 Hz for so many seconds. */
const tone = (seconds: number) => {
  // The sine repeats every 100 frames, where frame * π / 50 reaches 2π: 44100 / 100 = 441 Hz. Its
  // peak is 0.5.
  const samples = Float32Array.from(
    { length: seconds * rate },
    (_, frame) => Math.sin((frame * Math.PI) / 50) / 2,
  )
  return WavWriter.encode(new BufferAudioBlob([samples], rate))
}
const upload = (name: string, file: Blob) => uploadBlob(clientOf(ada), name, file)

const start = (sourceUrl: string, changes: Readonly<Record<string, string>> = {}, by = ada) => {
  const form = {
    sourceUrl,
    destinationFormat: 'ogg',
    timeRatio: '1.25',
    frequencyRatio: '1.0',
    maxDuration: '600',
  }
  const payload = String(new URLSearchParams({ ...form, ...changes }))
  const headers = { 'content-type': 'application/x-www-form-urlencoded' }
  return by.request({ method: 'POST', url: stretchCalls.start.path, headers, payload })
}
const poll = (taskId: string, by = ada) => by.get(stretchCalls.poll.path, { taskId })
/**
 * Answers with the whole response, because a failed task ends the loop as well: its error body has
 * no status PENDING.
 */
async function finish(taskId: string) {
  for (;;) {
    const response = await poll(taskId)
    if (response.json().status !== 'PENDING') return response
    await wait(50)
  }
}

test.each([
  ['slower', { timeRatio: '1.25' }, 1.25, 441],
  ['higher', { timeRatio: '1.0', frequencyRatio: '1.5' }, 1, 661.5],
])('a recording becomes %s and nothing else', async (name, changes, timeRatio, frequency) => {
  const source = await upload(`${name}.wav`, tone(3))
  const task: StretchTask = (await start(source, changes)).json()
  expect(task).toEqual({
    id: expect.any(String),
    status: 'PENDING',
    resultUrl: null,
    created: expect.any(Number),
  })
  // An equal request finds the stored row instead of adding a second one.
  expect((await start(source, changes)).json().id).toBe(task.id)
  const { status, resultUrl } = (await finish(task.id)).json()
  expect(status).toBe('FINISHED')

  const url = `${resultUrl}`.slice(Origins.web.length)
  const file = join(studio.folder, 'heard.ogg')
  const { headers, rawPayload } = await ada.get(url)
  expect(headers['content-type']).toBe('audio/ogg')
  writeFileSync(file, rawPayload)
  const { frames, channels } = await readSound(file)
  // For the slower one 3 * 44100 * 1.25 = 165375 frames; the higher one keeps its 132300.
  expect(frames).toBe(Math.round(3 * rate * timeRatio))
  // Exactly one second, away from the start of the sound, so that the rises through zero counted
  // in it are the frequency in Hz.
  const middle = channels[0]?.subarray(rate, 2 * rate) ?? new Float32Array()
  const rises = middle.filter((sample, frame) => sample >= 0 && (middle[frame - 1] ?? 0) < 0).length
  // A second cut out anywhere may hold one rise more or less, and 661.5 is no whole number.
  expect(Math.abs(rises - frequency)).toBeLessThan(2)
  // The root mean square of a sine is its peak divided by √2, here about 0.354: stretching must
  // not change the loudness.
  const level = Math.sqrt(middle.reduce((sum, sample) => sum + sample * sample, 0) / rate)
  expect(level).toBeCloseTo(Math.SQRT1_2 / 2, 1)
  const eve = await studio.signIn(`eve-${name}`)
  expect([(await eve.get(url)).statusCode, (await poll(task.id, eve)).statusCode]).toEqual([404, 404])
})

test('what has failed is tried again when somebody asks for it anew', async () => {
  const source = await upload('again.wav', tone(1))
  const [{ id } = { id: '' }] = studio.database.all<{ id: string }>(
    "SELECT id FROM uploads WHERE name = 'again.wav'",
  )
  // Uploads lie under their id, so moving this file away makes the worker fail to read its source.
  const file = join(studio.folder, 'files', id)
  renameSync(file, `${file}.away`)
  const task: StretchTask = (await start(source)).json()
  expect((await finish(task.id)).statusCode).toBe(409)
  renameSync(`${file}.away`, file)
  // Starting again clears the failure but keeps the row, hence the same id and time, and PENDING
  // once more.
  expect((await start(source)).json()).toEqual(task)
  expect((await finish(task.id)).json().status).toBe('FINISHED')
})

test('what cannot be stretched says why', async () => {
  // The first is no sound at all; the second would last 3 * 1.25 = 3.75 seconds, more than the 2
  // allowed.
  const failures = [
    [await upload('text.ogg', new Blob(['no sound'])), {}],
    [await upload('long.wav', tone(3)), { maxDuration: '2' }],
  ] as const
  for (const [source, changes] of failures) {
    const response = await finish((await start(source, changes)).json().id)
    expect([response.statusCode, response.json()]).toEqual([
      409,
      { name: 'ConflictException', message: expect.stringMatching(/./) },
    ])
  }
  // Ada has uploaded this one above, so only the ratio is wrong in the second request, and only
  // the person in the third. Start itself refuses all three, before there is a task.
  const source = 'gs://qvuau/long.wav'
  expect((await start('gs://qvuau/gone.wav')).statusCode).toBe(400)
  expect((await start(source, { timeRatio: '0' })).statusCode).toBe(400)
  expect((await start(source, {}, await studio.signIn('bob'))).statusCode).toBe(400)
})
