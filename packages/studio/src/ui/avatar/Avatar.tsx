import type { ThemeSet } from '../themes/tamaroTokens.ts'
import styles from './Avatar.module.css'
import { initialsOf } from './initialsOf.ts'

/** The service draws people in the same ones. */
export const avatarThemeSets: readonly ThemeSet[] = [
  'maroon',
  'ironWine',
  'purpleRain',
  'royalBlue',
  'oceanEyes',
  'forest',
  'greenLight',
  'goldFrapp',
  'orangeSoda',
]

export interface Person {
  name: string
  /** An address. The initials show until the picture has come, and where it doesn't. */
  picture?: string | undefined
  /** Is here now. */
  isPresent?: boolean
  /** The user's id gives everybody one colour everywhere. Whoever has none yet goes without. */
  colorIndex: number | undefined
}

interface Props extends Person {
  /** In pixels. */
  size?: number
  'data-testid'?: string
}

/** Without a word for screen readers: the name stands beside it, or names what holds it. */
export const Avatar = ({ name, picture, isPresent, colorIndex, size = 32, ...rest }: Props) => (
  <span
    {...rest}
    className={styles.avatar}
    style={{ width: size, height: size }}
    data-theme-set={
      colorIndex === undefined ? undefined : avatarThemeSets.at(colorIndex % avatarThemeSets.length)
    }
    data-present={isPresent || undefined}
    aria-hidden="true"
  >
    {initialsOf(name)}
    {picture && (
      <img
        key={picture}
        src={picture}
        alt=""
        draggable={false}
        onError={({ currentTarget }) => {
          currentTarget.hidden = true
        }}
      />
    )}
  </span>
)
