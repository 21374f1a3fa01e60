import type { ReactNode } from 'react'
import styles from './SheetWithHeader.module.css'
import { SplitViewCloseButton } from './SplitViewCloseButton.tsx'
import { useModalTitleId } from './useModalTitleId.ts'

interface Props {
  title: string
  onClose: () => void
  children: ReactNode
}

/** The frame of a settings sheet. */
export const SheetWithHeader = ({ title, onClose, children }: Props) => (
  <div className={styles.sheet}>
    <header className={styles.header}>
      <SplitViewCloseButton onPress={onClose} />
      <h2 id={useModalTitleId()} className={styles.title}>
        {title}
      </h2>
    </header>
    <div className={styles.content}>{children}</div>
  </div>
)
