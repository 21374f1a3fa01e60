/** Where each row begins, and behind the last one where the list ends. */
export function placeRows(heights: readonly number[]): readonly number[] {
  const places = [0]
  for (const [index, height] of heights.entries()) places.push((places[index] as number) + height)
  return places
}

/** The row that covers this place; outside of the list the nearest one. */
export function rowAt(places: readonly number[], place: number): number {
  let [low, high] = [0, Math.max(0, places.length - 2)]
  while (low < high) {
    const middle = (low + high + 1) >>> 1
    if ((places[middle] as number) <= place) low = middle
    else high = middle - 1
  }
  return low
}
