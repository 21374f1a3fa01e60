import { t } from '../../../i18n/strings.ts'
import { formatDecimals } from '../../../ui/scroll_wheel/scales.ts'

/** With at most so many digits after the point. */
export const secondsText = (seconds: number, decimals: number): string =>
  t.studio.seconds({ value: String(Number(formatDecimals(seconds, decimals))) })
