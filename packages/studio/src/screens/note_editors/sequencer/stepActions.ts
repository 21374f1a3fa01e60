/*
 * Binds the commands for one region to the store and a preview sound on its track, as callbacks
 * that a grid can call without knowing either. Nothing waits for the store, so the callbacks
 * return at once.
 */
import type { NotePlaybackController } from '@quavella/acp/audio/notes/NotePlaybackController'
import type { RegionRef } from '@quavella/acp/project_management/editing'
import type { BaseStore } from '@quavella/freedux/Store'
import { t } from '../../../i18n/strings.ts'
import { PreviewNote } from './PreviewNote.ts'
import { addNote, removeNote, resizeNote } from './sequencer_commands.ts'
import type { StepActions } from './useStepFingers.ts'

/** Writes the notes of one region, and lets them be heard. */
export function stepActionsFor(
  store: BaseStore,
  playback: Pick<NotePlaybackController, 'startNote' | 'stopNote'>,
  place: RegionRef,
): StepActions {
  const sound = new PreviewNote(playback, place.trackId)
  return {
    startSound: (pitch) => sound.start(pitch),
    addNote: (note) => void store.perform(addNote(place, note), 'persist', t.contributor.addNote),
    removeNote: (note) => void store.perform(removeNote(place, note), 'persist', t.contributor.removeNote),
    previewLength: (note, length) => void store.perform(resizeNote(place, note, length)),
    setLength(note, length) {
      const resize = resizeNote(place, note, length)
      // A drag that ends at the length it began with, say 0.25 to 0.5 and back, only takes back
      // the preview, without 'persist' or a label.
      if (length === note.length) void store.perform(resize)
      else void store.perform(resize, 'persist', t.contributor.extendNote)
    },
  }
}
