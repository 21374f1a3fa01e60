/*
 * Makes the finished song on disk from the seed's presets and loops. The guitar is played into
 * audio and the loop fitted to the tempo, the arranging command is interpreted on an empty state,
 * and the outcome goes two ways: the project is rendered to a mix, and the commands that led to it
 * are stored as JSON beside the notes and recordings. The JSON comes last because it includes the
 * duration of the mix.
 */
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { CoreSlice } from '@quavella/acp/core/CoreSlice'
import { FxRegistrySlice } from '@quavella/acp/fx_registry/FxRegistrySlice'
import { SoftwareInstrumentRegistrySlice } from '@quavella/acp/instrument_registry/SoftwareInstrumentRegistrySlice'
import { ProjectManagementSlice } from '@quavella/acp/project_management/ProjectManagementSlice'
import { CombinedInterpreter } from '@quavella/freedux/CombinedInterpreter'
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import { RootState } from '@quavella/freedux/RootState'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { Project } from '@quavella/qproject/project/Project'
import type { Notes } from '@quavella/qv_api_client/contract/content'
import {
  type Seed,
  type SeedPreset,
  type SeedSong,
  seedFolder,
  songFolder,
} from '@quavella/service/catalogue/Seed'
import { loadInstruments } from '@quavella/service/mixes/loadContents'
import { renderMix } from '@quavella/service/mixes/renderMix'
import { playPattern } from '@quavella/service/sound/playPattern'
import { soundTasks } from '@quavella/service/sound/soundTasks'
import { instrumentFolder } from '../keyMaps.ts'
import { findPreset } from '../presets/findPreset.ts'
import { keepOnly, keepSound } from '../seedFiles.ts'
import { normalize, toMono } from '../shaping.ts'
import { arrangeSong } from './arrangeSong.ts'
import * as song from './composition.ts'

/** In kbit/s: every newcomer gets it, and many of them on a phone. */
const mixQuality = { bitrate: 192 } as const

/**
 * Interpreters, marshallers and the blank state are all drawn from this one list, so a slice added
 * here takes part in all three.
 */
const slices = [
  new ProjectManagementSlice(),
  new CoreSlice(),
  new FxRegistrySlice(),
  new SoftwareInstrumentRegistrySlice(),
]
const interpreter = new CombinedInterpreter(slices.flatMap((slice) => slice.interpreters))
const marshaller = new CombinedMarshaller(slices.flatMap((slice) => slice.marshallers))
const blank = RootState.of(slices.flatMap((slice) => slice.subStates))

/** The song as a project, and what the app would keep of it. */
async function composeSong({ presets, loops }: Seed) {
  // A row is a tuple: its first field is the id, and its field 5 the length in beats, which is
  // used for the fitting here and again when the loop is arranged.
  const loop = loops.find(({ row: [id] }) => id === song.vowels.loop)?.row
  if (!loop) throw new Error(`No loop ${song.vowels.loop}`)
  const [guitar, vowels] = await Promise.all([playGuitar(presets), fitLoop(loop[0], loop[5])])
  const { command, notes, recordings } = arrangeSong({ presets, guitar, vowels, loop })
  // The value is the project that the command's last step reads; the result lists the commands
  // made on the way, which become the journal entry.
  const { result, value: project } = await interpreter.transitionState(command, blank, {})
  return { project, commands: result.commands, notes, recordings }
}

/** Writes the song as the app would keep it: one journal entry, and the notes and recordings that it names. */
export async function makeSong(seed: Seed): Promise<void> {
  const { project, commands, notes, recordings } = await composeSong(seed)
  mkdirSync(songFolder, { recursive: true })
  for (const { id, blob } of recordings)
    await keepSound(join(songFolder, `${id}.ogg`), blob as BufferAudioBlob)
  const mixDuration = await mixDown(project, join(songFolder, 'mix.mp3'))
  // Has to name everything that belongs in the folder, including song.json, although that is only
  // written below.
  keepOnly(songFolder, ['song.json', 'mix.mp3', ...recordings.map(({ id }) => `${id}.ogg`)])
  // Commands that the marshaller can't write are left out, so the journal holds only what it can
  // express.
  const stored: SeedSong = {
    title: song.title,
    commands: marshaller.marshal(commands.filter((made) => marshaller.isMarshallable(made))),
    notes: Object.fromEntries(notes.map((data) => [data.id, data.toJson()])),
    recordings: recordings.map(({ id }) => id),
    mixDuration,
  }
  writeFileSync(join(songFolder, 'song.json'), `${JSON.stringify(stored, null, 1)}\n`)
}

/** Writes what people hear before they open the song. Gives its duration in seconds. */
async function mixDown(project: Project, path: string): Promise<number> {
  // The mix is rendered elsewhere and copied over once it is complete, so a rendering that fails
  // leaves the earlier mix in place. The folder is removed either way.
  const folder = mkdtempSync(join(tmpdir(), 'song-'))
  try {
    const duration = await renderMix(await loadInstruments(project), join(folder, 'mix'), mixQuality)
    // The renderer is given a path without an ending, and its file is found with .mp3 added. A
    // copy also works where the temporary folder is on another file system, which a rename would
    // not.
    copyFileSync(join(folder, 'mix.mp3'), path)
    return duration
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** The guitar as it comes out of the cable: one take on the left, one on the right. */
async function playGuitar(presets: readonly SeedPreset[]): Promise<BufferAudioBlob> {
  const { playedBy, takes, bars } = song.guitar
  const preset = findPreset(presets, playedBy)
  // Plays one take in full, 22 bars or 88 beats, and reduces it to a single channel so that it can
  // become one side of the stereo recording.
  const play = async (notes: Notes) => {
    const part = { preset, notes, semitones: 0, volume: 0 }
    const beats = bars * song.beatsOfBar
    const { channels, sampleRate } = toMono(
      await playPattern({ tempo: song.tempo, beats, instrumentFolder, parts: [part] }),
    )
    return new BufferAudioBlob(channels, sampleRate)
  }
  const sides = await Promise.all(takes.map(play))
  // Both channels need the same number of frames, so the longer take loses its tail. There must be
  // at least one take, since the sample rate is read from the first.
  const frames = Math.min(...sides.map((side) => side.frames))
  const channels = sides.map((side) => (side.channels[0] as Float32Array).subarray(0, frames))
  return normalize(new BufferAudioBlob(channels, (sides[0] as BufferAudioBlob).sampleRate), 0.6)
}

/**
 * Only the tempo is to change: zero semitones leave the loop in its own key. At the song's tempo a
 * loop of 16 beats should last 9.6 seconds, the same sum by which the arrangement sets the end of
 * its data.
 */
const fitLoop = (id: string, beats: number): Promise<BufferAudioBlob> =>
  soundTasks.fitRecording({
    source: join(seedFolder, `loops/${id}.ogg`),
    beats,
    tempo: song.tempo,
    semitones: 0,
    hasKey: true,
  }) as Promise<BufferAudioBlob>
