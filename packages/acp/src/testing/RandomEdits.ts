/*
 * Draws random commands from the example forms of the journal and performs them on a store. A form
 * is picked to suit the project as it stands, its members are drawn anew by name or by type, the
 * result is unmarshalled into a command, and content made for it gets a blob. Chance comes in
 * through the one function given to the constructor, so the same numbers on the same project lead
 * to the same edits. A running number makes the ids, and also tells new content from old.
 */
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import { type Command, program } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { Pitch } from '@quavella/qpitch/Pitch'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Note } from '@quavella/qproject/content/Note'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { type Transcript, TranscriptBlob, WordInfo } from '@quavella/qproject/content/Transcript'
import type { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import type { Track } from '@quavella/qproject/tracks/Track'
import { encodeJson, isObject, type Json, type JsonObject } from '@quavella/qutils/json'
import { ignored } from '@quavella/qutils/promises'
import type { FxDefinition } from '../fx_registry/FxDefinition.ts'
import { allFxDefinitions } from '../fx_registry/FxDefinitionsState.ts'
import { toFxInfo } from '../fx_registry/FxStateUtil.ts'
import { Redo, Undo } from '../history/historyCommands.ts'
import {
  AddAudioRegion,
  AddNoteRegion,
  SetRegionData,
} from '../project_management/commands/regionCommands.ts'
import { audioShape } from '../project_management/journalCodecs.ts'
import { ProjectManagementSlice } from '../project_management/ProjectManagementSlice.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { writeProject } from '../project_management/stored/writeProject.ts'
import { contentForms as forms } from './journalForms.ts'
import './quietLog.ts'

const marshaller = new CombinedMarshaller(new ProjectManagementSlice().marshallers)

/** All audio is alike: two pieces with one id never are of different lengths. */
const audio = BufferAudioBlob.create(1500, 1, 1000)

/** Members that stay as they are. */
const fixed = ['type', 'v', 'version', 'dataFormat']
/**
 * `url` turns the undefined entry into null, as JSON has no undefined.
 */
const patches = ['Warm.s78', 'Deep.808', 'https://example.org/instrument/grand-piano/piano.s1', undefined]

const formsOf = (types: RegExp) => forms.filter(({ type }) => types.test(type as string))
const trackForms = formsOf(/^AddTrack$/)
/**
 * Holds the same objects as `forms`, not copies: `edit` finds out with `includes` whether a form
 * makes a region.
 */
const regionForms = formsOf(/^Add\w+Region$/)

/** Content that is there already. */
interface Known {
  readonly id: string
  readonly serverId?: string | undefined
}

/** Where an edit takes place. */
interface Place {
  readonly project: Project
  readonly userId: number
  /**
   * Undefined when no track fits the form, as in an empty project; ids are then new ones and the
   * channel is the master.
   */
  readonly track: Track | undefined
  readonly region: Region | undefined
}

/**
 * What somebody might do next to a project: every command that stands in journals, with numbers that no screen
 * would send, on things that are there, or were.
 */
export class RandomEdits {
  /**
   * Gives a whole number from 0 up to, but without, `end`. It is also called with 0, when `pick`
   * gets an empty list.
   */
  private readonly random: (end: number) => number
  /**
   * Shared by `newId` and `newContentId`, so a later id has a higher number whichever of them made
   * it. A second instance starts at 1 again and would repeat these ids.
   */
  private lastId = 0

  constructor(random: (end: number) => number) {
    this.random = random
  }

  /** Edits as a finger does: perhaps with a preview, even of something else. What can't be done leaves nothing behind. */
  async perform(store: BaseStore, userId: number): Promise<void> {
    // Reads the project at the time of the call, so the edit after a preview is drawn from what
    // the preview has left.
    const edit = () => this.next(store.get(ProjectState).project, userId)
    if (this.random(4) === 0) await ignored(store.perform(edit()))
    await ignored(store.perform(edit(), 'persist', 'Edit'))
  }

  /** Ends the preview that may be left, with an edit that can always be done. */
  async finish(store: BaseStore): Promise<void> {
    // Adding a part needs nothing that the project may lack, just an id that is not taken. A
    // failure here reaches the caller.
    const [form] = formsOf(/^AddPart$/) as [JsonObject]
    const commands = marshaller.unmarshal([{ ...form, partId: this.newId() }]) as [Command<unknown>]
    await store.perform(commands[0], 'persist', 'Edit')
  }

  private next(project: Project, userId: number): Command<unknown> {
    // Undo and redo come up once in 16 calls each.
    if (this.random(8) === 0) return this.flag() ? new Undo() : new Redo()
    // Both are drawn from the same project before either is performed: the second may name a
    // region that the first removes.
    const [one, other] = [this.edit(project, userId), this.edit(project, userId)]
    // Seven in eight go out alone. The pair is left with 1/8 of 7/8, about 11 calls in 100, and
    // counts as one command.
    if (this.random(8) > 0) return one
    // The second part may have lost what it needs when others replay it.
    return program(function* () {
      yield* one
      yield* other
    })
  }

  /**
   * An empty list gives undefined. Callers that cast the result away from undefined must pass a
   * list with something in it.
   */
  pick<Item>(items: readonly Item[]): Item | undefined {
    return items[this.random(items.length)]
  }

  private edit(project: Project, userId: number): Command<unknown> {
    // Few tracks, so that people get into each other's way.
    const needsTrack = project.tracks.size < 3 + this.random(6)
    // The limit is drawn anew for each edit, from 3 to 8. With 2 tracks another one is certain;
    // with 5 it comes in three of six cases, for the limits 6, 7 and 8; with 8 it takes an
    // AddTrack drawn from the whole list. Otherwise one edit in four is kept for new regions.
    const kinds = needsTrack ? trackForms : this.random(4) === 0 ? regionForms : forms
    const form = this.pick(kinds) as JsonObject
    const tracks = project.tracks.values.filter(fits(form))
    const region = this.pick(tracks.flatMap(({ regions }) => regions))
    // Three times in four this is the track that holds the region. Else it may be another one that
    // fits, so that commands also name a track and a region that do not belong together.
    const track = (this.random(4) > 0 && region && project.trackForRegion(region.id)) || this.pick(tracks)
    const place = { project, userId, track, region }
    // Read before this edit hands out ids: content with a higher number was made for this edit.
    const newest = this.lastId
    // Nobody makes a second region under the id of another one.
    const made = regionForms.includes(form) && { regionId: this.newId() }
    // `made` is spread last, to replace the region id that `vary` may have taken from the project.
    // For other forms it is false, which spreads to nothing.
    const [command] = marshaller.unmarshal([{ ...this.vary(form, place), ...made }]) as [Command<unknown>]
    // One time in nine even the author starts without the content.
    return this.random(9) > 0 ? withContent(command, newest) : command
  }

  /**
   * Keeps the names of the members and draws their values; `value` comes back here for nested
   * objects.
   */
  private vary(form: JsonObject, place: Place): JsonObject {
    return Object.fromEntries(
      Object.entries(form).map(([name, example]) => [name, this.value(name, example, place)]),
    )
  }

  private value(name: string, example: Json, place: Place): Json {
    // The name goes before the type, at any depth: an `index` is drawn by its own rule and not as
    // just some number.
    const known = this.values[name]
    if (known) return known(place, example)
    if (typeof example === 'number') return this.number()
    if (typeof example === 'boolean') return this.flag()
    if (Array.isArray(example)) {
      // The list keeps its length, and plain elements stay as they are.
      return example.map((element) => (isObject(element) ? this.vary(element, place) : element))
    }
    // Text and null that no rule covers stay as in the example.
    return isObject(example) ? this.vary(example, place) : example
  }

  /** Of members that not just any value of their type fits. */
  private readonly values: Readonly<Record<string, (place: Place, example: Json) => Json>> = {
    ...Object.fromEntries(fixed.map((name) => [name, (_: Place, example: Json) => example])),

    trackId: ({ track }) => track?.id ?? this.newId(),
    // One time in nine, or without a region, the id belongs to nothing in the project. For forms
    // that make a region `edit` replaces it.
    regionId: ({ region }) => (this.random(9) > 0 && region?.id) || this.newId(),
    // Up to three ids, possibly the same one twice or from different tracks; what could not be
    // picked is left out.
    regionIds: ({ project, track, region }) =>
      [region, this.pick(track?.regions ?? []), this.pick(project.trackRegions)].flatMap(
        (some) => some?.id ?? [],
      ),
    known: ({ track }) => track?.regions.filter(() => this.flag()).map(({ id }) => id) ?? [],
    data: (place, example) => this.content(place.region?.data, example),
    noteData: (place, example) => this.content(place.region?.data, example),
    videoData: (place, example) => this.content(place.region?.data, example),
    transcript: ({ region }, example) =>
      this.content(region instanceof AudioRegion ? region.transcript : undefined, example),
    dataId: ({ region }) => (region instanceof AudioRegion && region.transcript?.id) || this.newContentId(),
    newDataUuid: () => this.newContentId(),
    userId: ({ userId }) => `${userId}`,
    // The new id keeps the list from being empty, which the cast relies on, and names a part that
    // does not exist: with two parts, one time in three.
    partId: ({ project }) => this.pick([...project.parts.keys, this.newId()]) as string,
    trackGroupId: ({ project }) => this.pick([...project.trackGroups.keys, this.newId()]) as string,

    channelId: (place) => this.channel(place),
    fromChannelId: (place) => this.channel(place),
    toChannelId: (place) => this.channel(place),
    fxId: (place) => this.effectId(place),
    fromFxId: (place) => this.effectId(place),
    toFxId: (place) => this.effectId(place),
    newFxId: () => this.newId(),
    fxInfo: () => this.effect(),
    fx: () => [this.effect(), this.effect()],
    fxName: () => (this.pick(allFxDefinitions) as FxDefinition).id,
    path: (place) => this.path(place),
    paramPath: (place) => this.path(place),
    quickControls: (place) => [{ name: 'Tone', selector: this.path(place) }],
    url: () => this.pick(patches) ?? null,
    // A null in the example stays null, here and in the other rules with `example &&`.
    engineId: (_, example) => example && (this.pick(['sampler1', 'bass808']) as string),
    instrumentData: (_, example) => example && this.keyMap(),

    typeCode: () => this.pick(['k', 'd', 't', 'v', 'p', 'r', 'f', 'i']) as string,
    color: (_, example) => example && (this.pick(['', 'predefined:3', '#123456']) as string),
    newKey: () => this.pick(['Am', 'F#', '']) as string,
    timeSignature: () => this.pick(['3/4', '4/4', '7/8']) as string,
    // Usually from 40 to about 197.8 (2999 / 19 + 40). One time in nine it is just some number,
    // which can be zero or negative.
    newBpm: () => (this.random(9) === 0 ? this.number() : 40 + this.random(3000) / 19),
    newPickup: () => this.random(5),
    trackDelta: () => this.random(3) - 1,
    // From 0 to 3 whatever the length of the list it points into, so it may lie past the end.
    index: (_, example) => (example === null && this.flag() ? null : this.random(4)),
    value: (_, example) => this.perhaps(example),
    deltaValue: (_, example) => this.perhaps(example),
    clampedDeltaValue: (_, example) => this.perhaps(example),
    projectData: ({ project }) => encodeJson(writeProject(project)),
  }

  /** What a region has already, or something new. */
  private content(present: Known | undefined, example: Json): Json {
    if (!isObject(example)) return example
    // One time in three the region's own content comes again, if it has some.
    const known = this.random(3) === 0 ? present : undefined
    // Known content keeps both its ids. New content gets a fresh client id, and a server id one
    // time in three; otherwise null stands for the missing one.
    return {
      ...example,
      clientId: known?.id ?? this.newContentId(),
      serverId: (known ? known.serverId : this.pick([undefined, undefined, this.newId()])) ?? null,
      ...('blob' in example && { blob: audioShape.write(audio) }),
    }
  }

  /**
   * Null is a possible value just where the example has it, and then half of the time.
   */
  private perhaps(example: Json): Json {
    return example === null && this.flag() ? null : this.number()
  }

  private channel({ track }: Place): Json {
    // The master stands in whenever there is no track, and one time in four besides.
    return this.random(4) > 0 && track ? { type: 'track', id: track.id } : { type: 'master', id: null }
  }

  private effectId({ track }: Place): string {
    return this.pick(track?.mixerChannelState.inserts ?? [])?.id ?? this.newId()
  }

  /** Beats, seconds or levels: often nothing, sometimes less, and with parts that no finite binary number has. */
  private number(): number {
    const value = this.random(2000) / 30
    // For a draw of 1000 the value is 33.33…, and the choice lies between that, 3.33…, -3.33… and
    // 0. The range is from about -6.7 to 66.6.
    return this.pick([value, value, value / 10, value / 10, -value / 10, 0]) as number
  }

  private newId(): string {
    return `id${++this.lastId}`
  }

  private newContentId(): string {
    // Has the shape of a UUID, with the running number in the last twelve digits, where `numberOf`
    // reads it: 7 ends in 000000000007.
    return `00000000-0000-4000-8000-${`${++this.lastId}`.padStart(12, '0')}`
  }

  private flag(): boolean {
    return this.random(2) === 0
  }

  /** Perhaps with some controls alone: others may know more of them. */
  private effect(): JsonObject {
    const definition = this.pick(allFxDefinitions) as FxDefinition
    const effect = toFxInfo(definition, this.newId())
    return effect.copy({ params: effect.params.filter(() => this.random(4) > 0) }).toJson()
  }

  /** The key map of a sampler, whole or only what changed. */
  private keyMap(): string {
    const samples = ['a', 'b'].map((name) => ({ name, file: name, volume: `${-this.number()}` }))
    const zones = [{ key: '*', sample: 'a' }]
    // The second form names the first sample by its index, 0, and says nothing of the other sample
    // or the zones.
    return encodeJson(
      this.flag()
        ? { keymap: { version: 'qv3', samples, zones } }
        : { keymap_delta: { samples: { 0: samples[0] as JsonObject } } },
    )
  }

  private path({ track }: Place): string {
    const effect = this.pick(track?.mixerChannelState.inserts ?? [])
    const control = this.pick(effect?.params.keys ?? [])
    const parameter = this.pick(track?.softwareInstrumentState?.paramStates.keys ?? [])
    const ofEffect = effect && control !== undefined ? `fxid.${effect.id}.${control}` : undefined
    const ofChannel = ['volume', 'pan', 'send0', 'preGain'].map((name) => `channelparam.${name}`)
    // Half of the time an effect or instrument parameter is tried. If the track has none, the pick
    // is undefined and a channel parameter takes its place.
    return (this.flag() && this.pick([ofEffect, parameter])) || (this.pick(ofChannel) as string)
  }
}

/** Whether the command that the form stands for may concern the track. */
function fits({ type }: JsonObject) {
  // AddNoteRegion gives the kind "Note" and so wants a track of "NoteBased" data. Types that do
  // not match leave `kind` undefined and suit each track, except AddTrack: it gets no track, and a
  // `trackId` in its form becomes a new one.
  const [, kind] = /^(?:Add|Remove)(Audio|Note|Video)Region$/.exec(type as string) ?? []
  return (track: Track) => type !== 'AddTrack' && (!kind || track.type.dataType === `${kind}Based`)
}

/** For its author what is new, with a higher number than `newest`, is there from the start; others have to load it. */
function withContent(command: Command<unknown>, newest: number): Command<unknown> {
  // With `newest` at 41, content numbered 43 gets its blob, while content 17, taken over from a
  // region, stays as it was read.
  const fill = <Content extends AudioData | NoteData | Transcript>(content: Content): Content =>
    numberOf(content) > newest ? withBlob(content) : content
  if (command instanceof AddNoteRegion) {
    return new AddNoteRegion({ ...command, noteData: fill(command.noteData) })
  }
  if (command instanceof AddAudioRegion) {
    const { data, transcript } = command
    return new AddAudioRegion({ ...command, data: fill(data), transcript: transcript && fill(transcript) })
  }
  // Commands of other types pass as they were read.
  return command instanceof SetRegionData
    ? new SetRegionData({ ...command, data: fill(command.data) })
    : command
}

/**
 * An id that does not end in digits gives NaN, which is not greater than `newest`, so `fill`
 * leaves such content alone.
 */
const numberOf = ({ id }: { readonly id: string }): number => Number(id.slice(-12))

/**
 * This signature gives callers back the type they passed in, which the union below would lose.
 */
function withBlob<Content extends AudioData | NoteData | Transcript>(content: Content): Content
function withBlob(content: AudioData | NoteData | Transcript) {
  if (content instanceof AudioData) return content.copy({ ancestor: undefined, blob: audio })
  // Derived from the id alone, so that whoever fills in the same content gets the same notes or
  // words. Number 43 starts at 1.43; numbers a thousand apart start alike.
  const start = (numberOf(content) % 1000) / 30
  if (content instanceof NoteData) {
    return content.copy({ blob: NoteBlob.of([new Note({ beat: start, pitch: Pitch.C3, velocity: 1 })]) })
  }
  // The id serves as the word, which keeps transcripts apart even where their times agree.
  const word = new WordInfo({ word: content.id, start, end: start + 1 })
  return content.copy({ transcriptBlob: TranscriptBlob.of([word]) })
}
