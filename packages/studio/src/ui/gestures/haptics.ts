const vibrate = (milliseconds: number) => {
  // Browsers refuse it, and complain, before the first tap.
  if (navigator.userActivation?.hasBeenActive) navigator.vibrate?.(milliseconds)
}

/** The light click of a value that snaps to the next one. */
export const selectionClick = (): void => vibrate(8)

/** The thud of something that is armed or let go. */
export const heavyImpact = (): void => vibrate(30)
