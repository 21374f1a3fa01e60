/**
 * Gathers the short runs of samples that the audio thread delivers into blocks of a thirtieth of a
 * second, and posts each full block. `process` fills arrays that are kept between its calls;
 * `send` gives them away, so the next block begins with new ones.
 */
declare const sampleRate: number
declare function registerProcessor(name: string, processor: new () => AudioWorkletProcessor): void
declare class AudioWorkletProcessor {
  readonly port: { postMessage(message: unknown, transfer: readonly Transferable[]): void }
}

/** Thirty times a second: often enough for a level that moves. */
const blockFrames = Math.round(sampleRate / 30)

/** Posts what comes in, in blocks with one array for each channel. */
class CaptureProcessor extends AudioWorkletProcessor {
  private channels: Float32Array<ArrayBuffer>[] = []
  private frames = 0

  process([input = []]: readonly (readonly Float32Array[])[]): boolean {
    const length = input[0]?.length ?? 0
    // One run may end a block and begin the next: at 48000 Hz a block has 1600 frames, so twelve
    // runs of 128 leave 64 missing, and the thirteenth gives 64 to each block.
    for (let done = 0; done < length; ) {
      if (this.frames === 0) this.channels = input.map(() => new Float32Array(blockFrames))
      const count = Math.min(length - done, blockFrames - this.frames)
      for (const [index, block] of this.channels.entries()) {
        // The channels are fixed when a block begins. If the input has fewer in the middle of it,
        // the first one fills the gap.
        const samples = input[index] ?? input[0]
        if (samples) block.set(samples.subarray(done, done + count), this.frames)
      }
      done += count
      this.frames += count
      if (this.frames === blockFrames) this.send()
    }
    return true
  }

  private send(): void {
    // The buffers are transferred and can't be written here any more; setting `frames` to 0 makes
    // `process` allocate others.
    this.port.postMessage(
      this.channels,
      this.channels.map(({ buffer }) => buffer),
    )
    this.frames = 0
  }
}

registerProcessor('capture', CaptureProcessor)
