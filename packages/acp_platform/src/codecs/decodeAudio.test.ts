/*
 * Decodes a short Opus recording in Node and counts the periods of its tone to see that the pitch
 * is right.
 */
import { openAsBlob } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { decodeAudio } from './decodeAudio.ts'

test('a voice memo in Opus is read also where there is no browser', async () => {
  const memo = await openAsBlob(join(import.meta.dirname, '../testing/memo.ogg'))
  // Blocks of 2 ** 20 frames, almost 22 s, leave the tone in one piece.
  const { blocks, sampleRate, numberOfChannels } = await decodeAudio(memo, 2 ** 20)
  expect([sampleRate, numberOfChannels]).toEqual([48000, 1])
  for await (const [tone = new Float32Array()] of blocks) {
    const rises = tone.filter((sample, frame) => sample >= 0 && (tone[frame - 1] ?? 0) < 0).length
    // A second of 440 Hz, and what the encoder has put behind it.
    expect(Math.abs(rises - 440)).toBeLessThan(10)
  }
})
