import type { ReactNode, Ref } from 'react'
import { ThemedSafeArea } from '../../ui/controls/ThemedSafeArea.tsx'
import { SafeAppBar } from '../../ui/pages/SafeAppBar.tsx'
import styles from './QuavellaWeb.module.css'

interface Props {
  /** A single page of the website has an app bar, if only for the way back. */
  title: string | undefined
  address: string
  ref: Ref<HTMLIFrameElement>
  banner: ReactNode
  /** Lies over the frame while there is no page in it. */
  children: ReactNode
}

export const QuavellaWeb = ({ title, address, ref, banner, children }: Props) => (
  <div className={styles.page}>
    <ThemedSafeArea>
      {title !== undefined && <SafeAppBar title={<span className={styles.title}>{title}</span>} />}
      {banner}
      <div className={styles.view}>
        {/* The app saves files itself, and opens windows; a foreign page gets no microphone and no camera. */}
        <iframe
          ref={ref}
          className={styles.frame}
          src={address}
          title="Quavella"
          allow="microphone 'self'; camera 'self'; autoplay 'self'; fullscreen 'self'"
          sandbox="allow-forms allow-modals allow-same-origin allow-scripts"
        />
        {children}
      </div>
    </ThemedSafeArea>
  </div>
)
