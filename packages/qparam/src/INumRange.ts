import { clamp } from '@quavella/qutils/numbers'

/**
 * A range of numbers from `start` to `end`.
 * @public All of it, for whoever calculates with ranges.
 */
export class INumRange {
  readonly start: number
  readonly end: number

  constructor(start: number, end: number) {
    this.start = start
    this.end = end
  }

  get length(): number {
    return this.end - this.start
  }

  get isEmpty(): boolean {
    return this.end === this.start
  }

  /** Both ends belong to the range. */
  contains(value: number): boolean {
    return this.start <= value && value <= this.end
  }

  /** Ranges that only touch do not overlap. */
  overlaps(other: INumRange): boolean {
    return other.end > this.start && other.start < this.end
  }

  /** Where the value lies between the ends, as 0 to 1; 0 in an empty range. */
  inverseLerp(value: number): number {
    return this.isEmpty ? 0 : (value - this.start) / this.length
  }

  inverseLerpClamp(value: number): number {
    return clamp(this.inverseLerp(value), 0, 1)
  }

  /** Moves the value by whole lengths into the range; `end` itself becomes `start`. */
  wrap(value: number): number {
    const rest = (value - this.start) % this.length
    return this.start + (rest < 0 ? rest + this.length : rest)
  }

  copy({ start = this.start, end = this.end }: { start?: number; end?: number }): INumRange {
    return new INumRange(start, end)
  }

  equals(other: unknown): boolean {
    return other instanceof INumRange && this.start === other.start && this.end === other.end
  }

  toString(): string {
    return `(${this.start}, ${this.end})`
  }
}
