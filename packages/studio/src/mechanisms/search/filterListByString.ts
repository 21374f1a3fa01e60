const wordsOf = (text: string) => text.toLowerCase().split(/\s+/)

/** The items whose words contain every word of the query, in their order: "gr pia" finds "Grand Piano". */
export function filterListByString<Item>(
  items: readonly Item[],
  query: string | undefined,
  textOf: (item: Item) => string,
): Item[] {
  const wanted = wordsOf(query ?? '')
  return items.filter((item) => {
    const words = wordsOf(textOf(item))
    return wanted.every((part) => words.some((word) => word.includes(part)))
  })
}
