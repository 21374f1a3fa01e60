import type { ReactNode } from 'react'
import { t } from '../../../i18n/strings.ts'
import { Pressable } from '../../../ui/controls/Pressable.tsx'
import { ScrollIndicator } from '../../../ui/controls/ScrollIndicator.tsx'
import { ThemedSafeArea } from '../../../ui/controls/ThemedSafeArea.tsx'
import type { Press } from '../../../ui/controls/usePreventDoublePress.ts'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import styles from './SwitchFrame.module.css'

/** The frame of the pages that lead into the native studio, and out of it. */
export const SwitchFrame = ({ onClose, children }: { onClose: Press; children: ReactNode }) => (
  <div className={styles.page}>
    <ThemedSafeArea>
      <Pressable
        className={styles.close}
        aria-label={t.common.cancel}
        data-testid="cancel_button"
        onPress={onClose}
      >
        <TamaroIcon icon="circleCancel" token="essentialBase" />
      </Pressable>
      <ScrollIndicator axis="vertical" fadeLength={100} className={styles.scroller}>
        <main className={styles.content}>
          <img
            className={styles.picture}
            src={`${import.meta.env.BASE_URL}assets/images/experience_switch/native_opt_in_out.png`}
            alt=""
            width={320}
            height={282}
          />
          {children}
        </main>
      </ScrollIndicator>
    </ThemedSafeArea>
  </div>
)
