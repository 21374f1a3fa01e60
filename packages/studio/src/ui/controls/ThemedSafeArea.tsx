import type { ReactNode } from 'react'
import styles from './ThemedSafeArea.module.css'

/** Fills its space with the surface colour and keeps the content clear of notches and system bars. */
export const ThemedSafeArea = ({ children }: { children: ReactNode }) => (
  <div className={styles.area}>{children}</div>
)
