const usualSize = 16

/**
 * Browsers give the root the size that the user has set. On iPhones and iPads only the fonts of the system follow that,
 * which are 17 px as a rule.
 */
function readUserSize({ documentElement: root }: Document): number {
  if (CSS.supports('font', '-apple-system-body') && navigator.maxTouchPoints > 1) {
    root.style.font = '-apple-system-body'
    const share = Number.parseFloat(getComputedStyle(root).fontSize) / 17
    root.style.font = ''
    root.style.fontSize = `${share * 100}%`
  }
  return Number.parseFloat(getComputedStyle(root).fontSize)
}

/** How large the user wants texts, where 1 is the usual size. What is painted takes another one from the next start on. */
export const textScale = 'document' in globalThis ? readUserSize(document) / usualSize : 1
