/*
 * Edits track groups and the named parts of a song, which the project keeps by id. Handlers that
 * return a group or part make it the command's result, while the plain edits just produce a new
 * project. Removing or changing something that doesn't exist throws, as does adding a group under
 * an id that is taken. The four commands that change a part share one handler, which relies on
 * their field names.
 */
import { Interpreter, type Run } from '@quavella/freedux/Interpreter'
import { journaled, yields } from '@quavella/freedux/journaled'
import { Part, type SongPartType } from '@quavella/qproject/project/Part'
import type { Project } from '@quavella/qproject/project/Project'
import { TrackGroup, trackGroupTypes } from '@quavella/qproject/project/TrackGroup'
import { type Members, number, oneOf, text } from '@quavella/qutils/codecs'
import { edit } from '../editing.ts'
import { ProjectState } from '../ProjectState.ts'
import { withoutGroupMember } from './trackCommands.ts'

/** A name that is missing, or that no type has, reads as "Other". */
const songPartType: Members<SongPartType> = {
  toMembers: (type) => ({ songPartType: text.write(type) }),
  // String turns a missing member into the text "undefined", so the lookup gets a text in either
  // case.
  fromMembers: (form) => Part.getSongPartTypeByName(String(form.songPartType)),
}
/**
 * Only writing differs: reading takes the type alone and passes over the colour. AddPart uses this
 * form, while SetPartType writes no colour.
 */
const colouredSongPartType: Members<SongPartType> = {
  ...songPartType,
  // Older clients expect a colour.
  toMembers: (type) => ({ color: 'qv-simply-red-set', ...songPartType.toMembers(type) }),
}

export class AddTrackGroup extends journaled(
  'AddTrackGroup',
  { trackGroupId: text, index: number, name: text, trackGroupType: oneOf(...trackGroupTypes) },
  yields<TrackGroup>(),
) {}
export class RemoveTrackGroup extends journaled('RemoveTrackGroup', { trackGroupId: text }) {}
export class AddTrackToTrackGroup extends journaled('AddTrackToTrackGroup', {
  trackGroupId: text,
  trackId: text,
}) {}
export class RemoveTrackFromTrackGroup extends journaled('RemoveTrackFromTrackGroup', {
  trackGroupId: text,
  trackId: text,
}) {}

export class AddPart extends journaled(
  'AddPart',
  { partId: text, name: text, startBeat: number, length: number, songPartType: colouredSongPartType },
  yields<Part>(),
) {}
export class RemovePart extends journaled('RemovePart', { partId: text }) {}
export class SetPartName extends journaled('SetPartName', { partId: text, name: text }, yields<Part>()) {}
export class SetPartType extends journaled('SetPartType', { partId: text, songPartType }, yields<Part>()) {}
export class SetPartStartBeat extends journaled(
  'SetPartStartBeat',
  { partId: text, startBeat: number },
  yields<Part>(),
) {}
export class SetPartLength extends journaled(
  'SetPartLength',
  { partId: text, length: number },
  yields<Part>(),
) {}

type PartChange = { readonly partId: string } & Parameters<Part['copy']>[0]

/** The part takes over the command's other fields, which bear its names. */
function changePart({ partId, ...changes }: PartChange, run: Run<Project>): Part {
  const part = run.getSlice().getPart(partId)
  if (!part) throw new Error('part not found')
  // With SetPartLength, for one, changes holds just length, so the copy keeps the name, start and
  // type of the part.
  return putPart(part.copy(changes), run)
}

function putPart(part: Part, run: Run<Project>): Part {
  // AddPart comes here with a part it has just made and changePart with one from the project, so
  // modifyPart has to serve for both.
  run.setSlice(run.getSlice().modifyPart(part))
  return part
}

export const groupAndPartInterpreter = new Interpreter(ProjectState.projectLens)
  .on(AddTrackGroup, ({ trackGroupId: id, index, name, trackGroupType: type }, run) => {
    if (run.getSlice().trackGroups.has(id)) throw new Error('track group already exists')
    const group = new TrackGroup({ id, index, name, type, trackIds: [] })
    run.modifySlice((project) => project.modifyTrackGroup(group))
    return group
  })
  .on(
    RemoveTrackGroup,
    edit((project, { trackGroupId }) => {
      if (!project.trackGroups.has(trackGroupId)) throw new Error('track group does not exists')
      return project.removeTrackGroup(trackGroupId)
    }),
  )
  .on(
    // A track is in one group at most.
    AddTrackToTrackGroup,
    edit((project, { trackGroupId, trackId }) => {
      // The track leaves its old group first, and the new group is then looked up in that result.
      // Looking it up in project would bring back the old member list when both are the same
      // group. If the group doesn't exist, the throw comes before a project is returned, so the
      // track isn't taken out either.
      const without = withoutGroupMember(project, trackId)
      return without.modifyTrackGroup(requireGroup(without, trackGroupId).addTrackId(trackId))
    }),
  )
  .on(
    RemoveTrackFromTrackGroup,
    edit((project, { trackGroupId, trackId }) =>
      project.modifyTrackGroup(requireGroup(project, trackGroupId).removeTrackId(trackId)),
    ),
  )
  .on(AddPart, ({ partId: id, ...fields }, run) => putPart(new Part({ id, ...fields }), run))
  .on(
    RemovePart,
    edit((project, { partId }) => {
      if (!project.parts.has(partId)) throw new Error('part does not exists')
      return project.removePart(partId)
    }),
  )
  .on(SetPartName, changePart)
  .on(SetPartType, changePart)
  .on(SetPartStartBeat, changePart)
  .on(SetPartLength, changePart)

function requireGroup(project: Project, groupId: string): TrackGroup {
  const group = project.getTrackGroup(groupId)
  if (!group) throw new Error(`No track group with id: ${groupId}`)
  return group
}
