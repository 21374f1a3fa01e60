/*
 * Checks that `pathTo` keeps a value within one path segment: slashes and question marks come out
 * percent-encoded, while an empty text and bare dots throw.
 */
import { expect, test } from 'vitest'
import { contentCalls } from './content.ts'
import { pathTo } from './pathTo.ts'

test('an id stays inside its place in the path', () => {
  const path = pathTo(contentCalls.blobUrl.path, {
    projectId: '../../api/a?x=',
    serverId: 7,
    extension: 'ogg',
  })
  expect(path).toBe('/user-assets/bloburl3/..%2F..%2Fapi%2Fa%3Fx%3D/7.ogg')
  for (const projectId of ['', '.', '..']) {
    expect(() => pathTo(contentCalls.blobUrl.path, { projectId, serverId: 7, extension: 'ogg' })).toThrow(
      RangeError,
    )
  }
})
