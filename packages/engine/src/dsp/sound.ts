/** Small operations on the first frames of a pair of channels. */

export function clear(left: Float32Array, right: Float32Array, frames: number): void {
  for (let i = 0; i < frames; i++) {
    left[i] = 0
    right[i] = 0
  }
}

export function copy(from: Float32Array, to: Float32Array, frames: number): void {
  for (let i = 0; i < frames; i++) to[i] = from[i] as number
}

/** Multiplies by a gain that moves in a straight line. */
export function scale(samples: Float32Array, frames: number, from: number, to: number): void {
  if (from === 1 && to === 1) return
  const slope = (to - from) / frames
  for (let i = 0; i < frames; i++) samples[i] = (samples[i] as number) * (from + slope * (i + 1))
}

/** Adds the samples, times a gain that moves in a straight line, from index `at` on. */
export function mix(
  samples: Float32Array,
  into: Float32Array,
  frames: number,
  from: number,
  to: number,
  at = 0,
): void {
  // With a second index beside `i` it takes a quarter longer.
  if (from === to) {
    for (let i = 0; i < frames; i++) into[at + i] = (into[at + i] as number) + (samples[i] as number) * to
    return
  }
  const slope = (to - from) / frames
  for (let i = 0; i < frames; i++)
    into[at + i] = (into[at + i] as number) + (samples[i] as number) * (from + slope * (i + 1))
}

/** Puts a share of the samples, which moves in a straight line, in the place of as much of what is there. */
export function blend(
  samples: Float32Array,
  into: Float32Array,
  frames: number,
  from: number,
  to: number,
): void {
  const slope = (to - from) / frames
  for (let i = 0; i < frames; i++) {
    const there = into[i] as number
    into[i] = there + ((samples[i] as number) - there) * (from + slope * (i + 1))
  }
}

/** Costs nothing for a block that sounds: its first samples tell. */
export function isSilent(left: Float32Array, right: Float32Array, frames: number): boolean {
  for (let i = 0; i < frames; i++)
    if (Math.abs(left[i] as number) > 1e-9 || Math.abs(right[i] as number) > 1e-9) return false
  return true
}

/** Whether both channels are the same, as those of a voice or a guitar mostly are. */
export function areAlike(left: Float32Array, right: Float32Array, frames: number): boolean {
  for (let i = 0; i < frames; i++) if (left[i] !== right[i]) return false
  return true
}
