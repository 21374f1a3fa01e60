import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { LoadIndicator } from '../../../ui/controls/LoadIndicator.tsx'
import { ScrollingScaffold } from '../../../ui/controls/ScrollingScaffold.tsx'
import { SafeAppBar } from '../../../ui/pages/SafeAppBar.tsx'
import styles from './AccountPage.module.css'

interface Props {
  title: string
  /** The page keeps what was typed, and waits. The way back stays open. */
  isLoading?: boolean
  footer?: ReactNode
  children: ReactNode
}

/** The frame of every page on the way into an account. */
export function AccountPage({ title, isLoading = false, footer, children }: Props) {
  // What waits cannot hold the focus. A phone's keyboard comes back with it.
  const focused = useRef<Element>(null)
  useLayoutEffect(() => {
    if (isLoading) focused.current = document.activeElement
    else if (focused.current instanceof HTMLElement) focused.current.focus({ preventScroll: true })
  }, [isLoading])

  return (
    <ScrollingScaffold appBar={<SafeAppBar title={title} />}>
      <main className={styles.page} aria-busy={isLoading}>
        <div className={styles.column} inert={isLoading}>
          {children}
        </div>
        {footer && (
          <div className={styles.footer} inert={isLoading}>
            {footer}
          </div>
        )}
        {isLoading && (
          <div className={styles.cover}>
            <LoadIndicator />
          </div>
        )}
      </main>
    </ScrollingScaffold>
  )
}
