import '../ui/themes/textScale.ts'
import { resolveAppLocale } from '../i18n/locale_activation.ts'
import { readThemeMode, showThemeMode } from '../ui/themes/ThemeService.ts'
import { hasAllItNeeds } from './needs.ts'
import { findNextPage } from './nextPage.ts'

// The build writes this script into the page, which runs it before it shows anything.
const next = isSecureContext && hasAllItNeeds() && findNextPage()
if (next) {
  showThemeMode(readThemeMode())
  // The font comes a moment later. Until then, letters of another one would stand there, in other places.
  for (const face of document.fonts) face.display = 'block'
  const written = document.querySelector(
    `[data-page=${next.name}]:lang(${resolveAppLocale(navigator.languages)})`,
  )
  document.body.insertAdjacentHTML('afterbegin', written?.textContent ?? '')
  const title = document.querySelector('h1')
  title?.replaceChildren(next.sketch?.title ?? '')
  title?.nextElementSibling?.replaceChildren(next.sketch?.subtitle ?? '')
  // Once all this is on the screen.
  const scripts = document.querySelector(`[data-scripts=${next.name}]`)
  requestAnimationFrame(() =>
    setTimeout(() => document.head.insertAdjacentHTML('beforeend', scripts?.textContent ?? '')),
  )
}
