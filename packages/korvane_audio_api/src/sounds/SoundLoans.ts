/*
 * Connects one engine to the shared archive. `lend` takes a recording into use and announces it,
 * `serve` answers requests for blocks, and `takeBack` ends the use. The map of loans decides what
 * is still valid: whatever arrives late is checked against it before it is supplied.
 */
import type { AudioSupply, AudioWanted } from '@quavella/korvane_flat/FlatAudio'
import { blockFrames, type Samples, type SoundSource } from './convertSource.ts'
import type { Sound } from './Sound.ts'
import type { SoundArchive } from './SoundArchive.ts'

interface Loan {
  readonly key: string
  sound: Sound | undefined
}

/** What one engine has of the archive, under its own numbers. */
export class SoundLoans {
  private readonly archive: SoundArchive
  private readonly sampleRate: number
  private readonly supply: (supply: AudioSupply, transfer: ArrayBuffer[]) => void
  private readonly loans = new Map<number, Loan>()

  constructor(
    archive: SoundArchive,
    sampleRate: number,
    supply: (supply: AudioSupply, transfer: ArrayBuffer[]) => void,
  ) {
    this.archive = archive
    this.sampleRate = sampleRate
    this.supply = supply
  }

  /** Completes when the beginning can be played; fails when nothing of it can. */
  async lend(audio: number, name: string, open: () => Promise<SoundSource>): Promise<void> {
    // The rate is part of the key, as in "48000 song", because the archive keeps converted
    // samples.
    const loan: Loan = { key: `${this.sampleRate} ${name}`, sound: undefined }
    this.loans.set(audio, loan)
    // Compares the loan itself, as its number may have been lent anew during the wait.
    const isKept = () => this.loans.get(audio) === loan
    loan.sound = await this.archive.use(loan.key, this.sampleRate, open).catch((error) => {
      // Taking back the last use makes the archive reject the beginning. That is no failure for
      // the caller, so only a loan still held passes the error on.
      if (isKept()) throw error
      return undefined
    })
    if (!loan.sound || !isKept()) return
    const { channels, frames } = loan.sound
    this.supply({ type: 'AudioAnnounce', audio, channels, frames, blockFrames }, [])
  }

  hurry(audio: number): void {
    const loan = this.loans.get(audio)
    if (loan) this.archive.hurry(loan.key)
  }

  takeBack(audio: number): void {
    const loan = this.loans.get(audio)
    if (!loan) return
    // From here on, blocks still on their way are dropped in `serve`.
    this.loans.delete(audio)
    this.archive.free(loan.key)
    this.supply({ type: 'AudioRelease', audio }, [])
  }

  serve({ blocks, spare }: AudioWanted): void {
    // A copy, since `take` pops from it. The blocks share it, so no spare array is used twice.
    const arrays = [...spare] as Samples[]
    for (const { audio, index } of blocks) {
      const loan = this.loans.get(audio)
      loan?.sound?.take(index, arrays, (channels) => {
        if (this.loans.get(audio) !== loan) return
        const transfer = channels.map(({ buffer }) => buffer)
        this.supply({ type: 'AudioBlock', audio, index, channels }, transfer)
      })
    }
  }

  close(): void {
    for (const audio of [...this.loans.keys()]) this.takeBack(audio)
  }
}
