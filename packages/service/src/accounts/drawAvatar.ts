import type { User } from './User.ts'

/** Of the background and of the letters; the app shows people in the same ones. */
const colors = [
  ['#b93579', '#ffffff'],
  ['#9a5fff', '#000000'],
  ['#5e49ff', '#ffffff'],
  ['#54c0f6', '#000000'],
  ['#7a9cff', '#000000'],
  ['#58c5aa', '#000000'],
  ['#9ad84f', '#000000'],
  ['#ecb22b', '#000000'],
  ['#e89a4c', '#000000'],
] as const

/** An SVG file with the user's initials on the colour that is theirs everywhere. */
export function drawAvatar({ id, firstName, lastName }: User): string {
  const initials = [firstName, lastName].map((name) => Array.from(name.trim())[0] ?? '').join('')
  // As numbers no letter can end the text; lone halves of letters are no characters of XML.
  const letters = Array.from(initials.toUpperCase().toWellFormed(), (letter) => `&#${letter.codePointAt(0)};`)
  const [background, ink] = colors[id % colors.length] as (typeof colors)[number]
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">
<rect width="96" height="96" fill="${background}"/>
<text x="48" y="49" fill="${ink}" font-family="sans-serif" font-size="40" text-anchor="middle" dominant-baseline="central">${letters.join('')}</text>
</svg>
`
}
