import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { CoreSlice } from '@quavella/acp/core/CoreSlice'
import { FxRegistrySlice } from '@quavella/acp/fx_registry/FxRegistrySlice'
import { SoftwareInstrumentRegistrySlice } from '@quavella/acp/instrument_registry/SoftwareInstrumentRegistrySlice'
import { ProjectManagementSlice } from '@quavella/acp/project_management/ProjectManagementSlice'
import { CombinedInterpreter } from '@quavella/freedux/CombinedInterpreter'
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import { RootState } from '@quavella/freedux/RootState'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import {
  type Seed,
  type SeedPreset,
  type SeedSong,
  seedFolder,
  songFolder,
} from '@quavella/service/catalogue/Seed'
import { playPattern } from '@quavella/service/sound/playPattern'
import { soundTasks } from '@quavella/service/sound/soundTasks'
import { instrumentFolder } from '../keyMaps.ts'
import { findPreset } from '../presets/findPreset.ts'
import { keepOnly, keepSound } from '../seedFiles.ts'
import { normalize, toMono } from '../shaping.ts'
import { arrangeSong } from './arrangeSong.ts'
import * as song from './composition.ts'

const slices = [
  new ProjectManagementSlice(),
  new CoreSlice(),
  new FxRegistrySlice(),
  new SoftwareInstrumentRegistrySlice(),
]
const interpreter = new CombinedInterpreter(slices.flatMap((slice) => slice.interpreters))
const marshaller = new CombinedMarshaller(slices.flatMap((slice) => slice.marshallers))
const blank = RootState.of(slices.flatMap((slice) => slice.subStates))

/** Writes the song as the app would keep it: one journal entry, and the notes and recordings that it names. */
export async function makeSong({ presets, loops }: Seed): Promise<void> {
  const loop = loops.find(({ row: [, name] }) => name === song.shaker.loop)?.row
  if (!loop) throw new Error(`No loop ${song.shaker.loop}`)
  const [guitar, shaker] = await Promise.all([playGuitar(presets), fitLoop(loop[0], loop[5])])
  const { command, notes, recordings } = arrangeSong({ presets, guitar, shaker, loop })
  const { result } = await interpreter.transitionState(command, blank, {})

  mkdirSync(songFolder, { recursive: true })
  for (const { id, blob } of recordings)
    await keepSound(join(songFolder, `${id}.ogg`), blob as BufferAudioBlob)
  keepOnly(songFolder, ['song.json', ...recordings.map(({ id }) => `${id}.ogg`)])
  const stored: SeedSong = {
    title: song.title,
    commands: marshaller.marshal(result.commands.filter((made) => marshaller.isMarshallable(made))),
    notes: Object.fromEntries(notes.map((data) => [data.id, data.toJson()])),
    recordings: recordings.map(({ id }) => id),
  }
  writeFileSync(join(songFolder, 'song.json'), `${JSON.stringify(stored, null, 1)}\n`)
}

/** The guitar as it comes out of the cable, from the first bar to the last. */
async function playGuitar(presets: readonly SeedPreset[]): Promise<BufferAudioBlob> {
  const { playedBy, notes } = song.guitar
  const preset = findPreset(presets, playedBy)
  const beats = song.bars * song.beatsOfBar
  const played = await playPattern({
    tempo: song.tempo,
    beats,
    instrumentFolder,
    parts: [{ preset, notes, semitones: 0, volume: 0 }],
  })
  return normalize(toMono(played), 0.6)
}

const fitLoop = (id: string, beats: number): Promise<BufferAudioBlob> =>
  soundTasks.fitRecording({
    source: join(seedFolder, `loops/${id}.ogg`),
    beats,
    tempo: song.tempo,
    semitones: 0,
    hasKey: false,
  }) as Promise<BufferAudioBlob>
