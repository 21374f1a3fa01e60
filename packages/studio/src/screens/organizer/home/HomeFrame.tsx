/*
 * Draws whatever page it is given above a bar with one entry for each home page. It keeps no state
 * of its own: the caller says which page is open, and a press only hands the name of the pressed
 * entry to onSwitch. Nothing changes on screen until the caller passes a new page together with
 * the children that belong to it.
 */
import type { ReactNode } from 'react'
import { t } from '../../../i18n/strings.ts'
import { IconOverLabel } from '../../../ui/lists/IconOverLabel.tsx'
import styles from './Home.module.css'

export type HomePage = 'projects' | 'settings'

interface Props {
  page: HomePage
  /**
   * Called for the page that is already open as well, since its entry stays pressable.
   */
  onSwitch: (page: HomePage) => void
  children: ReactNode
}

/** One of the two pages, above the bar that leads from one to the other. */
export const HomeFrame = ({ page, onSwitch, children }: Props) => (
  <div className={styles.home}>
    <main className={styles.page}>{children}</main>
    <nav className={styles.navigation}>
      {(['projects', 'settings'] as const).map((name) => (
        <IconOverLabel
          key={name}
          icon={name === 'projects' ? 'audio' : 'settings'}
          label={name === 'projects' ? t.organizer.projectsTitle : t.organizer.settings}
          subdued={name !== page}
          aria-current={name === page ? 'page' : undefined}
          minimumDuration={0}
          onPress={() => onSwitch(name)}
        />
      ))}
    </nav>
  </div>
)
