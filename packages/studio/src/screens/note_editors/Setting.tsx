/*
 * Puts an icon and a label above or beside any control. The label isn't tied to that control,
 * which needs a name of its own for screen readers, as in ScaleSetting.
 */
import type { ReactNode } from 'react'
import { TamaroIcon } from '../../ui/themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../../ui/themes/TamaroIconName.ts'
import styles from './NoteEditor.module.css'

interface Props {
  icon: TamaroIconName
  label: string
  children: ReactNode
}

/** One choice on the settings sheet of a note editor. */
export const Setting = ({ icon, label, children }: Props) => (
  <section className={styles.setting}>
    <span className={styles.label}>
      <TamaroIcon icon={icon} width={12} />
      {label}
    </span>
    {children}
  </section>
)
