import type { ReactNode } from 'react'
import { TamaroIcon } from '../../ui/themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../../ui/themes/TamaroIconName.ts'
import styles from './NoteEditor.module.css'

interface Props {
  icon: TamaroIconName
  label: string
  /** What is chosen, where the controls don't show that. */
  value?: string
  children: ReactNode
}

/** One choice on the settings sheet of a note editor. */
export const Setting = ({ icon, label, value, children }: Props) => (
  <section className={styles.setting}>
    <span className={styles.label}>
      <TamaroIcon icon={icon} width={12} />
      {label}
      {value && <output className={styles.value}>{value}</output>}
    </span>
    {children}
  </section>
)
