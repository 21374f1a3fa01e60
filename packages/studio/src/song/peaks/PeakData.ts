import { clamp } from '@quavella/qutils/numbers'

const levelCount = 8
/** The length of a bucket of the finest level, in seconds; each level's are twice as long as those before. */
const finest = 0.0005
/** Times are quotients: one that should be the start of a bucket may lie just before it. */
const tolerance = 5e-7

/** The loudest sample of each stretch of time, in an array that grows. */
class Level {
  private peaks: Float32Array<ArrayBuffer>
  length: number

  constructor(peaks = new Float32Array(0)) {
    this.peaks = peaks
    this.length = peaks.length
  }

  get all(): Float32Array<ArrayBuffer> {
    return this.peaks.slice(0, this.length)
  }

  get(bucket: number): number {
    return this.peaks[bucket] as number
  }

  add(bucket: number, peak: number): void {
    if (bucket < this.length) {
      this.peaks[bucket] = Math.max(this.get(bucket), Math.min(peak, 1))
      return
    }
    if (bucket >= this.peaks.length) {
      const grown = new Float32Array(Math.max(bucket + 1, this.peaks.length * 2, 256))
      grown.set(this.peaks)
      this.peaks = grown
    }
    this.peaks[bucket] = peak
    this.length = bucket + 1
  }

  largestBetween(from: number, to: number): number {
    let largest = 0
    for (let bucket = from; bucket < to; bucket++) largest = Math.max(largest, this.get(bucket))
    return largest
  }
}

/**
 * How loud audio is over time, in several resolutions, to draw it at any zoom. What is appended belongs to all
 * that were made from each other: only one may go on.
 */
export class PeakData {
  private readonly levels: readonly Level[]

  private constructor(levels: readonly Level[]) {
    this.levels = levels
  }

  static create(): PeakData {
    return new PeakData(Array.from({ length: levelCount }, () => new Level()))
  }

  /** From what another thread has found. */
  static ofLevels(levels: readonly Float32Array<ArrayBuffer>[]): PeakData {
    return new PeakData(levels.map((peaks) => new Level(peaks)))
  }

  toLevels(): Float32Array<ArrayBuffer>[] {
    return this.levels.map((level) => level.all)
  }

  private get finestLevel(): Level {
    return this.levels[0] as Level
  }

  get lengthInSeconds(): number {
    return this.finestLevel.length * finest
  }

  /** Another value, so that whoever compares sees that there is more. */
  append(
    channels: readonly Float32Array[],
    samplePosition: number,
    sampleRate: number,
    regionStartPosition = 0,
  ): PeakData {
    if (samplePosition < 0) throw new RangeError('samplePosition must be non-negative')
    const frames = channels[0]?.length ?? 0
    const bucketAt = (frame: number) =>
      Math.trunc(((samplePosition + frame) / sampleRate - regionStartPosition + tolerance) / finest)
    let start = 0
    while (start < frames) {
      const bucket = bucketAt(start)
      let end = start + 1
      while (end < frames && bucketAt(end) === bucket) end++
      if (bucket >= 0) this.add(bucket, peakOf(channels, start, end))
      start = end
    }
    return new PeakData(this.levels)
  }

  private add(bucket: number, peak: number): void {
    for (const [index, level] of this.levels.entries()) level.add(bucket >> index, peak)
  }

  /** The loudest sample in each of `count` stretches of `step` seconds from `start` on. */
  maxSamplesInRange(count: number, step: number, start: number): Float32Array {
    const index = clamp(Math.trunc(Math.log2(step / finest)), 0, levelCount - 1)
    const level = this.levels[index] as Level
    const duration = finest * 2 ** index
    const bucketAt = (seconds: number) => Math.ceil(seconds / duration - 0.5)
    const peaks = new Float32Array(count)
    let from = bucketAt(start)
    for (let part = 0; part < count; part++) {
      const to = bucketAt(start + step * (part + 1))
      // Stretches shorter than a bucket show the one that they lie in.
      peaks[part] = level.largestBetween(Math.max(from, 0), Math.min(Math.max(to, from + 1), level.length))
      from = to
    }
    return peaks
  }
}

/** Samples beyond full scale count only when they come first; the others up to it. */
function peakOf(channels: readonly Float32Array[], start: number, end: number): number {
  let first = 0
  let rest = 0
  for (const samples of channels) {
    first = Math.max(first, Math.abs(samples[start] as number))
    for (let frame = start + 1; frame < end; frame++)
      rest = Math.max(rest, Math.abs(samples[frame] as number))
  }
  return Math.max(first, Math.min(rest, 1))
}
