/** Where samples lie while no engine needs them. */
export interface SampleStore {
  /** Gives the place by which they are found again. */
  write(samples: Float32Array<ArrayBuffer>): number
  /** `spare` may be filled and given back when it has that length. */
  read(place: number, length: number, spare: Float32Array<ArrayBuffer> | undefined): Float32Array<ArrayBuffer>
  free(place: number): void
}

/** Samples in the memory of this very process. Engines read them where they lie. */
export class MemorySampleStore implements SampleStore {
  private readonly places = new Map<number, Float32Array<ArrayBuffer>>()
  private last = 0

  write(samples: Float32Array<ArrayBuffer>): number {
    this.places.set(++this.last, samples)
    return this.last
  }

  read(place: number): Float32Array<ArrayBuffer> {
    return this.places.get(place) ?? new Float32Array()
  }

  free(place: number): void {
    this.places.delete(place)
  }
}
