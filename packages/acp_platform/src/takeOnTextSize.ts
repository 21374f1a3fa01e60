/**
 * Gives the page the text size that the user has set, and answers the size of its root in pixels. Browsers do so by
 * themselves. On iPhones and iPads only the fonts of the system follow it, which are 17 px as a rule.
 * The website sends this function as it stands here: it may use nothing from outside itself.
 */
export function takeOnTextSize(): number {
  const { documentElement: root } = document
  if (CSS.supports('font', '-apple-system-body') && navigator.maxTouchPoints > 1) {
    root.style.font = '-apple-system-body'
    const share = Number.parseFloat(getComputedStyle(root).fontSize) / 17
    root.style.font = ''
    root.style.fontSize = `${share * 100}%`
  }
  return Number.parseFloat(getComputedStyle(root).fontSize)
}
