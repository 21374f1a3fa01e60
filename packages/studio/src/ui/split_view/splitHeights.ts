/** What the top half of a split view shows at least, in pixels. */
export const keptHeight = 138

/** The height of the top half, without what lies under the bottom's corners, when the bottom is open so far. */
export const topHeightOf = (height: number, value: number): number =>
  Math.floor(Math.max(0, (1 - value) * (height - keptHeight)) + keptHeight)
