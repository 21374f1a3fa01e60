/*
 * Takes each extension to its format, alone and at the end of a dotted path, then to the media
 * type and back.
 */
import { expect, test } from 'vitest'
import { AudioFileFormat, fileExtension } from './AudioFileFormat.ts'

// "toString" would be found by a lookup that also sees inherited properties.
test.each([
  ['OGG', 'ogg', 'audio/ogg'],
  ['mp3', 'mp3', 'audio/mpeg'],
  ['m4a', 'm4a', 'audio/x-m4a'],
  ['opus', 'unknown', ''],
  [' wav', 'unknown', ''],
  ['toString', 'unknown', ''],
])('%j is %s', (extension, format, mediaType) => {
  expect(AudioFileFormat.fromString(extension)).toBe(format)
  expect(AudioFileFormat.ofFile(`a.b/take.1.${extension}`)).toBe(format)
  expect(AudioFileFormat.toMediaType(AudioFileFormat.fromString(extension))).toBe(mediaType)
  expect(fileExtension(mediaType)).toBe(mediaType ? format : undefined)
})
