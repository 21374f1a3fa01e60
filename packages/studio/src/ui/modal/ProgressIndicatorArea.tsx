/*
 * Shows the progress of a long job in a sheet with a cancel button. `showAsModalBottomSheet` opens
 * the sheet, `FollowingArea` subscribes to the job's values and keeps the latest in state, and
 * `ProgressIndicatorArea` draws it. The caller gets `close` and `closed` back from `openModal`,
 * and has to call `close` when the job ends, as reaching 1 closes nothing.
 */
import { Progress } from '@base-ui/react/progress'
import { useEffect, useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { Button } from '../controls/Button.tsx'
import { useModalTitleId } from '../controls/useModalTitleId.ts'
import { DynamicSizeSheet } from './Modal.ts'
import styles from './ProgressIndicatorArea.module.css'
import { openModal } from './showModal.ts'

interface Props {
  /** From 0 to 1. */
  progress: number
  title: string
  onCancel: () => void
}

export const ProgressIndicatorArea = ({ progress, title, onCancel }: Props) => (
  <div className={styles.area}>
    <h2 id={useModalTitleId()} className={styles.title}>
      {title}
    </h2>
    <Progress.Root value={progress} max={1} aria-label={title} className={styles.progress}>
      <Progress.Track className={styles.track}>
        <Progress.Indicator className={styles.bar} />
      </Progress.Track>
    </Progress.Root>
    <Button onPress={onCancel} style={{ width: '100%' }}>
      {t.common.cancel}
    </Button>
  </div>
)

interface ProgressSheet {
  title: string
  /** Values from 0 to 1. */
  progress: { subscribe(listener: (value: number) => void): { unsubscribe(): void } }
  /**
   * Receives `close` and decides when to call it, so a job can wind down before its sheet goes.
   */
  onCancel: (close: () => void) => void
}

function FollowingArea({
  title,
  progress,
  onCancel,
}: Omit<ProgressSheet, 'onCancel'> & Pick<Props, 'onCancel'>) {
  // The bar stands at 0 until the first value arrives.
  const [value, setValue] = useState(0)
  // Unsubscribes when the sheet unmounts. A `progress` object made anew on each render would cause
  // a new subscription each time.
  useEffect(() => {
    const subscription = progress.subscribe(setValue)
    return () => subscription.unsubscribe()
  }, [progress])
  return <ProgressIndicatorArea progress={value} title={title} onCancel={onCancel} />
}

/** Blocks the screen while a long job runs: only `onCancel` and the caller can close the sheet. */
ProgressIndicatorArea.showAsModalBottomSheet = ({ onCancel, ...sheet }: ProgressSheet) =>
  openModal(new DynamicSizeSheet((close) => <FollowingArea {...sheet} onCancel={() => onCancel(close)} />), {
    isPersistent: true,
  })
