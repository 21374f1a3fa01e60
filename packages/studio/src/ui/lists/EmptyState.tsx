import type { ReactNode } from 'react'
import { StatusPicture, type StatusPictureName } from '../themes/StatusPicture.tsx'
import styles from './EmptyState.module.css'

interface Props {
  picture?: StatusPictureName
  title: string
  message?: string
  /** A button that leads on. */
  children?: ReactNode
}

/** Stands in a list that has nothing to show. */
export const EmptyState = ({ picture = 'empty-list', title, message, children }: Props) => (
  <div className={styles.state}>
    <StatusPicture name={picture} size={96} />
    <div className={styles.texts}>
      <div className={styles.title}>{title}</div>
      {message && <p className={styles.message}>{message}</p>}
      {children && <div className={styles.way}>{children}</div>}
    </div>
  </div>
)
