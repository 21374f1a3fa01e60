import type { ReactNode } from 'react'
import styles from './Wiggle.module.css'

/** Asks for attention by a slow sideways sway. */
export const Wiggle = ({ enabled, children }: { enabled: boolean; children: ReactNode }) => (
  <div className={enabled ? styles.wiggle : undefined}>{children}</div>
)
