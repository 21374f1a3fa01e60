/** A port whose other end is closed: what is sent there is gone. */
interface Drain {
  postMessage(message: undefined, transfer: readonly ArrayBuffer[]): void
}

declare const MessageChannel:
  | (new () => { readonly port1: Drain; readonly port2: { close(): void } })
  | undefined

/** Audio worklets can't open one. They have their memory freed elsewhere, since that takes long. */
const drain = typeof MessageChannel === 'undefined' ? undefined : openDrain(new MessageChannel())

function openDrain({ port1, port2 }: InstanceType<NonNullable<typeof MessageChannel>>): Drain {
  port2.close()
  return port1
}

/**
 * Frees samples at once. Threads that rest now and then don't notice for minutes that nobody needs them. What came from
 * a file or from another thread has to be sent on for that: merely detached, it stays in memory, and the collector
 * thinks that it is gone.
 */
export function discard({ buffer }: ArrayBufferView): void {
  // Those that went to another thread are gone already.
  if (buffer instanceof ArrayBuffer && buffer.byteLength > 0) drain?.postMessage(undefined, [buffer])
}
