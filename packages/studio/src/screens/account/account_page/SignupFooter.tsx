/*
 * Shows the terms that go with a signup, with links inside the translated sentence. The
 * translation hands each function the words to link, so their place in the sentence can differ by
 * language.
 */
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import { showLicenses } from './Licenses.tsx'
import styles from './SignupFooter.module.css'
import { TextLink } from './TextLink.tsx'

export type SignupFooterServices = Named<'DeviceService' | 'QuavellaWebService'>

export function SignupFooter({ deviceService, quavellaWebService }: SignupFooterServices) {
  return (
    <p className={styles.text}>
      {t.user.signup.footerTerms({
        terms: (words) => <TextLink onPress={quavellaWebService.pushTerms}>{words}</TextLink>,
        privacy: (words) => <TextLink onPress={quavellaWebService.pushPrivacyPolicy}>{words}</TextLink>,
        // The version is read when the link is pressed, not when the footer is drawn.
        licenses: (words) => (
          <TextLink onPress={() => showLicenses(deviceService.appVersion)}>{words}</TextLink>
        ),
      })}
    </p>
  )
}
