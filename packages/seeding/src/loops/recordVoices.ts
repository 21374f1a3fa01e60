import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { SeedPreset } from '@quavella/service/catalogue/Seed'
import { closeLoop } from '@quavella/service/sound/closeLoop'
import { loudnessOf } from '@quavella/service/sound/measuring'
import { playPattern } from '@quavella/service/sound/playPattern'
import { writeInstrument } from '../keyMaps.ts'
import { findPreset } from '../presets/findPreset.ts'
import { scale } from '../shaping.ts'
import { playVoices } from './playVoices.ts'
import type { VoiceLoop } from './voiceLoops.ts'

/** LUFS of a voice as it comes from a microphone. */
const rawVoice = -23
/** Beats for what comes before the first one. */
const lead = 1

/** Plays voices through their preset, with all that rings on. */
export async function recordVoices(
  loop: VoiceLoop,
  presets: readonly SeedPreset[],
): Promise<BufferAudioBlob> {
  return play(loop, presets, 0)
}

/** The same going round: what rings on after the end, and what comes before the first beat, sounds over the rest. */
export async function loopVoices(loop: VoiceLoop, presets: readonly SeedPreset[]): Promise<BufferAudioBlob> {
  const { tempo, beats } = loop
  // The first beat comes after a whole round of silence, and so falls on the loop's beginning.
  const played = await play(loop, presets, beats - lead)
  return closeLoop(played, Math.ceil((beats * 60 * played.sampleRate) / tempo))
}

async function play(
  { tempo, beats, voices, preset }: VoiceLoop,
  presets: readonly SeedPreset[],
  start: number,
): Promise<BufferAudioBlob> {
  const raw = await playVoices(voices, { tempo, beats, lead })
  const take = scale(raw, 10 ** ((rawVoice - loudnessOf(raw)) / 20))
  const folder = mkdtempSync(join(tmpdir(), 'take-'))
  const sample = { name: 'take', sound: take, root: 60, keys: [60, 60], isOneShot: true } as const
  await writeInstrument('take', [sample], folder)
  const played = await playPattern({
    tempo,
    beats: start + lead + beats,
    instrumentFolder: folder,
    parts: [
      {
        preset: {
          id: 'take',
          engine: 'sampler1',
          sampledInstrumentId: 'take',
          engineParams: { velsens: 0 },
          channelParams: findPreset(presets, preset).channelParams,
        },
        notes: { v: 3, data: [`${start},C3,1.000,${(lead + beats).toFixed(6)}`] },
        semitones: 0,
        volume: 0,
      },
    ],
  })
  rmSync(folder, { recursive: true })
  return played
}
