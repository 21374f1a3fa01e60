import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import styles from './ListRow.module.css'

/** Stands at the start of a row in place of a picture. */
export const IconTile = ({ icon }: { icon: TamaroIconName }) => (
  <span className={styles.tile}>
    <TamaroIcon icon={icon} width={18} />
  </span>
)
