import type { ReactNode } from 'react'
import styles from './ScrollingScaffold.module.css'
import { ThemedSafeArea } from './ThemedSafeArea.tsx'

interface Props {
  appBar?: ReactNode
  bottomBar?: ReactNode
  children: ReactNode
  'data-testid'?: string
}

/** A page whose body is at least as tall as the room it has, and scrolls when it is taller. */
export const ScrollingScaffold = ({ appBar, bottomBar, children, ...rest }: Props) => (
  <div {...rest} className={styles.page}>
    <ThemedSafeArea>
      {appBar}
      <div className={styles.scroller}>
        <div className={styles.body}>{children}</div>
      </div>
      {bottomBar}
    </ThemedSafeArea>
  </div>
)
