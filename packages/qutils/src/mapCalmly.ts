import { breathe } from './breathe.ts'

/** As `map`, for more items than fit between two frames. */
export async function mapCalmly<Item, Outcome>(
  items: readonly Item[],
  change: (item: Item) => Outcome,
): Promise<Outcome[]> {
  const outcomes: Outcome[] = []
  for (const item of items) {
    outcomes.push(change(item))
    await breathe()
  }
  return outcomes
}
