import type { User } from './User.ts'

/** An SVG file with the user's initials on a colour that stays the same. */
export function drawAvatar({ id, firstName, lastName }: User): string {
  const initials = [firstName, lastName].map((name) => Array.from(name.trim())[0] ?? '').join('')
  // As numbers no letter can end the text; lone halves of letters are no characters of XML.
  const letters = Array.from(initials.toUpperCase().toWellFormed(), (letter) => `&#${letter.codePointAt(0)};`)
  // Steps of the golden angle keep neighbours apart.
  const hue = Math.round((id * 137.508) % 360)
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">
<rect width="96" height="96" fill="hsl(${hue}, 45%, 38%)"/>
<text x="48" y="49" fill="#fff" font-family="sans-serif" font-size="40" text-anchor="middle" dominant-baseline="central">${letters.join('')}</text>
</svg>
`
}
