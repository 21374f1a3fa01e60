/*
 * Shows a button that plays or pauses. Its icon and label follow the stream of the transport and
 * not the press, so they also fit when playback starts or stops elsewhere.
 */
import type { LatestValueStream } from '@quavella/freedux/StateStream'
import { t } from '../../../i18n/strings.ts'
import { IconButton } from '../../../ui/controls/IconButton.tsx'
import { useStream } from '../../../ui/store/useStream.ts'
import styles from './ToolSheets.module.css'

interface Props {
  /**
   * Just what the button needs of a transport.
   */
  transport: { readonly isPlaying: LatestValueStream<boolean>; togglePlay(): Promise<void> }
}

/** For sheets that lie over the transport's own one. */
export function PlayButton({ transport }: Props) {
  const isPlaying = useStream(transport.isPlaying)
  return (
    <IconButton
      icon={isPlaying ? 'pause' : 'play'}
      aria-label={isPlaying ? t.studio.pause : t.studio.play}
      className={styles.playButton}
      data-testid="tool-play-button"
      onPress={() => void transport.togglePlay()}
    />
  )
}
