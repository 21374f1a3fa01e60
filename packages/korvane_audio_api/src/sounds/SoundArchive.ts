import type { SoundSource } from './convertSource.ts'
import type { SampleStore } from './SampleStore.ts'
import { Sound } from './Sound.ts'

/** Sounds that are read at the same time. */
const mostReaders = 4

/** A recording that somebody uses. */
class Holding {
  users = 0
  /** Nothing can be done for it now. */
  idle = false
  private readonly open: () => Promise<Sound>
  private readonly beginning = Promise.withResolvers<Sound>()
  private sound: Sound | undefined
  private closed = false

  constructor(open: () => Promise<Sound>) {
    this.open = open
  }

  /** Completes when its beginning has been read; fails when nothing of it can be. */
  get begun(): Promise<Sound> {
    return this.beginning.promise
  }

  /** The lowest comes first: what engines wait for, what they may wait for soon, and then all evenly. */
  get rank(): number {
    if (!this.sound) return -1
    return this.sound.wanted ? -2 : this.sound.progress
  }

  async goOn(): Promise<void> {
    this.idle = true
    try {
      this.sound ??= await this.open()
      if (!this.sound.complete) await this.sound.readOn()
      this.beginning.resolve(this.sound)
      this.idle = this.sound.complete
    } catch (error) {
      this.beginning.reject(error)
    }
    if (this.closed) this.sound?.close()
  }

  close(): void {
    this.closed = true
    this.idle = true
    this.sound?.close()
    this.beginning.reject(new Error('The audio is no longer needed'))
  }
}

/** The audio of all engines of one place, decoded and converted once, outside their memory. */
export class SoundArchive {
  private readonly store: SampleStore
  private readonly holdings = new Map<string, Holding>()
  private readers = 0

  constructor(store: SampleStore) {
    this.store = store
  }

  /**
   * Completes when the beginning has been read. `key` stands for the same audio at the same sample rate; `open` is
   * called when it isn't here yet. Each use ends with `free`.
   */
  use(key: string, sampleRate: number, open: () => Promise<SoundSource>): Promise<Sound> {
    const holding =
      this.holdings.get(key) ?? new Holding(async () => new Sound(await open(), sampleRate, this.store))
    this.holdings.set(key, holding)
    holding.users++
    void this.read()
    return holding.begun
  }

  free(key: string): void {
    const holding = this.holdings.get(key)
    if (!holding || --holding.users > 0) return
    this.holdings.delete(key)
    holding.close()
  }

  private async read(): Promise<void> {
    if (this.readers === mostReaders) return
    this.readers++
    for (let next = this.choose(); next; next = this.choose()) await next.goOn()
    this.readers--
  }

  private choose(): Holding | undefined {
    let chosen: Holding | undefined
    // Among equals the newest: somebody may be waiting for a preview while a whole project loads.
    for (const holding of this.holdings.values())
      if (!holding.idle && !(chosen && chosen.rank < holding.rank)) chosen = holding
    return chosen
  }
}
