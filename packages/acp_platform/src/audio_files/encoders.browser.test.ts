/*
 * Encodes a minute of stereo sound as MP3 and checks that an audio element of the browser reports
 * its length to within a tenth of a second.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { expect, test } from 'vitest'
import { decodeAudio } from '../codecs/decodeAudio.ts'
import { encoders } from './encoders.ts'
import { WavWriter } from './WavWriter.ts'

const sampleRate = 48000
const seconds = 60

test('players know how long an MP3 lasts, however much there is to hear in each part', async () => {
  // The first 50 s are silent and the last 10 s are noise, the case in which a variable bitrate
  // would mislead a player.
  const loudFrom = (seconds - 10) * sampleRate
  const samples = Float32Array.from({ length: seconds * sampleRate }, (_, index) =>
    index < loudFrom ? 0 : Math.random() - 0.5,
  )
  const song = WavWriter.encode(new BufferAudioBlob([samples, samples], sampleRate))
  const mp3 = await encoders.mp3(await decodeAudio(song, sampleRate))
  const player = new Audio(URL.createObjectURL(mp3))
  await expect.poll(() => player.duration).toBeGreaterThan(0)
  // Encoders put some milliseconds around the sound.
  expect(Math.abs(player.duration - seconds)).toBeLessThan(0.1)
})
