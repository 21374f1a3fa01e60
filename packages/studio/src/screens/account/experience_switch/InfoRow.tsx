/*
 * Sets a text beside an icon. Without an icon its span is still there, only empty, so that every
 * row has the same two parts.
 */
import type { ReactNode } from 'react'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../../../ui/themes/TamaroIconName.ts'
import styles from './InfoRow.module.css'

export const InfoRow = ({ icon, children }: { icon?: TamaroIconName; children: ReactNode }) => (
  <div className={styles.row}>
    <span className={styles.icon}>{icon && <TamaroIcon icon={icon} width={20} />}</span>
    <p className={styles.text}>{children}</p>
  </div>
)
