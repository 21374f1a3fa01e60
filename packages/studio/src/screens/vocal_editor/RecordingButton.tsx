/*
 * Draws the record button and its hint from what the caller tells it, and hands each press on
 * without keeping any state.
 */
import type { CSSProperties } from 'react'
import { t } from '../../i18n/strings.ts'
import { Pressable } from '../../ui/controls/Pressable.tsx'
import styles from './VocalEditor.module.css'

interface Props {
  /**
   * False is turned into undefined for the data attributes, so React leaves them out altogether.
   */
  isRecording: boolean
  /** It glows in the song's time. */
  barSeconds: number
  /** At this millisecond of the page. */
  onPress: (time: number) => void
}

/**
 * The shortest pulse, in seconds. A pulse lasts half a bar: a bar of 2 seconds gives 1s, while one
 * of 0.1 would give 0.05 and is raised to 0.1s.
 */
const quickest = 0.1

export const RecordingButton = ({ isRecording, barSeconds, onPress }: Props) => (
  <div className={styles.recording}>
    <Pressable
      className={styles.record}
      data-theme-set="simplyRed"
      data-recording={isRecording || undefined}
      data-testid="record-button"
      aria-label={isRecording ? t.contributor.stopRecording : t.contributor.startRecording}
      style={{ '--pulse': `${Math.max(barSeconds / 2, quickest)}s` } as CSSProperties}
      onPress={onPress}
    >
      <span className={styles.stop} />
    </Pressable>
    <span className={styles.hint} data-hidden={isRecording || undefined}>
      {t.contributor.tapToRecord}
    </span>
  </div>
)
