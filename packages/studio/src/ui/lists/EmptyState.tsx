import { type ReactNode, useEffect, useRef } from 'react'
import { StatusPicture, type StatusPictureName } from '../themes/StatusPicture.tsx'
import styles from './EmptyState.module.css'

interface Props {
  picture?: StatusPictureName
  title: string
  message?: string
  /** A button that leads on. */
  children?: ReactNode
}

/** In milliseconds. */
const timeToBeNoticed = 100

/** Stands in a list that has nothing to show, and says so. */
export function EmptyState({ picture = 'empty-list', title, message, children }: Props) {
  const status = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Screen readers speak what comes into a status that they know already.
    const speak = () => status.current?.append(...status.current.childNodes)
    const timer = setTimeout(speak, timeToBeNoticed)
    return () => clearTimeout(timer)
  }, [])
  return (
    <div className={styles.state}>
      <StatusPicture name={picture} size={96} />
      <div className={styles.texts}>
        <div ref={status} className={styles.title} role="status">
          {title}
        </div>
        {message && <p className={styles.message}>{message}</p>}
        {children && <div className={styles.way}>{children}</div>}
      </div>
    </div>
  )
}
