import type { ReactNode } from 'react'
import styles from './FrostedGlass.module.css'

/** A panel that blurs what lies behind it, by 10 px unless told otherwise. */
export const FrostedGlass = ({ blur = 10, children }: { blur?: number; children: ReactNode }) => (
  <div className={styles.glass} style={{ backdropFilter: `blur(${blur}px)` }}>
    {children}
  </div>
)
