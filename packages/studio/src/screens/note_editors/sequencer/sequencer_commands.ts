import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import {
  SetRegionData,
  SetRegionDataEndBeat,
  SetRegionLength,
} from '@quavella/acp/project_management/commands/regionCommands'
import type { RegionRef } from '@quavella/acp/project_management/editing'
import { type Command, empty, program } from '@quavella/freedux/Command'
import { GetState } from '@quavella/freedux/meta_commands'
import type { Note } from '@quavella/qproject/content/Note'
import type { NoteData } from '@quavella/qproject/content/NoteData'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import { NoteState, SetNoteScale } from '../../../song/note_entry/NoteState.ts'
import { detectScale } from '../../../song/note_entry/note_scale.ts'
import { scales } from '../scales.ts'

/** Notes that have not come yet are left alone. */
const editNotes = (place: RegionRef, edit: (data: NoteData) => NoteData | undefined): Command =>
  new GetProject().bind((project) => {
    const region = project.getTrack(place.trackId)?.getRegion(place.regionId)
    const data = region instanceof NoteRegion && region.noteData.isLoaded ? edit(region.noteData) : undefined
    return data ? new SetRegionData({ ...place, data, ignoreOnClientIdMismatch: false }) : empty
  })

/** The note as the region has it by now: those of others, who write there too, come with all notes anew. */
const findNote = ({ notes }: NoteData, { id, beat, pitch }: Note): Note | undefined =>
  notes.find((note) => note.id === id) ??
  notes.find((note) => note.beat === beat && note.pitch.midiPitch === pitch.midiPitch)

/** Does nothing where there is such a note already. */
export const addNote = (place: RegionRef, note: Note): Command =>
  editNotes(place, (data) => (findNote(data, note) ? undefined : data.addAll([note])))

export const removeNote = (place: RegionRef, note: Note): Command =>
  editNotes(place, (data) => {
    const present = findNote(data, note)
    return present && data.removeNotes(new Set([present.id]))
  })

/** With the note's own length it takes back a preview. */
export const resizeNote = (place: RegionRef, note: Note, length: number): Command =>
  editNotes(place, (data) => data.modifyNotes(new Set([findNote(data, note)?.id ?? note.id]), { length }))

/** Adds a bar to what one pass plays, or as much as there is room for before the next region. */
export const extendRegion = (place: RegionRef): Command =>
  program(function* () {
    const track = (yield* new GetProject()).getTrack(place.trackId)
    const region = track?.getRegion(place.regionId)
    if (!track || !(region instanceof NoteRegion)) return
    const { startBeat, endBeat, dataStartBeat, dataLength, tempo } = region
    const wanted = startBeat + dataLength + tempo.timeSignature.beatsPerBar
    const next = track
      .regionsBetweenBeats(endBeat, wanted)
      .filter(({ id }) => id !== region.id)
      .map((other) => other.startBeat)
    const length = Math.max(dataLength, Math.min(wanted, ...next) - startBeat)
    if (length > region.length) yield* new SetRegionLength({ ...place, length })
    if (length > dataLength)
      yield* new SetRegionDataEndBeat({ ...place, dataEndBeat: dataStartBeat + length })
  })

/** Offers more lanes where a note of the region has none. */
export const showAllNotes = ({ trackId, regionId }: RegionRef): Command =>
  program(function* () {
    const { scale } = yield* new GetState(NoteState)
    const project = yield* new GetProject()
    const track = project.getTrack(trackId)
    const region = track?.getRegion(regionId)
    if (!track || !(region instanceof NoteRegion)) return
    const needed = detectScale(project.key, region.noteData.notes, track)
    if (scales.indexOf(needed) > scales.indexOf(scale)) yield* new SetNoteScale(needed)
  })
