/*
 * Follows one loader through a failure and a success, with calls that coincide.
 */
import { expect, test, vi } from 'vitest'
import { Loading } from './Loading.ts'

test('attempts never overlap, and one after a failure can succeed', async () => {
  const load = vi.fn<() => Promise<string>>().mockRejectedValueOnce('offline').mockResolvedValue('app')
  const loading = new Loading(load)
  const { reload } = loading.read()
  await Promise.all([reload(), loading.ready])
  expect(loading.read()).toMatchObject({ answer: { error: 'offline' }, isLoading: false })
  await Promise.all([reload(), reload()])
  expect(loading.read()).toMatchObject({ answer: { value: 'app' }, isLoading: false })
  // Three calls of reload and the attempt that began in the constructor share two loads.
  expect(load).toHaveBeenCalledTimes(2)
})
