/*
 * Shows the scales on a wheel and writes the chosen one to the store. The wheel keeps no choice of
 * its own here: a change performs SetNoteScale, and the new value comes back through NoteState,
 * which also decides which item is drawn as selected.
 */
import { t } from '../../i18n/strings.ts'
import { NoteState, SetNoteScale } from '../../song/note_entry/NoteState.ts'
import { type NoteScale, scaleNames } from '../../song/note_entry/note_scale.ts'
import { ItemScrollWheel } from '../../ui/scroll_wheel/ItemScrollWheel.tsx'
import { StandardScrollWheelItem } from '../../ui/scroll_wheel/StandardScrollWheelItem.tsx'
import { useStore, useSubState } from '../../ui/store/useSubState.ts'
import { Setting } from './Setting.tsx'
import { scales } from './scales.ts'

/** Chooses the pitches that the editors of notes offer. */
export function ScaleSetting({ opening }: { opening: NoteScale }) {
  // The opening scale is only handed to the wheel as its default, and isn't written to the store
  // here.
  const store = useStore()
  const scale = useSubState(NoteState, (notes) => notes.scale)
  return (
    <Setting icon="scale" label={t.contributor.scale}>
      <ItemScrollWheel
        aria-label={t.contributor.scale}
        data-testid="scale-scroll-wheel"
        items={scales}
        value={scale}
        defaultValue={opening}
        itemWidth={92}
        onChanged={(chosen) => void store.perform(new SetNoteScale(chosen))}
        itemBuilder={(item) => (
          <StandardScrollWheelItem selected={item === scale} text={scaleNames[item]()} />
        )}
      />
    </Setting>
  )
}
