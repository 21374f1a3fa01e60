/*
 * Turns the written song into one command that builds it as a project, along with the note and
 * audio data that the project refers to. Tempo and key come first, then a track for each player
 * followed by its note regions, then the guitar, the vowel loop and the effects of the master
 * channel. Nothing runs here: the steps are only collected, and they take effect in list order
 * when the caller interprets the command. Regions find their track by an id derived from its name,
 * so a track has to be pushed before its regions.
 */
import { createHash } from 'node:crypto'
import { toPreset } from '@quavella/acp/presets/PresetConverter'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { AddChannelFx2, SetParam } from '@quavella/acp/project_management/commands/channelCommands'
import { GetProject, SetBpm, SetKey } from '@quavella/acp/project_management/commands/projectCommands'
import { AddAudioRegion, AddNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { type Command, program } from '@quavella/freedux/Command'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { MasterChannelId, TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { channelParamPathPan, channelParamPathVolume } from '@quavella/qproject/channels/MixerChannelState'
import { Ancestor } from '@quavella/qproject/content/Ancestor'
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { NoteData } from '@quavella/qproject/content/NoteData'
import type { Preset } from '@quavella/qproject/presets/Preset'
import { plainAudioRegion, plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { Preset1, readPresetRecord } from '@quavella/qv_api_client/catalogues/Preset1'
import type { LoopRow } from '@quavella/qv_api_client/contract/catalogue'
import { describePublished } from '@quavella/service/catalogue/Presets'
import type { SeedPreset } from '@quavella/service/catalogue/Seed'
import { findPreset } from '../presets/findPreset.ts'
import * as song from './composition.ts'
import { master, type Sound } from './mix.ts'

interface Parts {
  readonly presets: readonly SeedPreset[]
  readonly guitar: BufferAudioBlob
  /**
   * Has to be fitted to the song's tempo already, because its length in seconds is worked out
   * below from the loop's beats at that tempo.
   */
  readonly vowels: BufferAudioBlob
  readonly loop: LoopRow
}

const { beatsOfBar } = song
/**
 * 100 beats a minute give 100 / 60, about 1.667. Dividing beats by this gives seconds: 16 beats
 * last 9.6 s.
 */
const beatsPerSecond = song.tempo / 60

/** The same each time, so that making the song anew changes only what is new. */
const idOf = (...names: readonly (string | number)[]): string =>
  createHash('sha256')
    .update([song.title, ...names].join('/'))
    .digest('hex')
    .replace(/^(.{8})(.{4})(.{3})(.{3})(.{12}).*/, '$1-$2-4$3-8$4-$5')

/** What the app would do to make the song, and the content that it would send to the service. */
export function arrangeSong({ presets, guitar, vowels, loop: [loopId, loopName, , , , loopBeats] }: Parts) {
  const notes: NoteData[] = []
  // The id is made from the title and the word alone, not from the sound, so a take that sounds
  // different keeps its id. A new title changes every id of the song.
  const take = new AudioData({ id: idOf('take'), blob: guitar })
  const ancestor = new Ancestor({ loopId, shouldNotStretch: false, stretchBpm: song.tempo })
  const round = new AudioData({ id: idOf('loop'), blob: vowels, ancestor })

  const steps: Command<unknown>[] = [
    new SetBpm({ newBpm: song.tempo }),
    new SetKey({ newKey: MusicKey.getByShortName(song.key) }),
  ]
  for (const player of song.players) {
    const type = player.isDrums ? TrackType.drums : TrackType.keyboard
    steps.push(...addTrack(player, type, presets))
    // A section without a window plays its notes once, as the window is then its whole length. The
    // drums' verse has length 7 and window 2: the region covers 28 beats, while its data ends at
    // beat 8 and starts over.
    for (const { name, start, length, window = length, notes: written } of player.sections) {
      const blob = NoteBlob.fromJson({ ...written })
      const noteData = new NoteData({ id: idOf(player.name, start, 'notes'), blob })
      notes.push(noteData)
      // The region's id comes from the player's name and the starting bar, so two sections of one
      // player must not start in the same bar. The plain fields are spread first so that those
      // below win over them.
      steps.push(
        new AddNoteRegion({
          ...plainRegion,
          trackId: idOf(player.name),
          regionId: idOf(player.name, start),
          name,
          noteData,
          startBeat: start * beatsOfBar,
          length: length * beatsOfBar,
          dataStartBeat: 0,
          dataEndBeat: window * beatsOfBar,
        }),
      )
    }
  }

  // The one track that is given an index; the others leave it undefined.
  steps.push(...addTrack(song.guitar, TrackType.guitar, presets, 2))
  for (const { name, from, start, length, fadeOutBeats = 0.05 } of song.guitar.cuts) {
    // The place in the song is counted in beats, but the place in the recording in seconds. The
    // strummed cut runs from bar 4 to bar 12 of the recording, that is beats 16 to 48, or 9.6 s to
    // 28.8 s.
    steps.push(
      new AddAudioRegion({
        ...plainAudioRegion,
        trackId: idOf(song.guitar.name),
        regionId: idOf(song.guitar.name, start),
        name,
        data: take,
        startBeat: start * beatsOfBar,
        length: length * beatsOfBar,
        dataStart: (from * beatsOfBar) / beatsPerSecond,
        dataEnd: ((from + length) * beatsOfBar) / beatsPerSecond,
        // A string that is cut off would click.
        fadeInBeats: 0.01,
        fadeOutBeats,
      }),
    )
  }

  steps.push(...addTrack(song.vowels, TrackType.loop, presets))
  for (const { start, end, fadeInBeats } of song.vowels.places) {
    // Each place starts the loop from its beginning and names the same recording, so the sound is
    // kept only once however often it is used.
    steps.push(
      new AddAudioRegion({
        ...plainAudioRegion,
        trackId: idOf(song.vowels.name),
        regionId: idOf(song.vowels.name, start),
        name: loopName,
        data: round,
        startBeat: start * beatsOfBar,
        length: (end - start) * beatsOfBar,
        dataStart: 0,
        dataEnd: loopBeats / beatsPerSecond,
        fadeInBeats,
      }),
    )
  }
  for (const [index, effect] of master.entries()) {
    const fxInfo = FxInfo.fromJson({ ...effect, id: idOf('master', index) })
    steps.push(new AddChannelFx2({ fxInfo, index, channelId: new MasterChannelId() }))
  }
  // Reading the project must stay the last step: its result becomes the value of the whole
  // command, which the caller renders as the mix.
  const command = program(function* () {
    for (const step of steps) yield* step
    return yield* new GetProject()
  })
  return { command, notes, recordings: [take, round] }
}

/**
 * Both settings address the channel through the id that the new track is given, so they have to
 * come after the track itself. A sound without a pan gets 0.5.
 */
function addTrack(sound: Sound, type: TrackType, presets: readonly SeedPreset[], index?: number) {
  const { name, volume, pan = 0.5 } = sound
  const color = Track.getPredefinedColorForIndex(sound.color)
  const trackId = idOf(name)
  const channelId = new TrackChannelId(trackId)
  return [
    new AddTrack(name, readPreset(adapt(presets, sound), trackId), type, { trackId, color, index }),
    new SetParam({ channelId, trackId: undefined, path: channelParamPathVolume, value: volume }),
    new SetParam({ channelId, trackId: undefined, path: channelParamPathPan, value: pan }),
  ]
}

/**
 * Controls are laid over the preset's own engine parameters, so those that aren't named stay as
 * they were. The effects instead replace the preset's whole list, and an empty list leaves none.
 * The shared preset itself isn't changed.
 */
function adapt(presets: readonly SeedPreset[], { preset: name, controls, effects }: Sound): SeedPreset {
  const preset = findPreset(presets, name)
  return {
    ...preset,
    ...(controls && { engineParams: { ...preset.engineParams, ...controls } }),
    channelParams: { ...preset.channelParams, fx: [...effects] },
  }
}

/** As the app has it from the catalogue, with effects of its own. */
function readPreset(preset: SeedPreset, effectIdPrefix: string): Preset {
  // The round trip through JSON leaves what a reply over the network could carry: undefined fields
  // vanish and nothing is shared with the seed's objects.
  const answered = JSON.parse(JSON.stringify(describePublished(preset)))
  const converted = toPreset(new Preset1(readPresetRecord(answered)), effectIdPrefix)
  if (!converted) throw new Error(`The app can't read the preset ${preset.name}`)
  return converted
}
