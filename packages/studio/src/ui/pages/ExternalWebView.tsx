/*
 * Shows a web page in a frame below the app's own bar, with a link in that bar that opens the same
 * address in a new tab. The caller gives both the address and the kind of page; the kind decides
 * nothing but the title, which names the bar and the frame alike.
 */
import { t } from '../../i18n/strings.ts'
import { ThemedSafeArea } from '../controls/ThemedSafeArea.tsx'
import type { RouteExtras } from '../router/RouteExtras.ts'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import styles from './ExternalWebView.module.css'
import { SafeAppBar } from './SafeAppBar.tsx'

/** The service's forms for what users think of the app. */
type ExternalWebPage = RouteExtras['/external_web_view']['page']

interface Props {
  page: ExternalWebPage
  address: string
}

/**
 * Every kind but `nativeRating` gets the feedback title, also one that is added to the surveys
 * later.
 */
const titleOf = (page: ExternalWebPage) =>
  page === 'nativeRating' ? t.app.ratePageTitle : t.app.feedbackPageTitle

export const ExternalWebView = ({ page, address }: Props) => (
  <div className={styles.page}>
    <ThemedSafeArea>
      <SafeAppBar
        title={titleOf(page)}
        actions={
          // Some pages refuse to be shown inside another one.
          <a
            className={styles.link}
            href={address}
            target="_blank"
            rel="noreferrer"
            aria-label={t.common.openInNewTab}
          >
            <TamaroIcon icon="newWindow" width={16} />
          </a>
        }
      />
      <iframe
        className={styles.frame}
        src={address}
        title={titleOf(page)}
        sandbox="allow-forms allow-popups allow-same-origin allow-scripts"
      />
    </ThemedSafeArea>
  </div>
)
