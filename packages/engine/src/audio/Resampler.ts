// Written out by hand, it takes four fifths of the time of plain loops, and half in stereo: `npm run bench -- Resampler`.

import { type AudioContent, sectionFrames } from './AudioContent.ts'
import { gentleHalver, sharpHalver } from './Halver.ts'
import { type Kernel, placeBits, places, sharpKernels } from './Kernel.ts'

/**
 * Mono kernels of exactly this many taps go to `interpolateSlowly`, whose sixteen variables are
 * written out for that length. Changing the number alone would break it.
 */
const slowTaps = 16

/**
 * Takes the first kernel whose own speed reaches the one asked for, so the list has to run from
 * slow to fast. Beyond the fastest, the last one has to do.
 */
function kernelFor(speed: number): Kernel {
  let index = 0
  while (index < sharpKernels.length - 1 && (sharpKernels[index] as Kernel).speed < speed) index++
  return sharpKernels[index] as Kernel
}

/**
 * Three halvings bring a speed of 16 down to a step of 2. Anything faster leaves a larger step to
 * the kernel.
 */
const mostHalvings = 3
/** Samples at the lowest rate that halving looks at beyond those that it gives. */
const halvingMargin = 32
/**
 * Each halving needs about twice as many samples as it gives, so this is shared out: after three,
 * only 4096 / 8 = 512 places count at the lowest rate.
 */
const windowFrames = 4096

/**
 * Reads audio at any speed; up to sixteen times its own, nothing folds back. One serves all that sound in one thread:
 * it keeps nothing from call to call.
 */
export class Resampler {
  /**
   * Room for samples that are copied or halved. Each `provide` overwrites it, so what it holds
   * counts only until the next piece.
   */
  private readonly left = new Float32Array(windowFrames)
  private readonly right = new Float32Array(windowFrames)
  /** What `provide` has found, from index `origin` on. */
  private inLeft: Float32Array = this.left
  /**
   * With mono this is the same array as `inLeft`, so that code for two sides can read it
   * regardless.
   */
  private inRight: Float32Array = this.right
  /**
   * Above 0 only while `inLeft` and `inRight` are a block of the content itself.
   */
  private origin = 0

  /**
   * Writes `count` samples to `left` and `right` from index `at` on, beginning at frame `position` of the content
   * and going on by `speed` frames a sample. Mono goes to both sides.
   */
  read(
    content: AudioContent,
    position: number,
    speed: number,
    count: number,
    left: Float32Array,
    right: Float32Array,
    at: number,
  ): void {
    // Every sample falls on a frame, so copying is exact. With mono, `channels - 1` is 0 and both
    // sides get the same channel.
    if (speed === 1 && Number.isInteger(position)) {
      content.read(0, position, count, left, at)
      content.read(content.channels - 1, position, count, right, at)
      return
    }
    // What is played much faster leaves less of the treble: at half the rate it takes half the work.
    let halvings = 0
    // Speed 5 passes 2 and 4 but not 8: two halvings, which leave a step of 1.25. At 20 the limit
    // ends it at three, with a step of 2.5.
    while (speed >= 2 ** (halvings + 1) && halvings < mostHalvings) halvings++
    const step = speed / 2 ** halvings
    const sharp = kernelFor(step)
    // What a piece may span at the lowest rate. With two halvings and 16 taps that is 1024 - 16 -
    // 32 = 976 samples, or 780 of the result at a step of 1.25.
    const room = windowFrames / 2 ** halvings - sharp.taps - halvingMargin
    // At least one, or the loop below would never get on.
    const longest = Math.max(1, (room / step) | 0)
    for (let done = 0, part = 0; done < count; done += part) {
      part = Math.min(count - done, longest)
      let kernel = sharp
      if (halvings === 0) {
        // Worked out from `position` anew for each piece, so that rounding does not add up.
        const place = position + done * speed
        const section = Math.floor(place / sectionFrames)
        // Ends the piece with the last sample that begins in this section, since the next section
        // may need another kernel. With 10 frames left at speed 1.5 that makes 7 samples: the
        // seventh lies at 9, the eighth would lie at 10.5. `place` is always short of the
        // section's end, so there is at least one.
        part = Math.min(part, Math.ceil(((section + 1) * sectionFrames - place) / speed))
        const light = content.lightKernel(section)
        // A section may have no light kernel, and one that it has serves only up to its own speed.
        // Otherwise the sharp one stays.
        if (light && speed <= light.speed) kernel = light
      }
      // The same place, counted in frames of the lowest rate.
      const from = (position + done * speed) / 2 ** halvings
      const frame = Math.floor(from)
      // Half the taps lie up to and including `frame`, half behind it: with 16, from `frame - 7`
      // to `frame + 8`. The one sample more covers the fraction at which the piece begins, and
      // rounding up to the next frame.
      this.provide(content, halvings, frame - kernel.taps / 2 + 1, ((part * step) | 0) + kernel.taps + 1)
      // The half makes the `| 0` in the loops round to the nearest place instead of down.
      const start = (from - frame) * places + 0.5
      this.interpolate(content.channels > 1, kernel, start, step * places, part, left, right, at + done)
    }
  }

