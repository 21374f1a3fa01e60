/*
 * Sets a left button, a title and a right button in a row, with the content below them directly in
 * the frame.
 */
import type { ReactNode } from 'react'
import styles from './Tool.module.css'

interface Props {
  leftButton: ReactNode
  rightButton: ReactNode
  title: ReactNode
  children: ReactNode
}

/** The frame of a tool sheet. */
export const Tool = ({ leftButton, rightButton, title, children }: Props) => (
  <div className={styles.tool}>
    <div className={styles.header}>
      <div>{leftButton}</div>
      <div>{title}</div>
      <div>{rightButton}</div>
    </div>
    {children}
  </div>
)
