import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { SeedPreset } from '@quavella/service/catalogue/Seed'
import { loudnessOf } from '@quavella/service/sound/measuring'
import { playPattern } from '@quavella/service/sound/playPattern'
import { writeInstrument } from '../keyMaps.ts'
import { findPreset } from '../presets/findPreset.ts'
import { cut, mixTogether, scale } from '../shaping.ts'
import { sing } from '../singing.ts'
import type { SungLoop } from './sungLoops.ts'

/** LUFS of a voice as it comes from a microphone. */
const rawVoice = -23
/** Beats for consonants before the first one, which come from the end of the round before. */
const lead = 1

/** Sings a loop through its preset. Of two rounds the second is kept, in which the first one rings out. */
export async function singLoop(
  song: SungLoop,
  presets: readonly SeedPreset[],
  rounds: 1 | 2,
): Promise<BufferAudioBlob> {
  const { tempo, beats, voices } = song
  const takes = await Promise.all(
    voices.map(({ notes, ...voice }) =>
      sing({
        ...voice,
        notes: notes.map((note) => ({ ...note, beat: note.beat + lead })),
        tempo,
        beats: beats + lead,
        vibrato: voice.speaker === 'slt' ? 0.25 : 0.08,
      }),
    ),
  )
  const mixed = mixTogether(takes)
  const take = scale(mixed, 10 ** ((rawVoice - loudnessOf(mixed)) / 20))
  const folder = mkdtempSync(join(tmpdir(), 'take-'))
  const sample = { name: 'take', sound: take, root: 60, keys: [60, 60], isOneShot: true } as const
  await writeInstrument('take', [sample], folder)
  const played = await playPattern({
    tempo,
    beats: lead + beats * rounds + 4,
    instrumentFolder: folder,
    parts: [
      {
        preset: {
          id: 'take',
          engine: 'sampler1',
          sampledInstrumentId: 'take',
          engineParams: { velsens: 0 },
          channelParams: findPreset(presets, song.preset).channelParams,
        },
        notes: {
          v: 3,
          data: Array.from({ length: rounds }, (_, i) => `${i * beats},C3,1.000,${beats.toFixed(6)}`),
        },
        semitones: 0,
        volume: 0,
      },
    ],
  })
  rmSync(folder, { recursive: true })
  const beat = 60 / tempo
  return rounds === 1 ? played : cut(played, (lead + beats) * beat, (lead + 2 * beats) * beat)
}