  /** Finds `count` samples of the content, at an ever lower rate with each of the halvings. */
  private provide(
    content: AudioContent,
    halvings: number,
    first: number,
    count: number,
    { reach, halve } = sharpHalver,
  ): void {
    // The halver goes unused here: the recursion ends with the samples as they are.
    if (halvings === 0) {
      this.find(content, first, count)
      return
    }
    // The halver looks `reach` samples beyond both ends: for 50 from 100 on, it needs those from
    // 200 - `reach` up to 300 + `reach`. The default applies only to the outermost call, so the
    // sharp halver does the last halving and the gentle one those before it.
    this.provide(content, halvings - 1, 2 * first - reach, 2 * (count + reach), gentleHalver)
    // From the second halving on, source and target are the same array. That works only as long as
    // `halve` does not overwrite what it has yet to read.
    halve(this.inLeft, this.origin, this.left, count)
    if (content.channels > 1) halve(this.inRight, this.origin, this.right, count)
    // Only after both sides: until then `inRight` and `origin` still describe the source.
    this.useWindow(content)
  }

  /**
   * Leaves the samples where they are if one block has them all, and otherwise joins them in the
   * window. Both ways set all three of `inLeft`, `inRight` and `origin`.
   */
  private find(content: AudioContent, first: number, count: number): void {
    const block = content.blockWith(first, count)
    if (block) {
      this.inLeft = block[0] as Float32Array
      this.inRight = block[content.channels - 1] as Float32Array
      // In blocks of 4096, frame 5000 is at index 904.
      this.origin = first % content.blockFrames
      return
    }
    content.read(0, first, count, this.left)
    if (content.channels > 1) content.read(1, first, count, this.right)
    this.useWindow(content)
  }

  /**
   * Has to follow everything that fills the window, or the loops would go on reading an earlier
   * block at its old origin.
   */
  private useWindow({ channels }: AudioContent): void {
    this.inLeft = this.left
    this.inRight = channels > 1 ? this.right : this.left
    this.origin = 0
  }

  /**
   * Chooses the loop by the number of taps first: those for 4 and 8 fill both sides even with
   * mono. The mono loops for longer kernels fill only the left, which is then copied.
   */
  private interpolate(
    isStereo: boolean,
    kernel: Kernel,
    start: number,
    step: number,
    count: number,
    left: Float32Array,
    right: Float32Array,
    at: number,
  ): void {
    const { inLeft, inRight, origin } = this
    if (kernel.taps === 4)
      interpolateFour(inLeft, inRight, origin, kernel, start, step, count, left, right, at)
    else if (kernel.taps === 8)
      interpolateEight(inLeft, inRight, origin, kernel, start, step, count, left, right, at)
    else if (isStereo) interpolateBoth(inLeft, inRight, origin, kernel, start, step, count, left, right, at)
    else {
      if (kernel.taps === slowTaps) interpolateSlowly(inLeft, origin, kernel, start, step, count, left, at)
      else interpolateFast(inLeft, origin, kernel, start, step, count, left, at)
      for (let i = at; i < at + count; i++) right[i] = left[i] as number
    }
  }
}

