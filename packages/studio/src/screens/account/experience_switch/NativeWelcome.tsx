/*
 * Draws the welcome page: a title on two lines, a picture, rows of information and a button to
 * start. It is layout only, and what the button and the link do is up to the handlers it is given.
 * The page's colour reaches the style sheet as a custom property, which the CSSProperties type
 * does not know, hence the cast.
 */
import type { CSSProperties } from 'react'
import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { ScrollIndicator } from '../../../ui/controls/ScrollIndicator.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import { TextLink } from '../account_page/TextLink.tsx'
import { InfoRow } from './InfoRow.tsx'
import styles from './NativeWelcome.module.css'

interface Props {
  onStart: Press
  /**
   * Runs from the link in the Discord row, not from a button.
   */
  onCommunity: Press
}

/**
 * One value for three places that have to match: the page's custom property, the fade of the
 * ScrollIndicator, and the theme-color that NativeWelcomeContainer sets for the device. If one of
 * them differed, an edge would show.
 */
export const welcomeColor = '#09040c'

/** Greets somebody who finds themselves in the native studio for the first time. It is dark in every theme. */
export const NativeWelcome = ({ onStart, onCommunity }: Props) => (
  <div className={styles.page} style={{ '--page-color': welcomeColor } as CSSProperties}>
    <ScrollIndicator axis="vertical" color={welcomeColor} fadeLength={100} className={styles.scroller}>
      <main className={styles.content}>
        <h1 className={styles.title}>
          <span className={styles.first}>{t.app.welcomeTitle1}</span>
          <br />
          {t.app.welcomeTitle2}
        </h1>
        <img
          src={`${import.meta.env.BASE_URL}assets/images/experience_switch/welcome_header.png`}
          alt=""
          width={220}
          height={250}
        />
        <div className={styles.rows}>
          <InfoRow icon="award">{t.app.welcomeLeveledUp}</InfoRow>
          <InfoRow icon="heartInactive">
            {t.app.welcomeDiscord({
              // The translation chooses the words and their place; this only wraps them in a link.
              discord: (words) => <TextLink onPress={onCommunity}>{words}</TextLink>,
            })}
          </InfoRow>
          <InfoRow icon="repeat">{t.app.welcomeOldVersion}</InfoRow>
          <InfoRow>{t.app.welcomeSignature}</InfoRow>
        </div>
        <div className={styles.start}>
          <Button primary onPress={onStart}>
            {t.app.getStarted}
          </Button>
        </div>
      </main>
    </ScrollIndicator>
  </div>
)
