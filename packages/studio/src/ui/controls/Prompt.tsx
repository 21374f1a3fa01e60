/*
 * Lays out a page with a title bar, a cancel button, a submit button and a single field that has
 * the focus from the start. The owner keeps the text and passes it back as value. Enter in the
 * field goes through the form to the submit button, and the form's own sending is prevented so
 * that the page doesn't reload.
 */
import { longestLine } from '@quavella/qv_api_client/contract/fields'
import { t } from '../../i18n/strings.ts'
import { AppBar } from './AppBar.tsx'
import { Button } from './Button.tsx'
import { IconButton } from './IconButton.tsx'
import { Input } from './Input.tsx'
import styles from './Prompt.module.css'
import { ThemedSafeArea } from './ThemedSafeArea.tsx'
import type { Press } from './usePreventDoublePress.ts'

interface Props {
  /**
   * Also names the field for screen readers.
   */
  title: string
  value: string
  /**
   * Gets the empty text when the field is cleared, since no onClear is passed.
   */
  onChange: (text: string) => void
  /**
   * Runs for the button and for Enter alike; the text is not passed along, the owner has it.
   */
  onConfirm: Press | undefined
  onCancel: Press | undefined
}

/** A page that asks for a name. */
export const Prompt = ({ title, value, onChange, onConfirm, onCancel }: Props) => (
  // A form, so that Enter presses the button and not what the button runs.
  <form className={styles.page} onSubmit={(event) => event.preventDefault()}>
    <ThemedSafeArea>
      <AppBar
        backgroundColor="transparent"
        title={title}
        leading={
          <IconButton
            icon="cancel"
            aria-label={t.common.cancel}
            data-testid="cancel-prompt-button"
            onPress={onCancel}
          />
        }
        actions={
          <span className={styles.done}>
            <Button type="submit" onPress={onConfirm}>
              {t.common.done}
            </Button>
          </span>
        }
      />
      <div className={styles.body}>
        <Input
          aria-label={title}
          value={value}
          maxLength={longestLine}
          onChange={onChange}
          enterKeyHint="done"
          autoFocus
          clearButton
        />
      </div>
    </ThemedSafeArea>
  </form>
)
