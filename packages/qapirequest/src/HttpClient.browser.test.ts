/*
 * Uploads 20 MB from a real page, mostly to the page's own origin, and checks progress, typed
 * failures and cancelling.
 */
import { expect, test } from 'vitest'
import { HttpClient } from './HttpClient.ts'

const client = new HttpClient()
const sendData = new Blob([new Uint8Array(20_000_000)])

test('an upload reports its progress and gives the answer', async () => {
  const ratios: number[] = []
  const onUploadProgress = (ratio: number) => ratios.push(ratio)
  const upload = client.request(`${location.origin}/nowhere`, { method: 'POST', sendData, onUploadProgress })
  const error = await upload.catch((error) => error)
  expect(error).toMatchObject({ name: 'NotFoundException', statusCode: 404 })
  expect(error.call.responseHeaders.get('date')).toMatch(/GMT$/)
  // Equality with a sorted copy means that the ratios never fall.
  expect(ratios).toEqual(ratios.toSorted((a, b) => a - b))
  expect(ratios.at(-1)).toBe(1)
})

test.each([
  ['cancelled', new AbortController(), 'CanceledError'],
  ['without an answer', undefined, 'OfflineException'],
])('an upload %s fails as other requests do', async (_, cancel, name) => {
  // Cancels from the first progress report, so the abort comes after the upload has begun.
  const onUploadProgress = () => cancel?.abort()
  // The row without a controller needs a port where nothing listens.
  const url = cancel ? location.origin : 'http://localhost:1'
  const upload = client.request(url, {
    method: 'POST',
    sendData,
    onUploadProgress,
    cancelToken: cancel?.signal,
  })
  // A POST not marked idempotent is not repeated, so one lost attempt settles it.
  await expect(upload).rejects.toMatchObject({ name })
})
