/*
 * A round microphone button without state that passes its press on; the browser tests find it by
 * its test id.
 */
import { t } from '../../i18n/strings.ts'
import { RoundIconButton } from '../../ui/controls/RoundIconButton.tsx'
import styles from './QuickRecordTarget.module.css'

export const QuickRecordTarget = ({ onPress }: { onPress: () => void }) => (
  <RoundIconButton
    icon="mic"
    className={styles.button}
    decoration={{ borderRadius: 22 }}
    aria-label={t.contributor.quickRecording}
    data-testid="quick-record-button-tap-target"
    onPress={onPress}
  />
)
