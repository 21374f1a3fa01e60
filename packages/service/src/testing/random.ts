/** QUAVELLA_SEED repeats the choices of a run, QUAVELLA_SECONDS makes it longer. */
export const seed = Number(process.env.QUAVELLA_SEED ?? Date.now() % 1_000_000)
export const seconds = Number(process.env.QUAVELLA_SECONDS ?? 4)

/** Numbers from 0 to below `end` that follow from the seed, so that a run of a test can be repeated. */
export function createRandom(seed: number): (end: number) => number {
  let state = seed
  return (end) => {
    state = (Math.imul(state, 1_103_515_245) + 12_345) >>> 0
    return Math.floor((state / 2 ** 32) * end)
  }
}
