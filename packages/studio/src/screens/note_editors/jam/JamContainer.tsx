/*
 * Keeps one `JamSession` for as long as the editor is mounted and ties it to the view: presses
 * call its methods, while the stage from the store and the session's streams come back as props.
 * An effect connects the session, and its cleanup ends it. The held pitches are read in a
 * component of their own, because they change with every key that goes down or up.
 */
import { NotePlaybackController } from '@quavella/acp/audio/notes/NotePlaybackController'
import { useEffect, useState } from 'react'
import { NoteState } from '../../../song/note_entry/NoteState.ts'
import { useStream } from '../../../ui/store/useStream.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import type { EditorProps } from '../../studio_session/EditorProps.ts'
import { NoteEditorHeader } from '../NoteEditorHeader.tsx'
import { DrumLayout } from './DrumLayout.tsx'
import { Jam } from './Jam.tsx'
import { JamSession } from './JamSession.ts'
import { JamSettings } from './JamSettings.tsx'
import { jamStageOf } from './jamStage.ts'
import { PianoLayout } from './PianoLayout.tsx'
import { useJamPitches } from './useJamPitches.ts'

/** Plays the selected track, and lets go on with what was played. */
export function JamContainer({ session, editorController, trackId }: EditorProps) {
  const { store, audioController, needs } = session
  // The state's initializer keeps the session, with its held notes and passes, across renders. A
  // later change of the props does not reach it.
  const [jam] = useState(() => {
    const notePlaybackController = needs.audioEngineService.getController(NotePlaybackController)
    return new JamSession({ ...needs, store, audioController, notePlaybackController })
  })
  // `connect` returns the function that ends the session, so unmounting stops the held notes and
  // saves.
  useEffect(() => jam.connect(), [jam])
  useEffect(() => {
    // A page that is hidden may never come back.
    const leave = () => void (document.hidden && jam.save())
    document.addEventListener('visibilitychange', leave)
    return () => document.removeEventListener('visibilitychange', leave)
  }, [jam])
  // Read from the store and not from the session, so an undo or redo changes the buttons too.
  const stage = useStream(store.rootStateStream, jamStageOf)
  // Set by a timer, by which time an undo may have taken the jam away. The nudge therefore asks
  // for the stage as well.
  const isSilent = useStream(jam.isSilent)
  const isDrums = useSubState(NoteState, ({ scale }) => scale === 'drum')

  return (
    <Jam
      editorController={editorController}
      header={
        <NoteEditorHeader
          trackId={trackId}
          editorController={editorController}
          settings={isDrums ? undefined : (close) => <JamSettings onClose={close} />}
        />
      }
      keys={<Keys jam={jam} />}
      stage={stage}
      showsNudge={isSilent && stage === 'jamming'}
      onSave={() => jam.listen()}
      onConfirm={() => jam.confirm()}
      onEdit={() => jam.edit()}
      onDelete={() => jam.delete()}
    />
  )
}

/** Renders for each note, and what stands around it doesn't. */
function Keys({ jam }: { jam: JamSession }) {
  const activePitches = useStream(jam.heldPitches)
  const scale = useSubState(NoteState, (notes) => notes.scale)
  const pitches = useJamPitches()
  return scale === 'drum' ? (
    <DrumLayout notes={jam} activePitches={activePitches} />
  ) : (
    <PianoLayout pitches={pitches} notes={jam} activePitches={activePitches} />
  )
}
