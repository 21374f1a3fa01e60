import type { SoundSource } from './convertSource.ts'
import type { SampleStore } from './SampleStore.ts'
import { Sound } from './Sound.ts'

/** Sounds that are read at the same time. */
const mostReaders = 4

/** Most notes of instruments are shorter. */
const blocksOfFirstTurn = 4

/**
 * Recordings take turns, since each that is being read takes a megabyte, and to go on with it later takes a while. After
 * each turn, twice as much of it has been read.
 */
const turnOf = ({ progress }: Sound): number =>
  Math.floor(Math.log2(Math.max(1, (2 * progress) / blocksOfFirstTurn)))

/** A recording that somebody uses. */
class Holding {
  users = 0
  /** Nothing can be done for it now. */
  idle = false
  /** Above 0 when somebody waits for it, the highest for what was asked for last. */
  hurry = 0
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
    const { sound } = this
    if (!sound) return this.hurry > 0 ? -0.5 : 0.1
    if (sound.wanted) return -1
    // A turn that has begun ends before another one begins.
    return turnOf(sound) + (sound.isBeingRead ? 0 : 0.2)
  }

  async goOn(): Promise<void> {
    this.idle = true
    try {
      this.sound ??= await this.open()
      const turn = turnOf(this.sound)
      if (!this.sound.complete) await this.sound.readOn()
      this.beginning.resolve(this.sound)
      if (turnOf(this.sound) > turn) await this.sound.rest()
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
  private lastHurry = 0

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

  /** Begins with it before all that a song needs. */
  hurry(key: string): void {
    const holding = this.holdings.get(key)
    if (holding) holding.hurry = ++this.lastHurry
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
    for (const holding of this.holdings.values())
      if (!holding.idle && (!chosen || goesBefore(holding, chosen))) chosen = holding
    return chosen
  }
}

/** Among equals the order stays, since a song asks first for what sounds first. Of what is hurried, the last goes first. */
const goesBefore = (holding: Holding, earlier: Holding): boolean =>
  holding.rank < earlier.rank || (holding.rank === earlier.rank && holding.hurry > earlier.hurry)
