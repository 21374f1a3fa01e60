/** Reads one part of an immutable whole and replaces it. */
export interface Lens<Whole, Part> {
  get(whole: Whole): Part
  set(whole: Whole, part: Part): Whole
}
