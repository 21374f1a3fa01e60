/*
 * Plays the preview notes of the seeded bass presets and measures how much loudness is left once
 * the low end is gone, so that a bass made only of deep sound fails.
 */
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { readSeed } from '@quavella/service/catalogue/Seed'
import { loudnessOf } from '@quavella/service/sound/measuring'
import { playPattern } from '@quavella/service/sound/playPattern'
import { expect, test } from 'vitest'
import { instrumentFolder } from '../keyMaps.ts'
import { highPass } from '../shaping.ts'

/** What a phone's own loudspeaker leaves. */
const onPhone = ({ channels, sampleRate }: BufferAudioBlob) =>
  new BufferAudioBlob(
    channels.map((side) => [1, 2, 3, 4].reduce((rest) => highPass(rest, 200, sampleRate), side)),
    sampleRate,
  )

/**
 * Presets without a preview have no notes to play and are left out; copying `preview` into the new
 * object also tells the compiler that it is there.
 */
const basses = readSeed().presets.flatMap((preset) =>
  preset.name.startsWith('Bass & 808s/') && preset.preview ? [{ ...preset, preview: preset.preview }] : [],
)

test.each(basses)('a phone plays $name', async ({ preview, ...preset }) => {
  const parts = [{ preset, notes: preview.notes, semitones: 0, volume: 0 }]
  const sound = await playPattern({ ...preview, instrumentFolder, parts })
  // A sound at -14 that measures -31 through the filters has lost 17 and passes; at -32 it has
  // lost 18 and fails.
  expect(loudnessOf(sound) - loudnessOf(onPhone(sound))).toBeLessThan(18)
})
