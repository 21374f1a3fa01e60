/*
 * A `RoundIconButton` with its class and corners settled here.
 */
import styles from './buttons.module.css'
import { RoundIconButton, type RoundIconButtonProps } from './RoundIconButton.tsx'

/**
 * Takes away the props that this look fixes or leaves at their defaults, so that passing one is a
 * type error.
 */
type Props = Omit<
  RoundIconButtonProps,
  'width' | 'height' | 'iconPadding' | 'decoration' | 'disabledToken' | 'className'
>

/** Floats on a soft shadow. */
export const ElevatedRoundIconButton = (props: Props) => (
  <RoundIconButton {...props} className={styles.elevated} decoration={{ borderRadius: 22 }} />
)