// Places are counted in whole numbers: fractions would take up to a third longer.

/** For the kernels of 16 taps. Most samples are needed again at once, so they stay at hand. */
function interpolateSlowly(
  input: Float32Array,
  origin: number,
  { weights }: Kernel,
  start: number,
  step: number,
  count: number,
  into: Float32Array,
  at: number,
): void {
  // No index follows -2 or equals it, so the first sample loads all sixteen. With -1, frame 0
  // would pass for a step by one and find zeros.
  let last = -2
  let a = 0
  let b = 0
  let c = 0
  let d = 0
  let e = 0
  let f = 0
  let g = 0
  let h = 0
  let i = 0
  let j = 0
  let k = 0
  let l = 0
  let m = 0
  let n = 0
  let o = 0
  let p = 0
  for (let done = 0; done < count; done++) {
    // Multiplied rather than summed up, so that the error of `step` does not grow along the piece.
    const place = (start + done * step) | 0
    // The bits above `placeBits` count frames, those below choose the weights. This needs `places`
    // to be 2 ** `placeBits`.
    const frame = origin + (place >> placeBits)
    // One frame on, fifteen of the sixteen are still there and move down. The order matters: each
    // is read before it is overwritten. On the same frame, as happens below speed 1, nothing has
    // to be loaded.
    if (frame === last + 1) {
      a = b
      b = c
      c = d
      d = e
      e = f
      f = g
      g = h
      h = i
      i = j
      j = k
      k = l
      l = m
      m = n
      n = o
      o = p
      p = input[frame + 15] as number
    } else if (frame !== last) {
      // The first sample, or a leap over at least one frame, as happens above speed 1.
      a = input[frame] as number
      b = input[frame + 1] as number
      c = input[frame + 2] as number
      d = input[frame + 3] as number
      e = input[frame + 4] as number
      f = input[frame + 5] as number
      g = input[frame + 6] as number
      h = input[frame + 7] as number
      i = input[frame + 8] as number
      j = input[frame + 9] as number
      k = input[frame + 10] as number
      l = input[frame + 11] as number
      m = input[frame + 12] as number
      n = input[frame + 13] as number
      o = input[frame + 14] as number
      p = input[frame + 15] as number
    }
    last = frame
    // Weights lie in rows of 16, one row for each place between two frames.
    const row = (place & (places - 1)) * 16
    into[at + done] =
      a * (weights[row] as number) +
      b * (weights[row + 1] as number) +
      c * (weights[row + 2] as number) +
      d * (weights[row + 3] as number) +
      (e * (weights[row + 4] as number) +
        f * (weights[row + 5] as number) +
        g * (weights[row + 6] as number) +
        h * (weights[row + 7] as number)) +
      (i * (weights[row + 8] as number) +
        j * (weights[row + 9] as number) +
        k * (weights[row + 10] as number) +
        l * (weights[row + 11] as number)) +
      (m * (weights[row + 12] as number) +
        n * (weights[row + 13] as number) +
        o * (weights[row + 14] as number) +
        p * (weights[row + 15] as number))
  }
}

/**
 * For mono with any other number of taps. It has to be a multiple of four, or the loop would run
 * into the next row of weights.
 */
function interpolateFast(
  input: Float32Array,
  origin: number,
  { taps, weights }: Kernel,
  start: number,
  step: number,
  count: number,
  into: Float32Array,
  at: number,
): void {
  for (let i = 0; i < count; i++) {
    const place = (start + i * step) | 0
    const frame = origin + (place >> placeBits)
    // Four sums at once: a single one would wait for itself at every sample.
    let a = 0
    let b = 0
    let c = 0
    let d = 0
    // `j` goes through the samples and `k` through their row of weights, in step.
    for (let j = frame, end = frame + taps, k = (place & (places - 1)) * taps; j < end; j += 4, k += 4) {
      a += (weights[k] as number) * (input[j] as number)
      b += (weights[k + 1] as number) * (input[j + 1] as number)
      c += (weights[k + 2] as number) * (input[j + 2] as number)
      d += (weights[k + 3] as number) * (input[j + 3] as number)
    }
    into[at + i] = a + b + (c + d)
  }
}

