import '../ui/themes/textScale.ts'
import { resolveAppLocale } from '../i18n/locale_activation.ts'
import type { SongSketch } from '../screens/studio/page/songSketch.ts'
import { readThemeMode, showThemeMode } from '../ui/themes/ThemeService.ts'
import { hasAllItNeeds } from './needs.ts'
import { findNextPage, type NextPage } from './nextPage.ts'

/** Those that the page's own script will ask for, once the frame is on the screen with its texts. */
function fetchScripts(page: NextPage): void {
  const links = document.querySelector(`[data-scripts=${page}]`)
  const paints = new PerformanceObserver((news) => {
    if (news.getEntriesByName('first-contentful-paint').length === 0) return
    paints.disconnect()
    document.head.insertAdjacentHTML('beforeend', links?.textContent ?? '')
  })
  paints.observe({ type: 'paint', buffered: true })
}

function showSketch({ title, subtitle, invites, tracks = [] }: Partial<SongSketch> = {}): void {
  const heading = document.querySelector('h1')
  heading?.replaceChildren(title ?? '')
  heading?.nextElementSibling?.replaceChildren(subtitle ?? '')
  if (!invites) document.querySelector('[data-testid=invite-button]')?.remove()
  const rows = tracks.map(({ name, themeSet, passes }) => {
    const row = document.createElement('li')
    for (const [left, width, opacity] of passes) {
      const region = document.createElement('i')
      region.dataset.themeSet = themeSet
      region.style.cssText = `left:${left}%;width:calc(${width}% - 1px);opacity:${opacity}`
      row.append(region)
    }
    const chip = document.createElement('span')
    chip.appendChild(document.createElement('span')).append(name)
    row.append(chip)
    return row
  })
  document.getElementById('coming-tracks')?.append(...rows)
}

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
  if (next.name !== 'home') showSketch(next.sketch)
  fetchScripts(next.name)
}
