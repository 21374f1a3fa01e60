/*
 * Turns its children, or a refresh icon, by a CSS animation; pausing takes the animation's name
 * away, not just its progress.
 */
import type { ReactNode } from 'react'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import styles from './InfiniteRotation.module.css'

interface Props {
  paused?: boolean
  children?: ReactNode
}

export const InfiniteRotation = ({ paused = false, children = <TamaroIcon icon="refresh" /> }: Props) => (
  <div className={styles.rotation} style={{ animationName: paused ? 'none' : undefined }}>
    {children}
  </div>
)
