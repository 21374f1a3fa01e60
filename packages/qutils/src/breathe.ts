declare const scheduler: { yield?(): Promise<void> } | undefined

/** Milliseconds of work after which the page may draw, and answer touches. */
const spell = 5
let since = 0

/** To be awaited between two pieces of work. It takes time only once they have gone on for a while. */
export async function breathe(): Promise<void> {
  if (performance.now() - since < spell) return
  const next = typeof scheduler === 'undefined' ? undefined : scheduler.yield?.()
  await (next ?? new Promise<void>((resolve) => setTimeout(resolve, 0)))
  since = performance.now()
}
