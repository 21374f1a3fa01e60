/*
 * Turns notes and presets into sound by way of a whole project: playPattern has arrange build one
 * with a track for each part, and playProject renders it in stereo and returns the blob of the
 * last event. Instruments are loaded before the commands run, because the generator that issues
 * them cannot await. The interpreter and the blank state are made once for the module, and each
 * arrangement starts from that blank state.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { joinStream } from '@quavella/acp/audio/state/ProjectMixdownEvent'
import { CoreSlice } from '@quavella/acp/core/CoreSlice'
import { FxRegistrySlice } from '@quavella/acp/fx_registry/FxRegistrySlice'
import { SoftwareInstrumentRegistrySlice } from '@quavella/acp/instrument_registry/SoftwareInstrumentRegistrySlice'
import type { Tone } from '@quavella/acp/instruments/InstrumentUtils'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { GetProject, SetBpm } from '@quavella/acp/project_management/commands/projectCommands'
import { AddNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectManagementSlice } from '@quavella/acp/project_management/ProjectManagementSlice'
import { filesOf } from '@quavella/acp/sampler/neededFiles'
import { CombinedInterpreter } from '@quavella/freedux/CombinedInterpreter'
import { program } from '@quavella/freedux/Command'
import { RootState } from '@quavella/freedux/RootState'
import type { EngineHost } from '@quavella/korvane_audio_api/EngineHost'
import { renderProjectMixdown } from '@quavella/korvane_audio_api/mixdown/renderProjectMixdown'
import { NodeEngineHost } from '@quavella/korvane_audio_api/NodeEngineHost'
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { type BufferAudioBlob, FileAudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Engine } from '@quavella/qproject/instruments/Engine'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import { Preset } from '@quavella/qproject/presets/Preset'
import type { Project } from '@quavella/qproject/project/Project'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { SortedMap } from '@quavella/qutils/SortedMap'
import type { Preset1 } from '@quavella/qv_api_client/contract/catalogue'
import type { Notes } from '@quavella/qv_api_client/contract/content'
import { lastValueFrom } from 'rxjs'
import { openSound } from './soundFiles.ts'

/** Everything that the sound of a phrase depends on. */
export interface Pattern {
  readonly tempo: number
  /**
   * The least that is played; notes that reach further lengthen it.
   */
  readonly beats: number
  readonly parts: readonly PatternPart[]
  /** Where the key maps and samples of the instruments lie. */
  readonly instrumentFolder: string
}

interface PatternPart {
  readonly preset: Pick<Preset1, 'id' | 'engine' | 'sampledInstrumentId' | 'engineParams' | 'channelParams'>
  readonly notes: Notes
  readonly semitones: number
  /** Decibels. */
  readonly volume: number
  /** From 0 for left to 1 for right, where the preset stands unless given. */
  readonly pan?: number
}

const sampleRate = 48000
/**
 * Zeros in place of a shape that is not known yet, since loadInstrument names sample files without
 * opening them.
 */
const unknownShape = { duration: 0, frames: 0, sampleRate: 0, numberOfChannels: 0 }

/**
 * Both the interpreter and the blank state are built from these, so a slice added here brings its
 * interpreters and its sub-states along.
 */
const slices = [
  new ProjectManagementSlice(),
  new CoreSlice(),
  new FxRegistrySlice(),
  new SoftwareInstrumentRegistrySlice(),
]
const interpreter = new CombinedInterpreter(slices.flatMap((slice) => slice.interpreters))
const blank = RootState.of(slices.flatMap((slice) => slice.subStates))

/** Plays a phrase once, with all that rings on after it. */
export async function playPattern(pattern: Pattern): Promise<BufferAudioBlob> {
  const project = await arrange(pattern)
  const ends = project.noteRegions.map(({ endBeat }) => endBeat)
  // With 8 beats and a last note that ends at beat 9, the range is 0 to 9; with notes up to beat 6
  // it stays 0 to 8.
  return playProject(project, [0, Math.max(pattern.beats, ...ends)])
}

