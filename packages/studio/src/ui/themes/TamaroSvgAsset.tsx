import styles from './TamaroSvgAsset.module.css'
import { type Tint, tinted } from './tint.ts'

interface Props extends Tint {
  /** Below the app's address, such as "assets/images/empty-project.svg". */
  path: string
  /** In pixels, so that nothing moves when it comes. */
  width: number
  height: number
}

/** A drawing in one colour: its shapes are a mask, its own colours don't show. */
export function TamaroSvgAsset({ path, width, height, ...tint }: Props) {
  const { style, ...themeSet } = tinted(tint)
  const url = import.meta.env.BASE_URL + path
  return (
    <span {...themeSet} className={styles.asset} style={{ ...style, maskImage: `url("${url}")` }}>
      <img src={url} width={width} height={height} alt="" />
    </span>
  )
}
