import '../ui/themes/textScale.ts'
import { resolveAppLocale } from '../i18n/locale_activation.ts'
import { readThemeMode, showThemeMode } from '../ui/themes/ThemeService.ts'
import { isHomeNext } from './isHomeNext.ts'
import { hasAllItNeeds } from './needs.ts'

// The build writes this script into the page, which runs it before it shows anything.
if (isSecureContext && hasAllItNeeds() && isHomeNext()) {
  showThemeMode(readThemeMode())
  // The font comes a moment later. Until then, letters of another one would stand there, in other places.
  for (const face of document.fonts) face.display = 'block'
  const written = document.querySelector<HTMLTemplateElement>(
    `template:lang(${resolveAppLocale(navigator.languages)})`,
  )
  if (written) document.body.prepend(written.content)
}
