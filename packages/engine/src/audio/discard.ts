/** Frees samples at once. Threads that rest now and then don't notice for minutes that nobody needs them. */
export function discard({ buffer }: ArrayBufferView): void {
  // Those that went to another thread are gone already. Browsers before 2024 can't do it.
  if (buffer instanceof ArrayBuffer && buffer.byteLength > 0) buffer.transfer?.(0)
}
