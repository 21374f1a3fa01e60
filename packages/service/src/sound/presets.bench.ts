/*
 * Measures how much of a processor core it takes to play songs of 16 presets, with effects and
 * without them. A wrapper around OfflineRender's next adds up the time of blocks in spent, while
 * framesLeft counts down the eight seconds that are measured. Each run in measure sets both anew,
 * so runs have to follow one another and must not overlap.
 */
import { join } from 'node:path'
import { OfflineRender } from '@quavella/engine/runtime/OfflineRender'
import { test, vi } from 'vitest'
import { readSeed, type SeedPreset, seedFolder } from '../catalogue/Seed.ts'
import { playPattern } from './playPattern.ts'

const songs = 6
const tracks = 16
const seconds = 8
const sampleRate = 48000

/**
 * Six songs of 16 tracks take 96 presets: song 0 uses 0, 6, 12 and so on to 90, song 5 ends at 95.
 */
const presets = readSeed().presets.filter(({ engine, preview, isHidden }) => engine && preview && !isHidden)
/** Each song has presets of all kinds. */
const presetsOf = (song: number) =>
  Array.from({ length: tracks }, (_, track) => presets[song + track * songs] as SeedPreset)
const withoutEffects = (preset: SeedPreset): SeedPreset => ({
  ...preset,
  channelParams: { ...preset.channelParams, fx: [] },
})

let spent = 0
let framesLeft = 0
const next = OfflineRender.prototype.next
vi.spyOn(OfflineRender.prototype, 'next').mockImplementation(function (this: OfflineRender) {
  const begun = performance.now()
  const block = next.call(this)
  // Blocks after the measured seconds, such as the ringing tail, still render but do not count.
  if (framesLeft > 0) spent += performance.now() - begun
  framesLeft -= block.channels[0]?.length ?? 0
  return block
})

/** Percent of one core. The first time, code and rooms are still being made ready. */
async function measure(played: readonly SeedPreset[]): Promise<number> {
  const times: number[] = []
  for (let run = 0; run < 3; run++) {
    spent = 0
    framesLeft = seconds * sampleRate
    // 16 beats at 110 a minute last about 8.7 s, enough to fill the 8 s measured.
    await playPattern({
      tempo: 110,
      beats: 16,
      instrumentFolder: join(seedFolder, 'instruments'),
      parts: played.flatMap((preset) =>
        preset.preview ? [{ preset, notes: preset.preview.notes, semitones: 0, volume: -12 }] : [],
      ),
    })
    // From milliseconds to percent: 400 ms spent on 8 s of sound give 5.
    times.push((100 * spent) / 1000 / seconds)
  }
  return Math.min(...times.slice(1))
}

test('a song of 16 tracks, each with another preset', { timeout: 600_000 }, async () => {
  const found: { all: number; instruments: number }[] = []
  for (let song = 0; song < songs; song++) {
    const played = presetsOf(song)
    found.push({ all: await measure(played), instruments: await measure(played.map(withoutEffects)) })
  }
  const mean = (part: 'all' | 'instruments') =>
    (found.reduce((sum, times) => sum + times[part], 0) / songs).toFixed(1)
  const most = Math.max(...found.map(({ all }) => all)).toFixed(1)
  console.log(
    `Songs take ${mean('all')} % of one core, the dearest ${most} %; their instruments alone ${mean('instruments')} %`,
  )
})
