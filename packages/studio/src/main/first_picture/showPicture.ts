import '../../ui/themes/textScale.ts'
import { resolveAppLocale } from '../../i18n/locale_activation.ts'
import type { SongSketch } from '../../screens/studio/page/keptSketch.ts'
import { readThemeMode, showThemeMode } from '../../ui/themes/ThemeService.ts'
import { hasAllItNeeds } from '../needs.ts'
import { findNextPage, type NextPage } from './nextPage.ts'

/** What the build has drawn, in the reader's language. */
const read = (name: string) =>
  document.querySelector(`[data-name=${name}]:lang(${resolveAppLocale(navigator.languages)})`)?.textContent ??
  ''

/** Those that the page's own script will ask for, once the picture is on the screen with its texts. */
function fetchScripts(page: NextPage): void {
  const paints = new PerformanceObserver((news) => {
    if (news.getEntriesByName('first-contentful-paint').length === 0) return
    paints.disconnect()
    document.head.insertAdjacentHTML('beforeend', read(`${page}-scripts`))
  })
  paints.observe({ type: 'paint', buffered: true })
}

function showSketch({ title, subtitle, invites, tracks = [] }: Partial<SongSketch>): void {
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

const touches = ['pointerdown', 'pointerup', 'pointercancel'] as const

/**
 * A button of the picture that somebody presses stays pressed, from the touch on: the picture may go before the finger
 * lifts. `leavePicture` then does what it was pressed for.
 */
function keepPress({ type, clientX: x, clientY: y }: PointerEvent): void {
  const buttons = document.querySelectorAll('#first-picture button:enabled')
  if (buttons.length === 0) for (const touch of touches) removeEventListener(touch, keepPress)
  for (const button of buttons) {
    const { left, right, top, bottom } = button.getBoundingClientRect()
    const isHit = x >= left && x <= right && y >= top && y <= bottom
    button.toggleAttribute('data-pressed', isHit && type !== 'pointercancel')
  }
}

/** In place of all that the page holds: also of what `too_old.js` would say. */
function tellOfLoss(): void {
  document.getElementById('first-picture')?.remove()
  const root = document.getElementById('root') as HTMLElement
  root.innerHTML = read('lost')
  root.querySelector('button')?.addEventListener('click', () => location.reload())
}

// The build writes this script into the page, which runs it before it shows anything.
showThemeMode(readThemeMode())
// It hears of a file that doesn't come, and not of one that the browser can't read.
document.querySelector('script[type=module]')?.addEventListener('error', tellOfLoss)
const next = isSecureContext && hasAllItNeeds() && findNextPage()
if (next) {
  // The font comes a moment later. Until then, letters of another one would stand there, in other places.
  for (const face of document.fonts) face.display = 'block'
  document.body.insertAdjacentHTML('afterbegin', read(next.name))
  if (next.sketch) showSketch(next.sketch)
  for (const touch of touches) addEventListener(touch, keepPress)
  fetchScripts(next.name)
}
