/*
 * Draws the reference pages of the design system: the text styles, the colours of each theme set,
 * and the icons. Each page walks through the same tables that the app's own components use, so a
 * new token or icon turns up here by itself. Only the text samples are listed by hand, because
 * their names and usage notes stand nowhere else in these tables. `Font` joins such a sample with
 * its measures from `typeScale`.
 */
import { TamaroIcon } from './TamaroIcon.tsx'
import { TamaroIconName } from './TamaroIconName.ts'
import styles from './Themes.module.css'
import { tamaroTokens } from './tamaroTokens.ts'
import { variableOf } from './tint.ts'
import { type TextStyle, typeScale } from './typeScale.ts'

/**
 * `style` is the key into `typeScale`, `name` is what the page prints as the Tamaro name, and
 * without `usage` the paragraph is left out, as for 'headlineSmall'.
 */
type Sample = readonly [style: TextStyle, name: string, usage?: string]

// biome-ignore format: a line for each style
const samples: readonly (readonly Sample[])[] = [
  [
    ['displayLarge', 'Display 1', 'Very prominent titles in landing pages such as title in hero area.'],
    ['displayMedium', 'Display 2', 'Less prominent titles in Quavella landing pages.'],
  ],
  [
    ['headlineLarge', 'Heading 1', 'Main titles for pages in the logged in experience.'],
    ['headlineMedium', 'Heading 2', 'Main titles for compact spaces such as dialogs.'],
    ['headlineSmall', 'Heading 3'],
  ],
  [
    ['titleLarge', 'Title Large', 'Titles for sections within a page.'],
    ['titleMedium', 'Title Standard', 'Titles for smaller elements such as buttons, links, input fields and other basic components.'],
  ],
  [
    ['bodyMedium', 'Body Standard', 'The default type style for body text in the Quavella UI.'],
    ['bodySmall', 'Body Small', 'A smaller type style for body text in the Quavella UI.'],
  ],
  [
    ['labelMedium', 'Label Standard', 'Labels for describing a UI element, can be used as a link.'],
    ['labelSmall', 'Label Small', 'Use sparingly. Mainly used in the Studio when there is limited space in the UI.'],
  ],
]

/**
 * Gives whole numbers one decimal and leaves others as they are: 16 becomes "16.0", 0.25 stays
 * "0.25".
 */
const decimal = (number: number) => (Number.isInteger(number) ? number.toFixed(1) : String(number))

/**
 * Sets the style's name in the style itself, from the same numbers that are printed below it, so
 * sample and text can't disagree. `letterSpacing` goes in as a bare number, to which React adds
 * "px".
 */
function Font({ sample: [style, name, usage] }: { sample: Sample }) {
  const { weight, size, lineHeight, letterSpacing } = typeScale[style]
  return (
    <div className={styles.font}>
      <u style={{ font: `${weight} ${size}px / ${lineHeight}px var(--font)`, letterSpacing }}>
        {style.charAt(0).toUpperCase() + style.slice(1)}
      </u>
      <em>Tamaro name: {name}</em>
      <span>
        Font size: {decimal(size)}px, Lineheight: {decimal(lineHeight)}px, Letter spacing:{' '}
        {decimal(letterSpacing)}px
      </span>
      {usage && <p>{usage}</p>}
    </div>
  )
}

/**
 * A group has no name of its own, so the style of its first sample serves as key. A style must
 * therefore not open two groups.
 */
export const TypeScale = () =>
  samples.map((group) => (
    <div key={group[0]?.[0]} className={styles.fonts}>
      {group.map((sample) => (
        <Font key={sample[0]} sample={sample} />
      ))}
    </div>
  ))

/**
 * Each swatch hands only the token's name to `variableOf`; the colour values in `tamaroTokens`
 * stay unread. The cast is needed because `Object.keys` returns plain strings.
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
 * Gives no size, so each icon comes at the default of 24 pixels. The caption names it, since the
 * drawing itself is hidden from screen readers.
 */
export const Icons = () => (
  <div className={styles.icons}>
    {TamaroIconName.all.map((icon) => (
      <figure key={icon}>
        <TamaroIcon icon={icon} />
        <figcaption>{icon}</figcaption>
      </figure>
    ))}
  </div>
)
