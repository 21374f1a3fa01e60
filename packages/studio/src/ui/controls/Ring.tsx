import type { CSSProperties } from 'react'
import styles from './Ring.module.css'

/** Turns while something takes time. It comes in after 300 ms, so that what is quick shows nothing. */
export const Ring = ({ strokeWidth = 2 }: { strokeWidth?: number | undefined }) => (
  <svg className={styles.ring} style={{ '--stroke': `${strokeWidth}px` } as CSSProperties} aria-hidden="true">
    <circle cx="50%" cy="50%" pathLength="100" />
  </svg>
)
