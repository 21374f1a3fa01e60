/*
 * Lays a header with a close button and a title above the content of a sheet. The frame passes
 * everything but its children on to the header. The heading takes its id from the modal around it
 * and has none outside one.
 */
import type { ReactNode } from 'react'
import styles from './SheetWithHeader.module.css'
import { SplitViewCloseButton } from './SplitViewCloseButton.tsx'
import { useModalTitleId } from './useModalTitleId.ts'

interface HeaderProps {
  title: string
  onClose: () => void
}

export const SheetHeader = ({ title, onClose }: HeaderProps) => (
  <header className={styles.header}>
    <SplitViewCloseButton onPress={onClose} />
    <h2 id={useModalTitleId()} className={styles.title}>
      {title}
    </h2>
  </header>
)

interface Props extends HeaderProps {
  children: ReactNode
}

/** The frame of a settings sheet. */
export const SheetWithHeader = ({ children, ...header }: Props) => (
  <div className={styles.sheet}>
    <SheetHeader {...header} />
    <div className={styles.content}>{children}</div>
  </div>
)
