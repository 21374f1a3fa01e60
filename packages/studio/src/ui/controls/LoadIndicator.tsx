import type { CSSProperties } from 'react'
import { t } from '../../i18n/strings.ts'
import styles from './LoadIndicator.module.css'

interface Props {
  color?: string
  backgroundColor?: string
  strokeWidth?: number
}

/** Fills its space. The ring comes in after 300 ms, so that a quick load shows nothing. */
export const LoadIndicator = ({ color, backgroundColor, strokeWidth = 2 }: Props) => (
  <div
    className={styles.space}
    style={{ color, backgroundColor }}
    role="progressbar"
    data-loading
    aria-label={t.common.loading}
  >
    <svg
      className={styles.ring}
      style={{ '--stroke': `${strokeWidth}px` } as CSSProperties}
      aria-hidden="true"
    >
      <circle cx="50%" cy="50%" pathLength="100" />
    </svg>
  </div>
)
