/*
 * Gives the jam keyboard two octaves of pitches, made from the chosen scale, the start octave and
 * the project's key, and makes them anew only when one of these changes.
 */
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import type { Pitch } from '@quavella/qpitch/Pitch'
import { useMemo } from 'react'
import { NoteState } from '../../../song/note_entry/NoteState.ts'
import { pitchesOf } from '../../../song/note_entry/note_scale.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'

/**
 * Serves a project without a key. One object for all renders, so that the memo below holds.
 */
const aMinor = MusicKey.getByShortName('Am')

/** What the keyboard has a key for, from below. */
export function useJamPitches(): readonly Pitch[] {
  const { scale, jamStartOctave: startOctave } = useSubState(NoteState)
  const musicKey = useSubState(ProjectState, ({ project }) => project.key ?? aMinor)
  return useMemo(
    () => pitchesOf(scale, { musicKey, startOctave, octaves: 2 }),
    [scale, musicKey, startOctave],
  )
}
