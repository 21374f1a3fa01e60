/** Takes all that lies around an element out of use, and gives the focus to it. Answers how to bring that back. */
export function makeOthersInert(element: HTMLElement): () => void {
  const before = document.activeElement
  const disabled: HTMLElement[] = []
  // What lies beside the app itself, such as its messages, goes on.
  for (let inner = element; inner.parentElement?.parentElement; inner = inner.parentElement) {
    if (inner.parentElement === document.body) break
    for (const other of inner.parentElement.children) {
      if (other === inner || !(other instanceof HTMLElement) || other.inert) continue
      other.inert = true
      disabled.push(other)
    }
  }
  element.focus({ preventScroll: true })
  return () => {
    for (const other of disabled) other.inert = false
    if (before instanceof HTMLElement) before.focus({ preventScroll: true })
  }
}
