import { localizeNumber } from '../../../i18n/locale.ts'
import { t } from '../../../i18n/strings.ts'

/** With at most so many digits after the point. */
export const secondsText = (seconds: number, decimals: number): string =>
  t.studio.seconds({ value: localizeNumber(seconds, decimals) })
