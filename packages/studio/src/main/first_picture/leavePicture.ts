const nameOf = ({ ariaLabel, textContent }: Element) => ariaLabel ?? textContent

/** Takes the picture away. Answers how to press on the page itself what somebody has pressed there. */
export function leavePicture(): () => void {
  const picture = document.getElementById('first-picture')
  const pressed = picture?.querySelector('[data-pressed]')
  const { left = 0, top = 0, width = 0, height = 0 } = pressed?.getBoundingClientRect() ?? {}
  picture?.remove()
  return () => {
    if (!pressed) return
    // Another page may have come than the one in the picture.
    document
      .elementsFromPoint(left + width / 2, top + height / 2)
      .map((element) => element.closest('button'))
      .find((button) => button && nameOf(button) === nameOf(pressed))
      ?.click()
  }
}
