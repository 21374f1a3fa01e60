/** The items whose words contain every word of the query, in their order: "gr pia" finds "Grand Piano". */
export function filterListByString<Item>(
  items: readonly Item[],
  query: string | undefined,
  textOf: (item: Item) => string,
): Item[] {
  // Without spaces in it, what stands in the text stands in one of its words.
  const wanted = (query ?? '').toLowerCase().split(/\s+/)
  return items.filter((item) => {
    const text = textOf(item).toLowerCase()
    return wanted.every((part) => text.includes(part))
  })
}
