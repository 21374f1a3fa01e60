import { StorageKey } from '@quavella/acp/storage/StorageApi'
import type { FileStorage, StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { UserState } from '@quavella/acp/user/UserState'
import type { BaseStore } from '@quavella/freedux/Store'
import { Logger } from '@quavella/qlogger/Logger'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { integer, list, number, optional, type ReadBy, record, text } from '@quavella/qutils/codecs'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { Take, TakePlace } from './Take.ts'

const folder = 'takes'
/** Among the ideas: which songs have takes on this device. */
const songFolder = 'songs'
const description = record({
  trackId: text,
  startPosition: number,
  startBeat: optional(number),
  before: optional(list(text)),
  latency: number,
  sampleRate: integer,
  numberOfChannels: integer,
})
type Description = ReadBy<typeof description>

/** In seconds: so much of a take is lost when the page dies in the midst of it, and what a write takes. */
const pieceLength = 1
/** A busy device takes seconds for each file, but not longer for a few at once. */
const mostWrites = 3

/**
 * In milliseconds: a page that ends gives its locks back by and by, and another one may be asking the service about a
 * take. Whoever keeps one for longer is singing.
 */
const patience = 30_000

const logger = new Logger('TakeKeeper')

/** Where the user's ideas lie on the device that belong to no project yet. Others may share the device. */
export const ideasOf = (store: BaseStore): string =>
  `ideas-${store.rootStateStream.value.get(UserState).user?.id}`

const placedMark = 'placed'

/** Whoever records has the lock, and the browser gives it back even if the page dies. */
const lockOf = (takeId: string) => `${folder}/${takeId}`

/** Writes a take to the device while it is sung, since nobody can sing it a second time. */
export class TakeWriter {
  private readonly files: FileStorage
  readonly takeId = createUuid()
  private readonly release = Promise.withResolvers<void>()
  private readonly place: TakePlace
  private readonly sampleRate: number
  private pending: (readonly Float32Array[])[] = []
  private pendingFrames = 0
  /** Where the next piece begins. */
  private frames = 0
  private writes = 0
  private written: Promise<unknown> = Promise.resolve()

  constructor(files: FileStorage, place: TakePlace, sampleRate: number) {
    this.files = files
    this.place = place
    this.sampleRate = sampleRate
    void navigator.locks.request(lockOf(this.takeId), () => this.release.promise)
  }

  add(channels: readonly Float32Array[]): void {
    const [first] = channels
    if (!first) return
    if (this.frames === 0 && this.pending.length === 0) this.describe(channels.length)
    this.pending.push(channels)
    this.pendingFrames += first.length
    // A slow device gets fewer and longer pieces: it must not fall behind the singer.
    if (this.pendingFrames >= pieceLength * this.sampleRate && this.writes < mostWrites) this.flush()
  }

  /** The take is in its project: it is not to be placed there once more. */
  markPlaced(): void {
    void this.write(placedMark, new Blob(['placed']))
  }

  /** The take is safe elsewhere. */
  async forget(): Promise<void> {
    await this.written
    await removeTake(this.files, this.takeId)
    this.release.resolve()
  }

  /** The take stays on the device, until its project is open again. */
  async leave(): Promise<void> {
    if (this.pending.length > 0) this.flush()
    await this.written
    this.release.resolve()
  }

  private describe(numberOfChannels: number): void {
    const { trackId, startPosition, startBeat, before, latency } = this.place
    const { sampleRate } = this
    const fields = { trackId, startPosition, startBeat, before, latency, sampleRate, numberOfChannels }
    void this.write('about', new Blob([JSON.stringify(description.write(fields))]))
  }

  private flush(): void {
    const { channels, frames } = BufferAudioBlob.join(
      this.pending.map((block) => new BufferAudioBlob(block, this.sampleRate)),
    )
    this.pending = []
    this.pendingFrames = 0
    const piece = new Blob([...channels] as Float32Array<ArrayBuffer>[])
    this.writes++
    const name = String(this.frames).padStart(12, '0')
    this.frames += frames
    void this.write(name, piece).finally(() => {
      this.writes--
    })
  }

  /** At once: on a busy device each file may take seconds. */
  private write(name: string, content: Blob): Promise<void> {
    const written = this.files
      .write(new StorageKey(folder, this.takeId, name), content)
      .catch((error) => logger.warn('A piece of a take is only in memory', error))
    this.written = Promise.all([this.written, written])
    return written
  }
}

/** Other pages write takes too. */
async function listFiles(files: FileStorage): Promise<readonly StorageKey[]> {
  await files.lookAgain()
  return files.listKeys()
}

async function removeTake(files: FileStorage, takeId: string): Promise<void> {
  for (const key of await findPieces(files, takeId)) await files.delete(key)
}

/** With its description last, so that what is left of a removal can be removed too. */
async function findPieces(files: FileStorage, takeId: string): Promise<readonly StorageKey[]> {
  const keys = await listFiles(files)
  return keys
    .filter(({ segments: [first, second] }) => first === folder && second === takeId)
    .toSorted((a, b) => a.compareTo(b))
}

/** Keeps takes that are not in their project yet. */
export class TakeKeeper {
  private readonly storages: StorageManagerFactory

  constructor({ storageManagerFactory }: { storageManagerFactory: StorageManagerFactory }) {
    this.storages = storageManagerFactory
  }

  begin(projectId: string, place: TakePlace, sampleRate: number): TakeWriter {
    return new TakeWriter(this.filesOf(projectId), place, sampleRate)
  }

  /** As `begin`, for a song that somebody else may delete: `adopt` then finds the take. */
  beginInSong(ideasId: string, projectId: string, place: TakePlace, sampleRate: number): TakeWriter {
    const writer = this.begin(projectId, place, sampleRate)
    void this.noteSong(ideasId, projectId, writer.takeId)
    return writer
  }

  private async noteSong(ideasId: string, projectId: string, takeId: string): Promise<void> {
    try {
      const clue = new StorageKey(songFolder, projectId, takeId)
      await this.filesOf(ideasId).write(clue, new Blob([projectId]))
    } catch (error) {
      logger.warn('A take can only be found through its song', error)
    }
  }

  /** Makes ideas of the takes whose songs are gone. `isGone` is asked only about songs that have takes here. */
  async adopt(ideasId: string, isGone: (projectId: string) => Promise<boolean>): Promise<void> {
    const ideas = this.filesOf(ideasId)
    for (const clue of await listFiles(ideas)) {
      const [first, projectId, takeId] = clue.segments
      if (first !== songFolder || !projectId || !takeId) continue
      await navigator.locks.request(lockOf(takeId), { ifAvailable: true }, async (lock) => {
        if (!lock) return
        const files = this.filesOf(projectId)
        const pieces = await findPieces(files, takeId)
        if (pieces.length > 0 && !(await isGone(projectId))) return
        for (const key of pieces) {
          const piece = key.segments.at(-1) === placedMark ? undefined : await files.read(key)
          if (piece) await ideas.write(key, piece)
        }
        await removeTake(files, takeId)
        await ideas.delete(clue)
      })
    }
  }

  /** Whether the device has something that was sung in a song, and isn't safe elsewhere. */
  async hasTakes(projectId: string): Promise<boolean> {
    const keys = await listFiles(this.filesOf(projectId))
    return keys.some(({ segments: [first] }) => first === folder)
  }

  /** Keeps what the singer calls a take that is still on the device. */
  async name(projectId: string, takeId: string, name: string): Promise<void> {
    const key = new StorageKey(folder, takeId, 'name')
    await this.filesOf(projectId)
      .write(key, new Blob([name]))
      .catch((error) => logger.warn('The name of a take is only in memory', error))
  }

  /**
   * Hands on what pages left behind that ended in the midst of a take, one at a time. What fails, or answers false, is
   * tried again next time.
   */
  async recover(projectId: string, place: (take: Take) => Promise<boolean>): Promise<void> {
    const files = this.filesOf(projectId)
    const keys = await listFiles(files)
    const ids = new Set(keys.flatMap(({ segments: [first, id] }) => (first === folder && id ? id : [])))
    const order = new Sequencer()
    const recoverOne = async (id: string) => {
      const take = await readTake(files, id)
      if (!take || (await place(take))) await removeTake(files, id)
    }
    const failures: unknown[] = []
    const recoveries = Array.from(ids, async (id) => {
      const signal = AbortSignal.timeout(patience)
      const recovered = navigator.locks.request(lockOf(id), { signal }, () => order.run(() => recoverOne(id)))
      await recovered.catch((error) => error !== signal.reason && failures.push(error))
    })
    await Promise.all(recoveries)
    if (failures.length > 0) throw failures[0]
  }

  private filesOf(projectId: string): FileStorage {
    return this.storages.getProjectStorageManager(projectId).getFileStorage('project')
  }
}

/** None when nothing was sung yet. */
async function readTake(files: FileStorage, takeId: string): Promise<Take | undefined> {
  const about = await files.read(new StorageKey(folder, takeId, 'about'))
  if (!about) return undefined
  const { sampleRate, numberOfChannels, ...place } = description.read(JSON.parse(await about.text()))
  const keys = (await findPieces(files, takeId)).filter(({ segments }) => /^\d+$/.test(segments.at(-1) ?? ''))
  // There are hundreds. One after the other, they would keep the singer waiting.
  const found = await Promise.all(keys.map((key) => files.read(key)))
  const pieces: BufferAudioBlob[] = []
  let end = 0
  for (const [index, file] of found.entries()) {
    if (!file) continue
    // The page may have died while it was still writing an earlier piece.
    const gap = Number(keys[index]?.segments.at(-1)) - end
    if (gap > 0) pieces.push(BufferAudioBlob.create(gap, numberOfChannels, sampleRate))
    const piece = await readPiece(file, { sampleRate, numberOfChannels })
    pieces.push(piece)
    end += Math.max(0, gap) + piece.frames
  }
  if (pieces.length === 0) return undefined
  const name = await (await files.read(new StorageKey(folder, takeId, 'name')))?.text()
  const isPlaced = (await files.read(new StorageKey(folder, takeId, placedMark))) !== undefined
  return { ...place, id: takeId, name, isPlaced, blob: BufferAudioBlob.join(pieces) }
}

async function readPiece(
  piece: Blob,
  { sampleRate, numberOfChannels }: Pick<Description, 'sampleRate' | 'numberOfChannels'>,
): Promise<BufferAudioBlob> {
  const samples = new Float32Array(await piece.arrayBuffer())
  const frames = samples.length / numberOfChannels
  const channels = Array.from({ length: numberOfChannels }, (_, channel) =>
    samples.subarray(channel * frames, (channel + 1) * frames),
  )
  return new BufferAudioBlob(channels, sampleRate)
}
