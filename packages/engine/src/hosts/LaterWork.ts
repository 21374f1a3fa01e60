/**
 * Work of the audio thread that can wait for a moment. While something sounds, each piece has a block of its own, in which
 * no message has come: together they would take too long.
 */
export class LaterWork {
  private readonly pieces: (() => void)[] = []
  private sounds = false
  private isDisturbed = false

  readonly add = (piece: () => void): void => {
    if (this.sounds) this.pieces.push(piece)
    else void Promise.resolve().then(piece)
  }

  /** To be called before each message is handled. No more blocks may follow: somebody can have stopped the sound. */
  disturb(): void {
    if (this.isDisturbed) this.finish()
    this.isDisturbed = true
  }

  /** To be called before each block. */
  goOn(sounds: boolean): void {
    this.sounds = sounds
    if (!sounds) this.finish()
    else if (!this.isDisturbed) this.pieces.shift()?.()
    this.isDisturbed = false
  }

  /** No blocks follow until `goOn` is called again. */
  stop(): void {
    this.sounds = false
    this.finish()
  }

  /** Does at once what waits. */
  finish(): void {
    for (const piece of this.pieces.splice(0)) piece()
  }
}
