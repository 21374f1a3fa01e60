/*
 * Shows the jam settings in a sheet: the scale, and two buttons that move the keyboard's start
 * octave by one. A press performs a command on the store; the changed NoteState renders this
 * again, and both buttons get their next targets from it. So no octave is kept here, only the
 * scale that was set when the sheet opened.
 */
import { useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import { NoteState, SetJamStartOctave } from '../../../song/note_entry/NoteState.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { SheetWithHeader } from '../../../ui/controls/SheetWithHeader.tsx'
import { useStore, useSubState } from '../../../ui/store/useSubState.ts'
import type { TamaroIconName } from '../../../ui/themes/TamaroIconName.ts'
import noteEditor from '../NoteEditor.module.css'
import { ScaleSetting } from '../ScaleSetting.tsx'
import { Setting } from '../Setting.tsx'

const [lowestOctave, highestOctave] = [0, 8]

/** Chooses which keys the keyboard has. It stands behind the sheet and changes at once. */
export function JamSettings({ onClose }: { onClose: () => void }) {
  const store = useStore()
  const { scale, jamStartOctave } = useSubState(NoteState)
  // Set by the first render only: a scale chosen later changes `scale`, not this.
  const [opening] = useState(scale)
  const step = (icon: TamaroIconName, testId: string, octave: number) => {
    // From start octave 0 minus would lead to -1, so it gets no onPress, as plus gets none at 8.
    const isOffered = lowestOctave <= octave && octave <= highestOctave
    const move = () => void store.perform(new SetJamStartOctave(octave))
    return (
      <Button
        icon={icon}
        aria-label={`${t.contributor.octaveRange} ${octave}`}
        data-testid={testId}
        minimumDuration={0}
        onPress={isOffered ? move : undefined}
      />
    )
  }
  return (
    <SheetWithHeader title={t.contributor.settings} onClose={onClose}>
      <div className={noteEditor.settings}>
        <ScaleSetting opening={opening} />
        <Setting icon="instrumentPatterns" label={t.contributor.octaveRange}>
          <div className={noteEditor.steps}>
            {step('minus', 'octave-down', jamStartOctave - 1)}
            {step('add', 'octave-up', jamStartOctave + 1)}
          </div>
        </Setting>
      </div>
    </SheetWithHeader>
  )
}