/** Plays a project from one beat to another, with all that rings on after it. */
export async function playProject(
  project: Project,
  [start, end]: readonly [number, number],
  decodeAudio: EngineHost['decodeAudio'] = openSound,
): Promise<BufferAudioBlob> {
  // Each call has a host of its own, disposed of in the finally block even if rendering fails.
  const host = new NodeEngineHost({ decodeAudio })
  const events = renderProjectMixdown(
    {
      project,
      sampleRate,
      channels: 2,
      schedulingStartSeconds: project.tempo.beatToPosition(start),
      schedulingEndSeconds: project.tempo.beatToPosition(end),
      normalize: false,
      fade: false,
      tapPoint: 'postMaster',
    },
    host,
  )
  try {
    // The await has to stand inside the try: a bare promise would let the finally block dispose of
    // the host while the mixdown still runs. If the joined stream ends without a value,
    // lastValueFrom rejects.
    return (await lastValueFrom(joinStream(events))).blob
  } finally {
    await host.dispose()
  }
}

async function arrange({ tempo, parts, instrumentFolder }: Pattern): Promise<Project> {
  // Parts load side by side, yet Promise.all keeps their order, so tracks are added in the order
  // of the parts.
  const tracks = await Promise.all(
    parts.map(async ({ preset, notes, semitones, ...place }) => {
      const played = NoteBlob.fromJson({ ...notes }).notes.map((note) =>
        note.copy({ pitch: note.pitch.transposeClamped(semitones) }),
      )
      // Takes the transposed notes, because the samples to load are picked by the tones that are
      // really played.
      const instrumentData = await loadInstrument(preset, played, instrumentFolder)
      return { preset: toPreset(preset, place), notes: played, instrumentData }
    }),
  )
  const arranging = program(function* () {
    yield* new SetBpm({ newBpm: tempo })
    for (const { preset, notes, instrumentData } of tracks) {
      // Where the last sound ends, which need not be the note that begins last: one at beat 0 of
      // length 4 and one at beat 2 of length 1 give 4.
      const end = Math.max(...notes.map(({ beat, length }) => beat + length))
      const track = yield* new AddTrack('', preset, TrackType.keyboard, { instrumentData })
      // Each track gets a single region, so the track's id can serve for the region and its notes
      // too.
      yield* new AddNoteRegion({
        ...plainRegion,
        trackId: track.id,
        regionId: track.id,
        noteData: NoteData.create(track.id, undefined, notes),
        startBeat: 0,
        length: end,
        dataStartBeat: 0,
        dataEndBeat: end,
      })
    }
    return yield* new GetProject()
  })
  // The value is what the generator returns, the project once all tracks are in it.
  return (await interpreter.transitionState(arranging, blank, {})).value
}

/**
 * Joins a part's place with the settings of its preset. The volume is added to the preset's own,
 * so -12 on a preset at -3 gives -15. The pan replaces the preset's, and 0 counts as given,
 * because the default steps in only for undefined. Without an engine that has a suffix, the url is
 * null.
 */
function toPreset(
  preset: PatternPart['preset'],
  { volume, pan = preset.channelParams.pan }: Pick<PatternPart, 'volume' | 'pan'>,
): Preset {
  const { id, engine, sampledInstrumentId, channelParams, engineParams } = preset
  const suffix = Engine.fromId(engine ?? '')?.suffix
  return Preset.fromJson({
    v: 1,
    id,
    displayName: id,
    url: suffix ? `${sampledInstrumentId ?? id}.${suffix}` : null,
    channelSettings: { ...channelParams, pan, volume: channelParams.volume + volume } as never,
    siParams: engineParams ?? {},
  })
}

/** The key map, with only those samples that sound. */
export async function loadInstrument(
  { engine, sampledInstrumentId }: { engine?: string | null; sampledInstrumentId?: string | null },
  notes: readonly Tone[],
  folder: string,
): Promise<KeyMapInstrumentData | undefined> {
  // A preset without a sampled instrument, an empty id included, gets no instrument data, and no
  // file is read.
  if (!sampledInstrumentId) return undefined
  const files = join(folder, sampledInstrumentId)
  const keymap = KeyMap.fromJson(JSON.parse(await readFile(join(files, 'keymap_l_single.json'), 'utf8')), 'l')
  const sounding = filesOf(keymap, notes)
  // Each sample of the key map keeps its entry; those that no note needs get the unknown blob
  // instead of a file. An engine that is not known falls back to sampler1.
  return new KeyMapInstrumentData({
    engine: Engine.fromId(engine ?? '') ?? Engine.sampler1,
    keymap,
    sampleAudioBlobs: SortedMap.of(
      keymap.samples.map((sample) => [
        sample.file,
        sounding.has(sample.file)
          ? new FileAudioBlob({ filePath: join(files, sample.file), ...unknownShape })
          : NonLoadedAudioBlob.unknown,
      ]),
    ),
  })
}
