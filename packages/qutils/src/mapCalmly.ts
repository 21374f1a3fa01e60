/** Milliseconds of work after which the page may draw. */
const spell = 5

/** As `map`, for more items than fit between two frames. */
export async function mapCalmly<Item, Outcome>(
  items: readonly Item[],
  change: (item: Item) => Outcome,
): Promise<Outcome[]> {
  const outcomes: Outcome[] = []
  let since = performance.now()
  for (const item of items) {
    outcomes.push(change(item))
    if (performance.now() - since < spell) continue
    await new Promise<void>((resolve) => setTimeout(resolve, 0))
    since = performance.now()
  }
  return outcomes
}
