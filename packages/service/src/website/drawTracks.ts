import { type Html, html } from '../pages/html.ts'

const beat = 20
const height = 44

/** Where the regions of a track begin, and how long they are, in beats. */
const tracks: readonly (readonly [colour: string, ...regions: (readonly [number, number])[]])[] = [
  ['simplyRed', [4, 12], [20, 12], [36, 8]],
  ['goldFrapp', [0, 16], [16, 8], [28, 16]],
  ['forest', [8, 16], [24, 20]],
  ['royalBlue', [0, 8], [8, 8], [16, 16], [36, 12]],
  ['ironWine', [4, 20], [24, 24]],
]

/** The same strokes each time: a loudness for each half beat. */
const loudness = (seed: number) => 0.2 + 0.8 * Math.abs(Math.sin(seed * 1.7) * Math.cos(seed * 0.31))

function drawRegion([start, length]: readonly [number, number], row: number): Html {
  const strokes = Array.from({ length: length * 2 - 1 }, (_, index) => {
    const half = (loudness(start * 2 + index + row * 7) * (height - 20)) / 2
    return `M${(start + (index + 1) / 2) * beat} ${height / 2 - half}v${2 * half}`
  })
  return html`<rect class="region" x="${start * beat + 1}" width="${length * beat - 2}" height="${height}" rx="8"/><path class="wave" d="${strokes.join('')}"/>`
}

/** A song as the studio shows it, long enough for wide screens. */
export const drawTracks = (): Html => html`
<svg class="tracks" height="${tracks.length * (height + 6)}" aria-hidden="true">
<g id="round">${tracks.map(
  ([colour, ...regions], row) =>
    html`<g data-theme-set="${colour}" transform="translate(0 ${row * (height + 6)})">${regions.map((region) => drawRegion(region, row))}</g>`,
)}</g>
${[1, 2].map((round) => html`<use href="#round" x="${round * 48 * beat}"/>`)}
</svg>`
