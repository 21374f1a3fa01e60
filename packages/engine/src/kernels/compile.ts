/** Makes what the code of a module exports, each time with a memory of its own. */
export function compile<Exports>(code: string): () => Exports {
  const bytes = Uint8Array.from(code.match(/../g) ?? [], (byte) => Number.parseInt(byte, 16))
  const module = new WebAssembly.Module(bytes)
  return () => new WebAssembly.Instance(module).exports as Exports
}
