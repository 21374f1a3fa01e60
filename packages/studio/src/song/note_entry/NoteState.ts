/*
 * Holds the settings of the note editors in the store: scale, grid of the step sequencer and
 * octave of the keyboard. A command carries the new value of one setting, and the interpreter puts
 * a copy of the state in place, so that the other two stay as they were.
 */
import { ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import type { NoteScale } from './note_scale.ts'
import { type SequencerTemplate, sixteenthSequencerTemplate } from './sequencer_template.ts'

/** What the note editors offer. */
export class NoteState extends data<{
  scale: NoteScale
  sequencerTemplate: SequencerTemplate
  /** Of the lowest key on the keyboard. */
  jamStartOctave: number
}>(SubState) {
  /**
   * The scale is the one that `detectScale` also answers for a track without notes, unless it is a
   * drum track.
   */
  static readonly empty = new NoteState({
    scale: 'pentatonic',
    sequencerTemplate: sixteenthSequencerTemplate,
    jamStartOctave: 4,
  })
}

export class SetNoteScale extends ValueCommand<NoteScale> {}
export class SetSequencerTemplate extends ValueCommand<SequencerTemplate> {}
/**
 * The number is stored as it comes; no range is checked here.
 */
export class SetJamStartOctave extends ValueCommand<number> {}

export class NoteSlice extends Slice {
  override readonly subStates = [NoteState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(NoteState))
      .on(SetNoteScale, ({ value: scale }, run) => run.modifySlice((notes) => notes.copy({ scale })))
      .on(SetSequencerTemplate, ({ value: sequencerTemplate }, run) =>
        run.modifySlice((notes) => notes.copy({ sequencerTemplate })),
      )
      .on(SetJamStartOctave, ({ value: jamStartOctave }, run) =>
        run.modifySlice((notes) => notes.copy({ jamStartOctave })),
      ),
  ]
}
