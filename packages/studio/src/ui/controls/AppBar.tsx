/*
 * Lays out a page's header: the title as its main heading, with optional content on either side.
 * The heading takes its id from `useModalTitleId`.
 */
import type { CSSProperties, ReactNode } from 'react'
import styles from './AppBar.module.css'
import { useModalTitleId } from './useModalTitleId.ts'

export interface AppBarProps {
  title: ReactNode
  leading?: ReactNode
  actions?: ReactNode
  /**
   * Left out, a colour writes no inline style, and the style sheet decides.
   */
  backgroundColor?: CSSProperties['backgroundColor']
  foregroundColor?: CSSProperties['color']
}

export const AppBar = ({ title, leading, actions, backgroundColor, foregroundColor }: AppBarProps) => (
  <header className={styles.bar} style={{ backgroundColor, color: foregroundColor }}>
    {leading}
    <h1 id={useModalTitleId()} className={styles.title}>
      {title}
    </h1>
    {actions}
  </header>
)
