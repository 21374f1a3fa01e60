import sprite from './icons.svg?raw'
import styles from './TamaroIcon.module.css'
import type { TamaroIconName } from './TamaroIconName.ts'
import { type Tint, tinted } from './tint.ts'

interface Props extends Tint {
  icon: TamaroIconName
  /** In pixels. One size gives the other, none gives 24. */
  width?: number | undefined
  height?: number | undefined
}

const drawings = new Map(
  [...sprite.matchAll(/<symbol id="(.+?)" viewBox="0 0 24 24">(.+?)<\/symbol>/g)].map(([, name, drawing]) => [
    name,
    { __html: drawing as string },
  ]),
)

/** Without a word for screen readers: what holds the icon gives the name. */
export const TamaroIcon = ({ icon, width, height, ...tint }: Props) => (
  <svg
    {...tinted(tint)}
    className={styles.icon}
    viewBox="0 0 24 24"
    width={width ?? height ?? 24}
    height={height ?? width ?? 24}
    aria-hidden="true"
    dangerouslySetInnerHTML={drawings.get(icon)}
  />
)
