/*
 * Keeps blocks of samples under numbered places, in a file with synchronous access or else in a
 * map. `write` chooses the place and answers with it; `read` and `free` take that number. File and
 * map share one numbering, and a place is in the map just when the file did not take its samples,
 * so `read` asks the map first.
 */
import { StorageKey } from '@quavella/acp/storage/StorageApi'
import { discard } from '@quavella/engine/audio/discard'
import { blockFrames, type Samples } from '@quavella/korvane_audio_api/sounds/convertSource'
import type { SampleStore } from '@quavella/korvane_audio_api/sounds/SampleStore'
import { Logger } from '@quavella/qlogger/Logger'
import { openSessionStorage } from '../storage/openSessionStorage.ts'

const logger = new Logger('FileSampleStore')

/**
 * A place starts at its number times this, so a block must not be longer than `blockFrames`, or it
 * would run into the next place.
 */
const placeBytes = blockFrames * Float32Array.BYTES_PER_ELEMENT

/** Missing in the types of pages. */
type WorkerFileHandle = FileSystemFileHandle & { createSyncAccessHandle?(): Promise<SyncFile> }
interface SyncFile {
  read(into: Float32Array, options: { readonly at: number }): number
  write(samples: Float32Array, options: { readonly at: number }): number
}

/** Samples in a temporary file, so that memory stays free. What finds no room there stays in memory. For workers. */
export class FileSampleStore implements SampleStore {
  private readonly file: SyncFile | undefined
  private readonly inMemory = new Map<number, Samples>()
  private readonly freePlaces: number[] = []
  private placeCount = 0

  private constructor(file: SyncFile | undefined) {
    this.file = file
  }

  static async open(): Promise<FileSampleStore> {
    try {
      const handle: WorkerFileHandle = await openSessionStorage().getHandle(new StorageKey('samples'))
      return new FileSampleStore(await handle.createSyncAccessHandle?.())
    } catch (error) {
      logger.warn('Audio has to stay in memory', error)
      return new FileSampleStore(undefined)
    }
  }

  write(samples: Samples): number {
    // Places given free are used again before a new number is taken, so the file grows only when
    // none is left.
    const place = this.freePlaces.pop() ?? this.placeCount++
    if (this.hasWritten(place, samples)) discard(samples)
    else this.inMemory.set(place, samples)
    return place
  }

  read(place: number, length: number, spare: Samples | undefined): Samples {
    const known = this.inMemory.get(place)
    // A copy, so that the caller can change or give away what it gets while the kept samples stay
    // intact.
    if (known) return known.slice()
    // The spare array serves only if its length is exactly right, since the read fills the whole
    // array.
    const samples = spare?.length === length ? spare : new Float32Array(length)
    this.file?.read(samples, { at: place * placeBytes })
    return samples
  }

  /**
   * To be called once for each `write`: a place given free twice would be handed to two later
   * blocks.
   */
  free(place: number): void {
    this.inMemory.delete(place)
    this.freePlaces.push(place)
  }

  private hasWritten(place: number, samples: Samples): boolean {
    try {
      // A write that was cut short counts as failed. Without a file the left side is undefined,
      // which equals no length, so the samples go to memory.
      return this.file?.write(samples, { at: place * placeBytes }) === samples.byteLength
    } catch (error) {
      logger.warn('There is no room for audio', error)
      return false
    }
  }
}
