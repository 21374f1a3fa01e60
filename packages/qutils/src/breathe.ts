declare const scheduler: { yield?(): Promise<void> } | undefined

/** Milliseconds of work after which the page may draw, and answer touches. */
export const spell = 5
let since = 0

/** To be awaited between two pieces of work. It takes time only once they have gone on for a while. */
export async function breathe(): Promise<void> {
  if (performance.now() - since < spell) return
  const next = typeof scheduler === 'undefined' ? undefined : scheduler.yield?.()
  await (next ?? nextTask())
  since = performance.now()
}

/** A timer would wait for some milliseconds after a few of them. */
const nextTask = () =>
  new Promise<void>((resolve) => {
    const { port1, port2 } = new MessageChannel()
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(undefined)
  })
