const reachable = 'button:enabled, a[href], input:enabled, textarea:enabled, [tabindex="0"]'

/** Of what can take the focus, the last before the place from which something was removed, or else the first after it. */
function neighbourOf(
  { target, previousSibling }: MutationRecord,
  page: HTMLElement,
): HTMLElement | undefined {
  const last = previousSibling?.isConnected ? previousSibling : undefined
  const isBefore = (element: HTMLElement) =>
    last?.contains(element) ||
    (last ?? target).compareDocumentPosition(element) === Node.DOCUMENT_POSITION_PRECEDING
  for (
    let around = target as HTMLElement | null;
    around && page.contains(around);
    around = around.parentElement
  ) {
    const elements = [...around.querySelectorAll<HTMLElement>(reachable)].filter(
      (element) => element.checkVisibility() && !element.closest('[inert]'),
    )
    const neighbour = elements.findLast(isBefore) ?? elements[0]
    if (neighbour) return neighbour
  }
  return undefined
}

/** Lets the focus of a keyboard go on to a neighbour when what has it is removed: else it is at the top of the page. */
export function keepFocus(page: HTMLElement): () => void {
  let focused: HTMLElement | undefined
  const notice = ({ target }: FocusEvent) => {
    focused = (target as HTMLElement).matches(':focus-visible') ? (target as HTMLElement) : undefined
  }
  const changes = new MutationObserver((records) => {
    if (!focused || focused.isConnected || document.activeElement !== document.body) return
    const removal = records.find(
      ({ target, removedNodes }) =>
        target.isConnected && [...removedNodes].some((node) => node.contains(focused as HTMLElement)),
    )
    focused = undefined
    if (removal) neighbourOf(removal, page)?.focus({ preventScroll: true })
  })
  page.addEventListener('focusin', notice)
  changes.observe(page, { childList: true, subtree: true })
  return () => {
    page.removeEventListener('focusin', notice)
    changes.disconnect()
  }
}
