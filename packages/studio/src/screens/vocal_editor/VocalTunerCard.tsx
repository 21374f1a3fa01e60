/*
 * Shows the switch, the key and the strength slider of the vocal tuner without keeping any state:
 * what is on screen comes in as props, and what the user does goes out through the two callbacks.
 * While the tuner is off, the key is dimmed and the slider disabled, but the switch stays usable.
 */
import { t } from '../../i18n/strings.ts'
import { CompactSwitch } from '../../ui/controls/CompactSwitch.tsx'
import { TamaroIcon } from '../../ui/themes/TamaroIcon.tsx'
import { StrengthSlider } from './StrengthSlider.tsx'
import styles from './VocalEditor.module.css'

interface Props {
  isOn: boolean
  strength: number
  keyLabel: string
  onToggle: (isOn: boolean) => void
  /**
   * Handed to the slider as it is, so isFinal is the slider's word and not decided here.
   */
  onStrength: (strength: number, isFinal: boolean) => void
}

/** Pulls the voice to the notes of the song's key, as much as one wants. */
export const VocalTunerCard = ({ isOn, strength, keyLabel, onToggle, onStrength }: Props) => (
  <section className={styles.tuner} aria-label={t.contributor.vocalTuner}>
    <div className={styles.tunerHeader}>
      <TamaroIcon icon="tuner" width={20} token="essentialSubdued" />
      <span className={styles.tunerName}>{t.contributor.vocalTuner}</span>
      <CompactSwitch
        aria-label={t.contributor.vocalTuner}
        data-testid="vocal-tuner-toggle"
        value={isOn}
        onChange={onToggle}
      />
      <span className={styles.key} data-dimmed={!isOn || undefined}>
        <TamaroIcon icon="scale" width={12} />
        {keyLabel}
      </span>
    </div>
    <StrengthSlider value={strength} isDisabled={!isOn} onChange={onStrength} />
  </section>
)
