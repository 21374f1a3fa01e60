import { type CSSProperties, memo } from 'react'
import styles from './EffectPicture.module.css'
import { faceplates } from './faceplates.tsx'
import { getEffectImage } from './getEffectImage.ts'

interface Props {
  /** Of the effect's definition. */
  effectId: string
  className?: string | undefined
}

/** A little device with the effect in it. Its height gives the width. */
export const EffectPicture = memo(({ effectId, className = '' }: Props) => {
  const [image, paint] = getEffectImage(effectId)
  const style = { background: `linear-gradient(${paint.case.join()})`, '--glow': paint.glow } as CSSProperties
  return (
    <svg className={`${styles.picture} ${className}`} viewBox="0 0 96 64" style={style} aria-hidden="true">
      {faceplates[image]}
    </svg>
  )
})
