import { t } from '../../i18n/strings.ts'
import { AppBar } from './AppBar.tsx'
import { Button } from './Button.tsx'
import { IconButton } from './IconButton.tsx'
import { Input } from './Input.tsx'
import styles from './Prompt.module.css'
import { ThemedSafeArea } from './ThemedSafeArea.tsx'
import type { Press } from './usePreventDoublePress.ts'

interface Props {
  title: string
  value: string
  onChange: (text: string) => void
  onConfirm: Press | undefined
  onCancel: Press | undefined
}

/** A page that asks for a name. */
export const Prompt = ({ title, value, onChange, onConfirm, onCancel }: Props) => (
  <div className={styles.page}>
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
            <Button onPress={onConfirm}>{t.common.done}</Button>
          </span>
        }
      />
      <div className={styles.body}>
        <Input
          aria-label={title}
          value={value}
          onChange={onChange}
          onSubmitted={() => onConfirm?.()}
          enterKeyHint="done"
          autoFocus
          clearButton
        />
      </div>
    </ThemedSafeArea>
  </div>
)
