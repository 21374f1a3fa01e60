/*
 * Shows a sheet with two settings of the sequencer: the scale, for tracks that have one, and the
 * template that sets the length of its steps. Each choice goes to the store at once, and the wheel
 * follows what comes back from there. Closing therefore has nothing to save.
 */
import { useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import { NoteState, SetSequencerTemplate } from '../../../song/note_entry/NoteState.ts'
import { sequencerTemplates } from '../../../song/note_entry/sequencer_template.ts'
import { SheetWithHeader } from '../../../ui/controls/SheetWithHeader.tsx'
import { ItemScrollWheel } from '../../../ui/scroll_wheel/ItemScrollWheel.tsx'
import { StandardScrollWheelItem } from '../../../ui/scroll_wheel/StandardScrollWheelItem.tsx'
import { useStore, useSubState } from '../../../ui/store/useSubState.ts'
import styles from '../NoteEditor.module.css'
import { ScaleSetting } from '../ScaleSetting.tsx'
import { Setting } from '../Setting.tsx'

interface Props {
  /** Drums have lanes of their own. */
  hasScale: boolean
  onClose: () => void
}

/** Chooses the lanes and the steps of the sequencer. It stands behind the sheet and changes at once. */
export function SequencerSettings({ hasScale, onClose }: Props) {
  const store = useStore()
  const notes = useSubState(NoteState)
  // The initial state counts on the first render alone, so this keeps the settings as they were
  // when the sheet opened. The wheels get them as their defaults, while `notes` moves on with each
  // choice. Reading `notes` for both would make the default follow the choice.
  const [opening] = useState(notes)
  return (
    <SheetWithHeader title={t.contributor.settings} onClose={onClose}>
      <div className={styles.settings}>
        {hasScale && <ScaleSetting opening={opening.scale} />}
        <Setting icon="scale" label={t.contributor.size}>
          <ItemScrollWheel
            aria-label={t.contributor.size}
            data-testid="template-scroll-wheel"
            items={sequencerTemplates}
            value={notes.sequencerTemplate}
            defaultValue={opening.sequencerTemplate}
            itemWidth={52}
            onChanged={(template) => void store.perform(new SetSequencerTemplate(template))}
            itemBuilder={(template) => (
              <StandardScrollWheelItem selected={template === notes.sequencerTemplate} text={template.name} />
            )}
          />
        </Setting>
      </div>
    </SheetWithHeader>
  )
}
