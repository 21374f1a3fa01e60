/*
 * Shows a Ring in a box that screen readers take for a progress bar without a value.
 */
import { t } from '../../i18n/strings.ts'
import styles from './LoadIndicator.module.css'
import { Ring } from './Ring.tsx'

interface Props {
  color?: string
  backgroundColor?: string
  /**
   * In pixels; when left out, Ring takes 2.
   */
  strokeWidth?: number
}

/** Fills its space. */
export const LoadIndicator = ({ color, backgroundColor, strokeWidth }: Props) => (
  <div
    className={styles.space}
    style={{ color, backgroundColor }}
    role="progressbar"
    data-loading
    aria-label={t.common.loading}
  >
    <Ring strokeWidth={strokeWidth} />
  </div>
)
