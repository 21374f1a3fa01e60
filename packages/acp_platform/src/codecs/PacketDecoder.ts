export interface Decoded {
  readonly channelData: readonly Float32Array[]
  readonly samplesDecoded: number
}

/** Decodes what a file is cut into, in its order. */
export interface PacketDecoder {
  readonly ready: Promise<void>
  decodePackets(packets: readonly Uint8Array[]): Decoded | Promise<Decoded>
  free(): void
}
