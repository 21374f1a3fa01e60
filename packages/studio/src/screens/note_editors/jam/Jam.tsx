/*
 * Lays out the editor for live playing: the keys with a nudge that comes and goes, and a row of
 * three actions. It keeps no state, and which actions have a handler follows from `stage` alone.
 * Idle leaves only edit, jamming adds save and delete, and saved puts confirm in the place of
 * save.
 */
import type { ReactNode } from 'react'
import { t } from '../../../i18n/strings.ts'
import { AsyncTextButton } from '../../../ui/controls/AsyncTextButton.tsx'
import { Button } from '../../../ui/controls/Button.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import { SplitViewBottomScaffold } from '../../../ui/split_view/SplitViewBottomScaffold.tsx'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../../../ui/themes/TamaroIconName.ts'
import type { StudioEditorController } from '../../studio_session/EditorAnimations.ts'
import styles from './Jam.module.css'
import type { JamStage } from './jamStage.ts'

interface Props {
  editorController: StudioEditorController
  header: ReactNode
  /** The keyboard or the pads. */
  keys: ReactNode
  stage: JamStage
  /** Tells somebody who has stopped playing how to go on. */
  showsNudge: boolean
  /**
   * Reached only while `jamming`. In `idle` the button stays where it is, without a handler.
   */
  onSave: Press
  onConfirm: Press
  onEdit: Press
  /**
   * Serves both `jamming` and `saved`, so the receiver has to tell a jam from a saved region.
   */
  onDelete: Press
}

/**
 * Shared by save and confirm, of which one is there at a time. Their keys differ, so React mounts
 * a new button when the stage changes, and no state of the pressed one carries over to the other.
 */
const main = { primary: true, style: { height: 56 } }

/** The editor in which one plays live. */
export function Jam({ editorController, header, keys, stage, showsNudge, ...actions }: Props) {
  const { onSave, onConfirm, onEdit, onDelete } = actions
  const body = (
    <div className={styles.jam}>
      <div className={styles.surface}>
        {keys}
        {showsNudge && (
          <div className={styles.nudge} data-theme-set="inverted" role="status">
            <span className={styles.bubble} data-testid="jam-silence-nudge-tooltip">
              {t.contributor.donePlaying}
            </span>
          </div>
        )}
      </div>
      <div className={styles.actions}>
        {stage === 'saved' ? (
          <Button key="confirm" {...main} icon="ok" data-testid="confirm-button" onPress={onConfirm}>
            {t.contributor.confirm}
          </Button>
        ) : (
          <Button
            key="save"
            {...main}
            icon="capture"
            data-testid="save-jam-button"
            onPress={stage === 'jamming' ? onSave : undefined}
          >
            {t.contributor.listenToJam}
          </Button>
        )}
        <StackedIconButton icon="edit" testId="edit-button" onPress={onEdit}>
          {t.contributor.edit}
        </StackedIconButton>
        <StackedIconButton
          icon="delete"
          testId="delete-button"
          onPress={stage === 'idle' ? undefined : onDelete}
        >
          {t.contributor.delete}
        </StackedIconButton>
      </div>
    </div>
  )
  return (
    <SplitViewBottomScaffold editor="jam" editorController={editorController} header={header} body={body} />
  )
}

interface StackedProps {
  icon: TamaroIconName
  testId: string
  /**
   * Not optional, so that each use has to say when there is nothing to press, as delete does in
   * `idle`.
   */
  onPress: Press | undefined
  children: string
}

const StackedIconButton = ({ icon, testId, onPress, children }: StackedProps) => (
  <AsyncTextButton
    className={styles.stacked}
    data-theme-set="secondaryBase"
    data-testid={testId}
    minimumDuration={0}
    onPress={onPress}
  >
    <TamaroIcon icon={icon} width={16} />
    {children}
  </AsyncTextButton>
)
