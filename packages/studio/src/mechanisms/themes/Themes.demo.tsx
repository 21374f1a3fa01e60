/*
 * Shows the type scale, the colours of each theme set and all icons for comparison by eye. The
 * colours and icons are listed from the token table and the icon names, so new ones appear by
 * themselves, while the text styles are listed by hand. The font measurements are not written down
 * anywhere here: each sample is rendered first and then measured in the browser.
 */
import { useState } from 'react'
import { TamaroIcon } from './TamaroIcon.tsx'
import { TamaroIconName } from './TamaroIconName.ts'
import styles from './Themes.module.css'
import { tamaroTokens } from './tamaroTokens.ts'
import { variableOf } from './tint.ts'

/**
 * The first entry is the CSS class of the sample and also its React key, so it must differ within
 * a group. The first class of each group is the key of that group.
 */
type Sample = readonly [style: string, text: string, name: string, usage?: string]

// biome-ignore format: a line for each style
const samples: readonly (readonly Sample[])[] = [
  [
    ['display-large', 'DisplayLarge', 'Display 1', 'Very prominent titles in landing pages such as title in hero area.'],
    ['display-medium', 'DisplayMedium', 'Display 2', 'Less prominent titles in Quavella landing pages.'],
  ],
  [
    ['headline-large', 'HeadlineLarge', 'Heading 1', 'Main titles for pages in the logged in experience.'],
    ['headline-medium', 'HeadlineMedium', 'Heading 2', 'Main titles for compact spaces such as dialogs.'],
    ['headline-small', 'HeadlineSmall', 'Heading 3'],
  ],
  [
    ['title-large', 'TitleLarge', 'Title Large', 'Titles for sections within a page.'],
    ['title-medium', 'TitleMedium', 'Title Standard', 'Titles for smaller elements such as buttons, links, input fields and other basic components.'],
  ],
  [
    ['body-medium', 'BodyMedium', 'Body Standard', 'The default type style for body text in the Quavella UI.'],
    ['body-small', 'BodySmall', 'Body Small', 'A smaller type style for body text in the Quavella UI.'],
  ],
  [
    ['label-medium', 'LabelMedium', 'Label Standard', 'Labels for describing a UI element, can be used as a link.'],
    ['label-small', 'LabelSmall', 'Label Small', 'Use sparingly. Mainly used in the Studio when there is limited space in the UI.'],
  ],
]

/**
 * Gives whole numbers one decimal and leaves others as they are: 16 becomes "16.0", 0.25 stays
 * "0.25".
 */
const decimal = (number: number) => (Number.isInteger(number) ? number.toFixed(1) : String(number))

/**
 * Computed lengths come as text such as "16px", of which `parseFloat` takes the 16. A word such as
 * "normal" gives NaN and is shown as 0. The line height is rounded to one decimal, but the letter
 * spacing is not, because its small fractions would be lost.
 */
function describeFont(element: Element) {
  const { fontSize, lineHeight, letterSpacing } = getComputedStyle(element)
  const [size = 0, height = 0, spacing = 0] = [fontSize, lineHeight, letterSpacing].map(
    (length) => Number.parseFloat(length) || 0,
  )
  return `Font size: ${decimal(size)}px, Lineheight: ${height.toFixed(1)}px, Letter spacing: ${decimal(spacing)}px`
}

function Font({ sample: [style, text, name, usage] }: { sample: Sample }) {
  // Empty in the first render, as there is no element to measure yet.
  const [numbers, setNumbers] = useState('')
  return (
    <div className={styles.font}>
      <u
        ref={(element) => {
          // This callback is a new function in each render, so React calls the old one with null
          // and the new one with the element every time. Null is skipped. The second measurement
          // gives the same text, which leaves the state unchanged and ends the round of renders.
          if (element) setNumbers(describeFont(element))
        }}
        className={style}
      >
        {text}
      </u>
      <em className="body-small">Tamaro name: {name}</em>
      <span className="body-small">{numbers}</span>
      {usage && <p>{usage}</p>}
    </div>
  )
}

export const TypeScale = () =>
  samples.map((group) => (
    <div key={group[0]?.[0]} className={styles.fonts}>
      {group.map((sample) => (
        <Font key={sample[0]} sample={sample} />
      ))}
    </div>
  ))

/**
 * A swatch takes its background from a variable that is named by the token alone, the same in
 * every set. What tells the sets apart is the `data-theme-set` on the element around them. The
 * cast is needed because `Object.keys` answers plain strings.
 */
export const ThemeSets = () => (
  <div className={styles.sets}>
    {Object.entries(tamaroTokens).map(([set, colors]) => (
      <div key={set} data-theme-set={set} className={styles.set}>
        <strong>{set}</strong>
        <div className={styles.colors}>
          {Object.keys(colors).map((token) => (
            <span
              key={token}
              title={token}
              style={{ background: variableOf(token as keyof typeof tamaroTokens.base) }}
            />
          ))}
        </div>
      </div>
    ))}
  </div>
)

/**
 * The name stands below each icon as text, since the icon itself is hidden from screen readers.
 */
export const Icons = () => (
  <div className={styles.icons}>
    {TamaroIconName.all.map((icon) => (
      <figure key={icon}>
        <TamaroIcon icon={icon} />
        <figcaption className="label-small">{icon}</figcaption>
      </figure>
    ))}
  </div>
)
