/*
 * Dresses an AsyncButton in colours that the caller supplies, with an image as its icon and a
 * label in FittedText. Running the press is left to AsyncButton, which gets the remaining props.
 */
import type { CSSProperties } from 'react'
import { AsyncButton, type AsyncButtonProps } from './AsyncButton.tsx'
import styles from './buttons.module.css'
import { FittedText } from './FittedText.tsx'

interface Props extends Omit<AsyncButtonProps, 'icon' | 'minimumDuration' | 'className' | 'children'> {
  /**
   * The visible text names the button, as the image has an empty alt.
   */
  label: string
  /** Below the app's address. Drawn in its own colours. */
  iconPath: string
  /**
   * In pixels.
   */
  iconHeight: number
  outlineColor: string
  /**
   * Reaches the stylesheet as the variable --provider instead of being set as the background
   * directly.
   */
  backgroundColor: string
  labelColor: string
}

/** Signs in with an identity provider, in that provider's colours. */
export const SSOButton = ({
  label,
  iconPath,
  iconHeight,
  outlineColor,
  backgroundColor,
  labelColor,
  ...rest
}: Props) => (
  <AsyncButton
    {...rest}
    className={styles.sso}
    style={
      {
        '--provider': backgroundColor,
        border: `1px solid ${outlineColor}`,
        color: labelColor,
      } as CSSProperties
    }
    icon={<img src={import.meta.env.BASE_URL + iconPath} height={iconHeight} alt="" />}
  >
    <FittedText className={styles.label}>{label}</FittedText>
  </AsyncButton>
)
