import type { ComponentProps, ReactNode } from 'react'
import { LoadIndicator } from '../controls/LoadIndicator.tsx'
import type { Loaded } from '../loading/useLoaded.ts'
import { LoadFailed } from './LoadFailed.tsx'
import styles from './LoadFrame.module.css'

interface Props<Value> extends Pick<ComponentProps<typeof LoadFailed>, 'errorReporting'> {
  loaded: Loaded<Value>
  /** Stands for what is loaded, in place of an empty page. */
  waiting?: ReactNode
  children: (value: Value) => ReactNode
}

/**
 * The frame of every screen that waits for the service: it shows the content once that is there, and keeps it
 * while it is loaded anew. Until then it waits, or offers to try again. Quick answers make nothing flash.
 */
export function LoadFrame<Value>({
  loaded,
  errorReporting,
  waiting = <LoadIndicator />,
  children,
}: Props<Value>) {
  const { answer, isLoading, reload } = loaded
  if (answer && 'value' in answer) return children(answer.value)
  return (
    <div className={styles.frame}>
      {answer && <LoadFailed error={answer.error} errorReporting={errorReporting} onRetry={reload} />}
      {isLoading && <div className={answer && styles.cover}>{waiting}</div>}
    </div>
  )
}
