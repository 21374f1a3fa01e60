import type { ReactNode } from 'react'
import styles from './Blurred.module.css'

/** Blurs its child and takes it out of reach. */
export const Blurred = ({ blurred, children }: { blurred: boolean; children: ReactNode }) => (
  <div className={styles.content} inert={blurred}>
    {children}
  </div>
)
