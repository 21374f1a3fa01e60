/*
 * Defines the commands for tracks: adding, removing, ordering, naming, muting, soloing and
 * labelling them. Solo and mute exist twice, once in the mixer state that all share and once in
 * each user's local overrides, and separate commands edit the two. Edits that can change who is
 * soloed end with `preserveOtherChannelSoloed`, so that the other channels take note. Adding and
 * removing also tend what refers to a track by id: a new track is entered in the local overrides,
 * and a removed one is taken out of the track groups.
 */
import { Interpreter } from '@quavella/freedux/Interpreter'
import { journaled, yields } from '@quavella/freedux/journaled'
import type { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import type { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { readTrackMetadata, type TrackMetadataType } from '@quavella/qproject/tracks/TrackMetadata'
import { type Codec, flag, integer, type Members, named, optional, text } from '@quavella/qutils/codecs'
import { edit, editTrack, requireTrack } from '../editing.ts'
import { ids, model } from '../journalCodecs.ts'
import { ProjectState } from '../ProjectState.ts'
import { noLocalOverride } from './projectCommands.ts'

/**
 * A track type is stored as its code alone. Reading an unknown code throws instead of choosing
 * some default.
 */
const trackType: Codec<TrackType> = {
  write: ({ typeCode }) => typeCode,
  read(json) {
    const found = TrackType.getByCode(text.read(json))
    if (!found) throw new TypeError(`Not a track type: ${json}`)
    return found
  },
}

/** Adds the bare track; `AddTrack` also gives it its sound. */
export class AddTrackRaw extends journaled(
  'AddTrack',
  {
    trackId: text,
    name: text,
    color: optional(text),
    index: optional(integer),
    userInitiated: flag,
    newType: named('typeCode', trackType),
    transcriptVisible: flag,
  },
  yields<Track>(),
) {}
/** Older entries lack it. */
const known: Members<ReadonlySet<string> | undefined> = {
  // An undefined set writes no member, so a new command without it has the same form as an older
  // entry.
  toMembers: (set) => (set ? { known: ids.write(set) } : {}),
  fromMembers: (form) => optional(ids).read(form.known),
}

/**
 * Yields the id, also when there was no such track. Who names the regions that they know on it, and what these hold,
 * removes nothing else: what others have put there meanwhile stays, and so does the track.
 */
export class RemoveTrack extends journaled('RemoveTrack', { trackId: text, known }, yields<string>()) {
  constructor(fields: { readonly trackId: string; readonly known?: ReadonlySet<string> | undefined }) {
    // The default comes first, so a set that the caller gives replaces it.
    super({ known: undefined, ...fields })
  }
}
export class MoveTrack extends journaled('MoveTrack', { trackId: text, index: integer }) {}
export class SetTrackName extends journaled('SetTrackName', { trackId: text, name: text }) {}
export class SetTrackColor extends journaled('SetTrackColor', { trackId: text, color: text }) {}
/**
 * The handler also ends the track's solo when it mutes. Unmuting leaves solo alone.
 */
export class SetTrackMute extends journaled('SetTrackMute', { mute: flag, trackId: text }) {}
export class SetTrackSolo extends journaled('SetTrackSolo', { solo: flag, trackId: text }) {}
/** Solo and mute of one user's private view. */
export class SetTrackMuteLocal extends journaled('SetTrackMuteLocal', {
  muteLocal: flag,
  trackId: text,
  userId: text,
}) {}
export class SetTrackSoloLocal extends journaled('SetTrackSoloLocal', {
  soloLocal: flag,
  trackId: text,
  userId: text,
}) {}
export class SetTrackFxBypassed extends journaled('SetTrackFxBypassed', {
  fxBypassed: flag,
  trackId: text,
}) {}
export class SetTrackTranscriptVisibility extends journaled('SetTrackTranscriptVisibility', {
  trackId: text,
  visible: flag,
}) {}
export class SetTrackMetadata extends journaled('SetTrackMetadata', {
  trackId: text,
  metadata: model(readTrackMetadata),
}) {}
export class RemoveTrackMetadata extends journaled('RemoveTrackMetadata', {
  trackId: text,
  /** A name that is no type removes nothing, on whatever track. */
  trackMetadataType: text,
}) {}
export class ClearTrackMetadata extends journaled('ClearTrackMetadata', { trackId: text }) {}

/** What is soloed is never muted, and the other way round. */
const mute = (muted: boolean) => (muted ? { muted, soloed: false } : { muted })
/**
 * Switching off touches its own flag only: `solo(false)` does not unmute, while `solo(true)`
 * clears mute.
 */
const solo = (soloed: boolean) => (soloed ? { soloed, muted: false } : { soloed })

type MixerChanges = Parameters<MixerChannelState['copy']>[0]

/**
 * The mixer state is copied with the changes and put into a copy of the track; fields that
 * `changes` does not name stay.
 */
const editMixer = (track: Track, changes: MixerChanges): Track =>
  track.copy({ mixerChannelState: track.mixerChannelState.copy(changes) })

export const trackInterpreter = new Interpreter(ProjectState.projectLens)
  .on(AddTrackRaw, (command, run) => {
    const { trackId } = command
    // `addTrack` throws for a reserved or taken id, and then nothing is written.
    run.modifySlice((project) => addTrack(project, command))
    // As it is before solo elsewhere has been noted on it.
    const track = run.getSlice().getTrack(trackId) as Track
    run.modifySlice((project) => project.preserveOtherChannelSoloed())
    return track
  })
  .on(RemoveTrack, (command, run) => {
    // The track may outlive this when it holds regions that the command does not know; the id is
    // yielded all the same.
    run.modifySlice((project) => removeTrack(project, command))
    return command.trackId
  })
  .on(
    MoveTrack,
    edit((project, { trackId, index }) => project.setTrackIndex(requireTrack(project, trackId), index)),
  )
  .on(
    SetTrackName,
    edit((project, { trackId, name }) => {
      const track = project.tracks.get(trackId)
      if (!track) throw new Error(`Track ${trackId} not found!`)
      return project.modifyTrack(track.copy({ nameExplicit: name }))
    }),
  )
  .on(
    SetTrackColor,
    editTrack((track, { color }) => track.copy({ color })),
  )
  .on(
    SetTrackMute,
    edit((project, { trackId, mute: muted }) => editShared(project, trackId, mute(muted))),
  )
  .on(
    SetTrackSolo,
    edit((project, { trackId, solo: soloed }) => editShared(project, trackId, solo(soloed))),
  )
  .on(
    SetTrackMuteLocal,
    edit((project, { trackId, userId, muteLocal }) => editLocal(project, trackId, userId, mute(muteLocal))),
  )
  .on(
    SetTrackSoloLocal,
    edit((project, { trackId, userId, soloLocal }) => editLocal(project, trackId, userId, solo(soloLocal))),
  )
  .on(
    SetTrackFxBypassed,
    editTrack((track, { fxBypassed }) => editMixer(track, { fxBypassed })),
  )
  .on(
    SetTrackTranscriptVisibility,
    editTrack((track, { visible }) => track.copy({ transcriptVisible: visible })),
  )
  .on(
    SetTrackMetadata,
    editTrack((track, { metadata }) => track.addTrackMetadata(metadata)),
  )
  .on(
    RemoveTrackMetadata,
    edit((project, { trackId, trackMetadataType: type }) =>
      isMetadataType(type)
        ? project.modifyTrack(requireTrack(project, trackId).removeTrackMetadata(type))
        : project,
    ),
  )
  .on(
    ClearTrackMetadata,
    editTrack((track) => track.copy({ trackMetadata: [] })),
  )

/** Removes a track with all that somebody sees on it. */
export const removeSeenTrack = ({ id: trackId, regions }: Track): RemoveTrack =>
  new RemoveTrack({ trackId, known: new Set(regions.flatMap(({ id, data }) => [id, data.id])) })

/**
 * Has three outcomes. If unknown regions remain, the track stays with just those: with regions r1
 * and r2 and r1 known, r2 stays on the track. If none remain, the track goes, along with its place
 * in any group. If there was no such track, the same clean-up runs without an error.
 */
function removeTrack(project: Project, command: RemoveTrack): Project {
  const { trackId } = command
  const track = project.tracks.get(trackId)
  const left = track && withoutKnown(track, command)
  // Returning here also keeps the track in its groups, which is right because it still exists.
  if (left && left.regions.length > 0) return project.modifyTrack(left)
  return withoutGroupMember(project.removeTrack(trackId).preserveOtherChannelSoloed(), trackId)
}

/** A region that was cut into parts still holds the same. */
export const withoutKnown = (track: Track, { known }: RemoveTrack): Track => {
  // Without a known set every region counts as seen, so the track ends up empty and is removed.
  // Otherwise either id is enough: two parts cut from a region with data 'd' have different region
  // ids, yet both match through 'd'.
  const seen = track.regions.filter(({ id, data }) => !known || known.has(id) || known.has(data.id))
  return track.removeRegions(new Set(seen.map(({ id }) => id)))
}

/**
 * Guards the cast from journaled text. A further metadata type must be added here too, or removing
 * it will silently do nothing.
 */
const isMetadataType = (name: string): name is TrackMetadataType =>
  name === 'DrumLaneLayout' || name === 'Unknown'

/**
 * Adds the track to the project and then to every user's overrides. Unlike adding a region with an
 * id made from text, adding a track that exists is an error.
 */
function addTrack(project: Project, command: AddTrackRaw): Project {
  const { trackId, newType, name, color, index, transcriptVisible } = command
  if (trackId === '__master__') throw new Error(`track id ${trackId} is reserved for the master track`)
  if (project.tracks.has(trackId)) throw new Error('track already exists')
  const added = project.addTrack(trackId, newType, name, { color, index, transcriptVisible })
  // The mixer state is read after the track has been added, as it does not exist before. Each
  // override without an entry for this id starts with that state; one that already has an entry
  // keeps it.
  const { mixerChannelState } = added.getTrack(trackId) as Track
  return added.copy({
    localOverrides: added.localOverrides.mapValues((override) =>
      override.trackOverrides.has(trackId)
        ? override
        : override.copy({ trackOverrides: override.trackOverrides.set(trackId, mixerChannelState) }),
    ),
  })
}

/**
 * Groups that do not list the track are passed through as the same objects.
 */
export const withoutGroupMember = (project: Project, trackId: string): Project =>
  project.copy({
    trackGroups: project.trackGroups.mapValues((group) =>
      group.trackIds.includes(trackId) ? group.removeTrackId(trackId) : group,
    ),
  })

/** Changes solo or mute for everybody. */
const editShared = (project: Project, trackId: string, changes: MixerChanges): Project =>
  project.modifyTrack(editMixer(requireTrack(project, trackId), changes)).preserveOtherChannelSoloed()

/** Changes the user's private view alone, and neither switches it on nor off. */
function editLocal(project: Project, trackId: string, userId: string, changes: MixerChanges): Project {
  // A user without an override gets one that starts from `noLocalOverride`.
  const override = project.localOverrides.get(userId) ?? noLocalOverride
  const track = project.getTrack(trackId)
  // The first private change starts from the shared mixer state, and later ones build on the
  // user's own copy. From then on the entry holds a whole mixer state, not just solo and mute.
  const state = override.trackOverrides.get(trackId) ?? track?.mixerChannelState
  // A missing track does not throw here, as it does in `editShared`; a leftover entry for it is
  // deleted instead.
  const trackOverrides =
    track && state
      ? override.trackOverrides.set(trackId, state.copy(changes))
      : override.trackOverrides.delete(trackId)
  const edited = project.copy({
    localOverrides: project.localOverrides.set(userId, override.copy({ trackOverrides })),
  })
  // Solo has to be worked out again only when a track was really edited.
  return track ? edited.preserveOtherChannelSoloed() : edited
}
