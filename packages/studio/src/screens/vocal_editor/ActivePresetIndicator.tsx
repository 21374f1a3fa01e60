import { Pressable } from '../../ui/controls/Pressable.tsx'
import { TamaroIcon } from '../../ui/themes/TamaroIcon.tsx'
import styles from './VocalEditor.module.css'

interface Props {
  name: string | undefined
  onPress: () => void
}

/** Names the sound of the voice, and leads to all others. */
export const ActivePresetIndicator = ({ name, onPress }: Props) => (
  <Pressable className={styles.active} data-testid="active-preset-indicator" onPress={onPress}>
    {name || 'Select preset'}
    <TamaroIcon icon="chevronDown" width={16} token="essentialSubdued" />
  </Pressable>
)
