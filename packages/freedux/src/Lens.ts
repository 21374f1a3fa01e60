/** Reads one part of an immutable whole and replaces it. */
export interface Lens<Whole, Part> {
  get(whole: Whole): Part
  set(whole: Whole, part: Part): Whole
}

export const composeLenses = <Whole, Middle, Part>(
  outer: Lens<Whole, Middle>,
  inner: Lens<Middle, Part>,
): Lens<Whole, Part> => ({
  get: (whole) => inner.get(outer.get(whole)),
  set: (whole, part) => outer.set(whole, inner.set(outer.get(whole), part)),
})