/** Two channels share their weights. */
function interpolateBoth(
  inLeft: Float32Array,
  inRight: Float32Array,
  origin: number,
  { taps, weights }: Kernel,
  start: number,
  step: number,
  count: number,
  left: Float32Array,
  right: Float32Array,
  at: number,
): void {
  for (let i = 0; i < count; i++) {
    const place = (start + i * step) | 0
    const frame = origin + (place >> placeBits)
    let l = 0
    let r = 0
    let nextL = 0
    let nextR = 0
    // Two taps a round, so their number has to be even. Stereo kernels of 16 taps come here too.
    for (let j = frame, end = frame + taps, k = (place & (places - 1)) * taps; j < end; j += 2, k += 2) {
      const weight = weights[k] as number
      const nextWeight = weights[k + 1] as number
      l += weight * (inLeft[j] as number)
      r += weight * (inRight[j] as number)
      nextL += nextWeight * (inLeft[j + 1] as number)
      nextR += nextWeight * (inRight[j + 1] as number)
    }
    left[at + i] = l + nextL
    right[at + i] = r + nextR
  }
}

/** The light kernels are written out for both sides. */
function interpolateFour(
  inLeft: Float32Array,
  inRight: Float32Array,
  origin: number,
  { weights }: Kernel,
  start: number,
  step: number,
  count: number,
  left: Float32Array,
  right: Float32Array,
  at: number,
): void {
  for (let i = 0; i < count; i++) {
    const place = (start + i * step) | 0
    const frame = origin + (place >> placeBits)
    // Both sides lie at the same place, so one row serves them.
    const row = (place & (places - 1)) * 4
    const a = weights[row] as number
    const b = weights[row + 1] as number
    const c = weights[row + 2] as number
    const d = weights[row + 3] as number
    left[at + i] =
      a * (inLeft[frame] as number) +
      b * (inLeft[frame + 1] as number) +
      (c * (inLeft[frame + 2] as number) + d * (inLeft[frame + 3] as number))
    right[at + i] =
      a * (inRight[frame] as number) +
      b * (inRight[frame + 1] as number) +
      (c * (inRight[frame + 2] as number) + d * (inRight[frame + 3] as number))
  }
}

/**
 * Like `interpolateFour`, it works out mono twice instead of copying it.
 */
function interpolateEight(
  inLeft: Float32Array,
  inRight: Float32Array,
  origin: number,
  { weights }: Kernel,
  start: number,
  step: number,
  count: number,
  left: Float32Array,
  right: Float32Array,
  at: number,
): void {
  for (let i = 0; i < count; i++) {
    const place = (start + i * step) | 0
    const frame = origin + (place >> placeBits)
    const row = (place & (places - 1)) * 8
    const a = weights[row] as number
    const b = weights[row + 1] as number
    const c = weights[row + 2] as number
    const d = weights[row + 3] as number
    const e = weights[row + 4] as number
    const f = weights[row + 5] as number
    const g = weights[row + 6] as number
    const h = weights[row + 7] as number
    left[at + i] =
      a * (inLeft[frame] as number) +
      b * (inLeft[frame + 1] as number) +
      (c * (inLeft[frame + 2] as number) + d * (inLeft[frame + 3] as number)) +
      (e * (inLeft[frame + 4] as number) +
        f * (inLeft[frame + 5] as number) +
        (g * (inLeft[frame + 6] as number) + h * (inLeft[frame + 7] as number)))
    right[at + i] =
      a * (inRight[frame] as number) +
      b * (inRight[frame + 1] as number) +
      (c * (inRight[frame + 2] as number) + d * (inRight[frame + 3] as number)) +
      (e * (inRight[frame + 4] as number) +
        f * (inRight[frame + 5] as number) +
        (g * (inRight[frame + 6] as number) + h * (inRight[frame + 7] as number)))
  }
}
