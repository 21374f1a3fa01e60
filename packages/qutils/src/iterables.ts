/** What `change` gives for each element, without the elements for which it gives nothing. */
export function collect<Element, Outcome>(
  elements: Iterable<Element>,
  change: (element: Element) => Outcome | undefined,
): Outcome[] {
  const outcomes: Outcome[] = []
  for (const element of elements) {
    const outcome = change(element)
    if (outcome !== undefined) outcomes.push(outcome)
  }
  return outcomes
}

/** The elements that pass the test, and the others. */
export function partition<Element>(
  elements: Iterable<Element>,
  test: (element: Element) => boolean,
): [Element[], Element[]] {
  const [passing, others]: [Element[], Element[]] = [[], []]
  for (const element of elements) (test(element) ? passing : others).push(element)
  return [passing, others]
}
