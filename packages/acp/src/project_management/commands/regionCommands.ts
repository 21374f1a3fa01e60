/*
 * Defines the journaled commands that add, remove and edit regions, and the interpreter that
 * applies them to the project. A command class pairs a journal name with a table of field codecs,
 * and `regionInterpreter` ties that class to a handler. Handlers wrapped by `edit`, `editRegion`
 * or `editSelection` return a changed project or changed regions, while those built by `adding`
 * write through the run, because they also yield the region. The lookups written here throw before
 * anything is written, so a command they refuse leaves the project as it was.
 */
import { Interpreter, type Run } from '@quavella/freedux/Interpreter'
import { journaled, yields } from '@quavella/freedux/journaled'
import { AudioData } from '@quavella/qproject/content/AudioData'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import { Transcript } from '@quavella/qproject/content/Transcript'
import type { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { MediaRegion } from '@quavella/qproject/regions/MediaRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region, RegionFields } from '@quavella/qproject/regions/Region'
import {
  type RegionMetadataType,
  readRegionMetadata,
  regionMetadataAs,
} from '@quavella/qproject/regions/RegionMetadata'
import { mediaFields, noteFields } from '@quavella/qproject/regions/regionFields'
import { VideoRegion } from '@quavella/qproject/regions/VideoRegion'
import type { Track } from '@quavella/qproject/tracks/Track'
import type { ITempo } from '@quavella/qtime/ITempo'
import { flag, type Members, number, optional, text } from '@quavella/qutils/codecs'
import { isUuidOfText } from '@quavella/qutils/uuidOf'
import { edit, editRegion, editSelection, type RegionRef } from '../editing.ts'
import { audioData, ids, model, noteData, transcript, videoData } from '../journalCodecs.ts'
import { ProjectState } from '../ProjectState.ts'

/**
 * Spread into the tables of commands that address one region by its track and its own id. Handlers
 * read the two keys as a `RegionRef`, so renaming one here breaks `findRegion`, `takeFields` and
 * `adding` alike.
 */
const oneRegion = { trackId: text, regionId: text }
const regionMetadata = regionMetadataAs('regionMetadata')

/** The regions of new entries are taken as they are, without a look at their limits. */
export class AddAudioRegion extends journaled(
  'AddAudioRegion',
  { ...oneRegion, ...mediaFields, regionMetadata, data: audioData, transcript: optional(transcript) },
  yields<AudioRegion>(),
) {}
/**
 * These fields already bear the names that the `NoteRegion` constructor is given, so the handler
 * passes them on whole; `AddAudioRegion` must first turn `data` into `audioData`.
 */
export class AddNoteRegion extends journaled(
  'AddNoteRegion',
  { ...oneRegion, ...noteFields, noteData, regionMetadata },
  yields<NoteRegion>(),
) {}
export class AddVideoRegion extends journaled(
  'AddVideoRegion',
  { ...oneRegion, ...mediaFields, regionMetadata, videoData },
  yields<VideoRegion>(),
) {}
export class RemoveAudioRegion extends journaled('RemoveAudioRegion', oneRegion) {}
/**
 * Carries no track: the handler asks the project which track holds the region, and throws when
 * none does.
 */
export class RemoveNoteRegion extends journaled('RemoveNoteRegion', { regionId: text }) {}

/**
 * The key of the field doubles as the region's property name, here and in the length, name and
 * fade commands, because `takeFields` passes it on unchanged. Their handler applies no limit to
 * the value itself.
 */
export class SetRegionStartBeat extends journaled('SetRegionStartBeat', {
  ...oneRegion,
  startBeat: number,
}) {}
export class SetRegionLength extends journaled('SetRegionLength', { ...oneRegion, length: number }) {}
export class SetRegionName extends journaled('SetRegionName', { ...oneRegion, name: text }) {}
export class SetRegionFadeInBeats extends journaled('SetRegionFadeInBeats', {
  ...oneRegion,
  fadeInBeats: number,
}) {}
export class SetRegionFadeOutBeats extends journaled('SetRegionFadeOutBeats', {
  ...oneRegion,
  fadeOutBeats: number,
}) {}
/**
 * The four data bounds belong to one family of regions each: `dataStart` and `dataEnd` to media
 * regions, `dataStartBeat` and `dataEndBeat` to note regions. The handlers check the class first
 * and throw for the other family.
 */
export class SetRegionDataStart extends journaled('SetRegionDataStart', {
  ...oneRegion,
  dataStart: number,
}) {}
export class SetRegionDataEnd extends journaled('SetRegionDataEnd', { ...oneRegion, dataEnd: number }) {}
export class SetRegionDataStartBeat extends journaled('SetRegionDataStartBeat', {
  ...oneRegion,
  dataStartBeat: number,
}) {}
export class SetRegionDataEndBeat extends journaled('SetRegionDataEndBeat', {
  ...oneRegion,
  dataEndBeat: number,
}) {}
export class SetRegionMetadata extends journaled('SetRegionMetadata', {
  ...oneRegion,
  metadata: model(readRegionMetadata),
}) {}
export class RemoveRegionMetadata extends journaled('RemoveRegionMetadata', {
  ...oneRegion,
  /** A name that is no type removes nothing. */
  regionMetadataType: text,
}) {}
export class ClearRegionMetadata extends journaled('ClearRegionMetadata', oneRegion) {}

/** Mutes regions on any track, or lets them sound. */
export class SetRegionMute extends journaled('SetRegionMute', { regionIds: ids, muted: flag }) {}

/**
 * Holds content of either kind in one field. The kind is told by class when writing and by the
 * `dataType` member when reading, so both directions must agree on the word 'note'.
 */
const noteOrAudioData: Members<NoteData | AudioData> = {
  toMembers: (data) =>
    data instanceof AudioData
      ? { data: audioData.write(data), dataType: 'audio' }
      : { data: noteData.write(data), dataType: 'note' },
  // Whatever is not marked 'note' is read as audio, a form without `dataType` included.
  fromMembers: ({ data, dataType }) => (dataType === 'note' ? noteData : audioData).read(data),
}

/** Puts other content into a region, perhaps only when the region still has the content with that id. */
export class SetRegionData extends journaled('SetRegionData', {
  ...oneRegion,
  ignoreOnClientIdMismatch: flag,
  data: noteOrAudioData,
}) {}

/** The words, or only the id under which they can be loaded. */
type TranscriptSource = { readonly transcript: Transcript } | { readonly dataId: string } | undefined

/**
 * No source is written as no members at all and comes back as undefined, which `setTranscript`
 * takes as nothing to do.
 */
const transcriptSource: Members<TranscriptSource> = {
  toMembers(source) {
    if (!source) return {}
    // The two shapes are told apart by their key, not by a tag; a source that had both would be
    // written as its id alone.
    return 'dataId' in source
      ? { dataId: source.dataId }
      : { transcript: transcript.write(source.transcript) }
  },
  fromMembers(form) {
    const words = optional(transcript).read(form.transcript)
    const dataId = optional(text).read(form.dataId)
    // When a form holds both, the words win over the id, since they need no loading.
    if (words) return { transcript: words }
    return dataId === undefined ? undefined : { dataId }
  },
}

export class SetRegionTranscript extends journaled('SetRegionTranscript', {
  ...oneRegion,
  ignoreOnClientIdMismatch: flag,
  source: transcriptSource,
}) {}

/** For commands whose other fields bear the names of the region's own. */
const takeFields = editRegion((region, { trackId, regionId, ...fields }: RegionRef & Partial<RegionFields>) =>
  region.set(fields),
)

export const regionInterpreter = new Interpreter(ProjectState.projectLens)
  .on(
    AddAudioRegion,
    adding(
      'isAudio',
      'Not an audio track!',
      ({ data, ...fields }) => new AudioRegion({ ...fields, audioData: data }),
    ),
  )
  .on(
    AddNoteRegion,
    adding('isNote', 'Not a note track.', (fields) => new NoteRegion(fields)),
  )
  .on(
    AddVideoRegion,
    adding('isVideo', 'Not a video track!', (fields) => new VideoRegion(fields)),
  )
  .on(
    RemoveAudioRegion,
    edit((project, { trackId, regionId }) => {
      // The track is checked before the region is looked for, so a track of another kind throws
      // even when the region is already gone.
      const track = trackThat('isAudio', project, trackId, 'Not an audio track!')
      return removeRegion(project, track, regionId)
    }),
  )
  .on(
    RemoveNoteRegion,
    edit((project, { regionId }) => {
      // The command has no track id to check against, so the kind of the track that was found must
      // be tested: without this, the command could remove an audio or video region.
      const track = project.trackForRegion(regionId)
      if (!track) throw new TypeError(`Track not found for ${regionId}`)
      if (!track.isNote) throw new TypeError('Not a note track!')
      return removeRegion(project, track, regionId)
    }),
  )
  .on(SetRegionStartBeat, takeFields)
  .on(SetRegionLength, takeFields)
  .on(SetRegionName, takeFields)
  .on(SetRegionFadeInBeats, takeFields)
  .on(SetRegionFadeOutBeats, takeFields)
  .on(
    SetRegionDataStart,
    editRegion((region, { dataStart }) => asMedia(region, 'data start').set({ dataStart })),
  )
  .on(
    SetRegionDataEnd,
    editRegion((region, { dataEnd }) => asMedia(region, 'data end').set({ dataEnd })),
  )
  .on(
    SetRegionDataStartBeat,
    editRegion((region, { dataStartBeat }) => asNotes(region, 'data start beat').set({ dataStartBeat })),
  )
  .on(
    SetRegionDataEndBeat,
    editRegion((region, { dataEndBeat }) => asNotes(region, 'data end beat').set({ dataEndBeat })),
  )
  .on(
    SetRegionMetadata,
    editRegion((region, { metadata }) => region.addRegionMetadata(metadata)),
  )
  .on(
    RemoveRegionMetadata,
    editRegion((region, { regionMetadataType }) =>
      region.removeRegionMetadata(regionMetadataType as RegionMetadataType),
    ),
  )
  .on(
    ClearRegionMetadata,
    editRegion((region) => region.set({ regionMetadata: [] })),
  )
  .on(
    SetRegionMute,
    editSelection((regions, { muted }) => regions.map((region) => region.set({ muted }))),
  )
  .on(
    SetRegionData,
    edit((project, command) => {
      const { data, ignoreOnClientIdMismatch } = command
      const [region, track] = findRegion(project, command, 'SetRegionData')
      // With the flag set, a region that holds content 'a' ignores a command that brings content
      // 'b', and takes one that brings another state of 'a'. Without the flag, 'b' replaces 'a'.
      if (ignoreOnClientIdMismatch && region.data.id !== data.id) return project
      // Every step returns a value that the next one needs: the region with its new data, the
      // track with that region, the project with that track.
      return project.modifyTrack(track.updateRegion(region.setData(data)))
    }),
  )
  .on(SetRegionTranscript, edit(setTranscript))

/**
 * Finds a track and insists on its kind, where `kind` names the boolean property to test. A
 * missing track and one of the wrong kind are refused with the same message.
 */
function trackThat(
  kind: 'isAudio' | 'isNote' | 'isVideo',
  project: Project,
  trackId: string,
  refusal: string,
): Track {
  const track = project.getTrack(trackId)
  if (!track?.[kind]) throw new TypeError(refusal)
  return track
}

/** A handler that puts a new region onto the command's track, and yields it. */
function adding<Command extends RegionRef, Kind extends Region>(
  kind: Parameters<typeof trackThat>[0],
  refusal: string,
  create: (fields: Omit<Command, keyof RegionRef> & { id: string; tempo: ITempo }) => Kind,
) {
  // The two ids are split off here: `trackId` serves for the lookup alone, and `regionId` reaches
  // `create` as `id`. What remains are the region's own fields.
  return ({ trackId, regionId, ...fields }: Command, run: Run<Project>): Kind => {
    const project = run.getSlice()
    const track = trackThat(kind, project, trackId, refusal)
    // Somebody else has made the very same region, and perhaps edited it since.
    const present = isUuidOfText(regionId) && project.maybeGetRegion(regionId)
    // The search covers the whole project, so the region counts as present on another track too.
    // It is yielded as it stands and nothing is written, which keeps later edits; ids that are not
    // made from text skip this check and go on to `updateRegion`.
    if (present) return present as Kind
    // The tempo is the project's at the time the command runs; it is not among the journaled
    // fields.
    const region = create({ ...fields, id: regionId, tempo: project.tempo })
    run.setSlice(project.modifyTrack(track.updateRegion(region)))
    return region
  }
}

const removeRegion = (project: Project, track: Track, regionId: string): Project => {
  // When the track gives nothing back, the same project object is returned, so that removing twice
  // does no harm.
  const without = track.removeRegion(regionId)
  return without ? project.modifyTrack(without) : project
}

/**
 * Narrows a region to the media family, or throws; `part` only serves the message.
 */
function asMedia(region: Region, part: string): MediaRegion {
  if (region instanceof MediaRegion) return region
  throw new TypeError(`Can't set ${part} of note region: ${region.id}`)
}

function asNotes(region: Region, part: string): NoteRegion {
  if (region instanceof NoteRegion) return region
  // Note regions have returned above, so whatever is not audio here is reported as video.
  const kind = region instanceof AudioRegion ? 'audio' : 'video'
  throw new TypeError(`Can't set ${part} of ${kind} region: ${region.id}`)
}

/**
 * Looks on the named track alone: a region that has since moved to another track is not found, and
 * that throws. The command's name is passed in for the message.
 */
function findRegion(project: Project, { trackId, regionId }: RegionRef, command: string): [Region, Track] {
  const track = project.getTrack(trackId)
  if (!track) throw new Error(`${command}: track ${trackId} not found`)
  const region = track.getRegion(regionId)
  if (!region) throw new Error(`${command}: region ${regionId} not found on track ${trackId}`)
  return [region, track]
}

/**
 * The lookup and the check of the region's class come before the source is looked at, so a command
 * without a source still throws for a missing or non-audio region.
 */
function setTranscript(project: Project, command: SetRegionTranscript): Project {
  const { trackId, regionId, source, ignoreOnClientIdMismatch } = command
  const [region, track] = findRegion(project, command, 'SetRegionTranscript')
  if (!(region instanceof AudioRegion)) {
    throw new TypeError(`Cannot set transcript for note region ${regionId} on ${trackId}`)
  }
  // Stays undefined for a source that has only a `dataId`, because there are no words yet whose id
  // could be compared.
  const given = source && 'transcript' in source ? source.transcript : undefined
  // With the flag set, words with id 'a' replace only a transcript that also has id 'a'. A bare
  // `dataId` then gets through only where the region has no transcript id either, as when it has
  // no transcript.
  if (!source || (ignoreOnClientIdMismatch && given?.id !== region.transcript?.id)) return project
  const words = 'dataId' in source ? Transcript.unloaded(source.dataId) : source.transcript
  return project.modifyTrack(track.updateRegion(region.set({ transcript: words })))
}
