/*
 * Lays out picture, heading, message and buttons as one scrolling page. Callers such as
 * `LoadFailed` and `UnexpectedError` choose the words and pass their buttons as children.
 */
import type { ReactNode } from 'react'
import { ScrollingScaffold } from '../controls/ScrollingScaffold.tsx'
import { StatusPicture, type StatusPictureName } from '../themes/StatusPicture.tsx'
import styles from './StatusPage.module.css'

interface Props {
  picture?: StatusPictureName
  /**
   * Becomes the `h1`, after which `PageFrame` names the window and to which it hands the focus.
   */
  title: string
  message: string
  /** Buttons. */
  children?: ReactNode
}

/** A full page in place of one that cannot be shown. */
export const StatusPage = ({ picture = 'empty-project', title, message, children }: Props) => (
  <ScrollingScaffold>
    <main className={styles.page} data-status-page>
      <div />
      <div className={styles.text}>
        <StatusPicture name={picture} />
        <h1 className={styles.title}>{title}</h1>
        <p className={styles.message}>{message}</p>
      </div>
      <div className={styles.buttons}>{children}</div>
    </main>
  </ScrollingScaffold>
)
