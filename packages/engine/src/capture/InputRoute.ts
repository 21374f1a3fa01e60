/** Which input channels feed which sides of a track, and what happens to them. */
export interface InputRoute {
  readonly record: boolean
  readonly monitored: boolean
  readonly wires: readonly { readonly source: number; readonly destination: number }[]
}

/** Adds the live input to the track's sound. What comes in on one side alone is heard on both. */
export function monitor(
  { wires }: InputRoute,
  input: readonly Float32Array[],
  at: number,
  frames: number,
  left: Float32Array,
  right: Float32Array,
): void {
  let mono = true
  for (let i = 0; i < wires.length; i++) if (wires[i]?.destination !== 0) mono = false
  for (let i = 0; i < wires.length; i++) {
    const wire = wires[i]
    const samples = wire && input[wire.source]
    if (!samples) continue
    if (mono || wire.destination === 0) add(samples, at, frames, left)
    if (mono || wire.destination === 1) add(samples, at, frames, right)
  }
}

export function add(samples: Float32Array, at: number, frames: number, into: Float32Array, offset = 0): void {
  for (let i = 0; i < frames; i++)
    into[offset + i] = (into[offset + i] as number) + (samples[at + i] as number)
}
