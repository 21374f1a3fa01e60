/*
 * Checks the kits as they were written to disk, so they have to be made beforehand. It first
 * measures the files at the volumes of the key map, then asks the key map which of them answers
 * each touch and compares what was measured.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { Pitch } from '@quavella/qpitch/Pitch'
import { loudnessOf } from '@quavella/service/sound/measuring'
import { readSound } from '@quavella/service/sound/soundFiles'
import { expect, test } from 'vitest'
import { instrumentFolder } from './keyMaps.ts'
import { kits } from './kits.ts'
import { constantOf } from './measureInstrument.ts'
import { pads } from './pads.ts'
import { cut, scale, toMono } from './shaping.ts'

/**
 * From 1 / 50 = 0.02 up to 50 / 50 = 1; zero is left out, as zones begin above their lower bound.
 */
const velocities = Array.from({ length: 50 }, (_, i) => (i + 1) / 50)

test.each(Object.keys(kits))(
  '%s sounds at every touch, without a leap, also on a single loudspeaker',
  async (id) => {
    const folder = join(instrumentFolder, id)
    const json = JSON.parse(readFileSync(join(folder, 'keymap_l_single.json'), 'utf8'))
    const keyMap = KeyMap.fromJson(json, 'l')
    const loudness = new Map<string, number>()
    for (const { file, volume } of keyMap.samples) {
      const stroke = scale(cut(await readSound(join(folder, file)), 0, 0.4), volume)
      loudness.set(file, loudnessOf(stroke))
      // Channels that cancel each other would lose more than this when they are added up.
      expect(loudnessOf(stroke) - loudnessOf(toMono(stroke)), file).toBeLessThan(4)
      // Of a stroke that is over at once, half a wave is left.
      if (stroke.duration > 0.3) expect(constantOf(stroke), file).toBeLessThan(0.008)
    }
    for (const [pad, { keys }] of Object.entries(pads)) {
      const pitch = Pitch.fromMidi(keys[0])
      const heard = velocities.map((velocity) => {
        const [sample, ...others] = keyMap.sampleDataForToneIndexes([{ pitch, velocity }])
        expect(others, pad).toEqual([])
        // A file that wasn't measured gives NaN, which fails the comparison below instead of
        // slipping through.
        return loudness.get(sample?.file ?? '') ?? Number.NaN
      })
      expect(Math.max(...heard) - Math.min(...heard), pad).toBeLessThan(1)
    }
  },
)
