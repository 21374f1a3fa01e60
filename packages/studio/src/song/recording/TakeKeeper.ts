import { StorageKey } from '@quavella/acp/storage/StorageApi'
import type { FileStorage, StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { UserState } from '@quavella/acp/user/UserState'
import type { BaseStore } from '@quavella/freedux/Store'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { KeptTake, takeFolder } from './KeptTake.ts'
import type { Take, TakePlace } from './Take.ts'
import { TakeWriter } from './TakeWriter.ts'

/**
 * In milliseconds: a page that ends gives its locks back by and by, and another one may be asking the service about a
 * take. Whoever keeps one for longer still looks after it.
 */
const lockTimeout = 30_000

interface Needs {
  readonly audioEngineService: { readonly store: BaseStore }
  readonly storageManagerFactory: StorageManagerFactory
}

/** Finds what the user has sung on this device and the service doesn't have. Ideas belong to the song "". */
export class TakeKeeper {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  begin(songId: string, place: TakePlace, sampleRate: number): TakeWriter {
    return new TakeWriter(place, sampleRate, this.filesOf(this.ideasId), createUuid(), songId)
  }

  async hasTakes(songId: string): Promise<boolean> {
    return (await this.find(songId)).length > 0
  }

  /** Makes ideas of the takes whose songs are gone. `isGone` is asked only about songs that have takes here. */
  async adopt(isGone: (songId: string) => Promise<boolean>): Promise<void> {
    for (const kept of await this.findAll()) {
      if (kept.songId === '' || !(await hold(kept, { ifAvailable: true }))) continue
      if (await this.isSettled(kept)) await kept.forget()
      else if (await isGone(kept.songId)) await kept.reach('kept', '')
      await kept.leave()
    }
  }

  /** Hands on what pages left behind that have ended, one at a time. */
  async recover(songId: string, handle: (take: Take, kept: KeptTake) => Promise<unknown>): Promise<void> {
    const order = new Sequencer()
    const recoverOne = async (kept: KeptTake) => {
      const take = await kept.read()
      await (take ? handle(take, kept) : kept.forget())
    }
    const recoveries = (await this.find(songId)).map(async (kept) => {
      const isHeld = await hold(kept, { signal: AbortSignal.timeout(lockTimeout) })
      if (isHeld) await order.run(() => recoverOne(kept))
    })
    const failed = (await Promise.allSettled(recoveries)).find(({ status }) => status === 'rejected')
    if (failed) throw (failed as PromiseRejectedResult).reason
  }

  /** Others may share the device. */
  private get ideasId(): string {
    const { store } = this.needs.audioEngineService
    return `ideas-${store.get(UserState).user?.id}`
  }

  private filesOf(projectId: string): FileStorage {
    return this.needs.storageManagerFactory.getProjectStorageManager(projectId).getFileStorage('project')
  }

  private async find(songId: string): Promise<readonly KeptTake[]> {
    return (await this.findAll(songId)).filter((kept) => kept.songId === songId)
  }

  /** Earlier versions kept takes among the files of their songs, and noted here which songs these are. */
  private async findAll(...songIds: readonly string[]): Promise<readonly KeptTake[]> {
    const files = this.filesOf(this.ideasId)
    const found = await findTakes(files, '')
    const notes = (await files.listKeys()).filter(({ segments: [first] }) => first === 'songs')
    const songs = Map.groupBy(notes, ({ segments }) => segments[1] ?? '')
    for (const songId of new Set([...songIds, ...songs.keys()])) {
      const earlier = songId === '' ? [] : await findTakes(this.filesOf(songId), songId)
      found.push(...earlier)
      if (earlier.length === 0) for (const note of songs.get(songId) ?? []) await files.delete(note)
    }
    return found
  }

  /** Its song may not have been open since its audio was sent. */
  private async isSettled({ id, songId, stage }: KeptTake): Promise<boolean> {
    const storage = this.needs.storageManagerFactory.getProjectStorageManager(songId)
    const { serverId } = await storage.getMetadata(new StorageKey(id), 'project')
    return stage === 'known' && serverId !== undefined
  }
}

async function findTakes(files: FileStorage, songId: string): Promise<KeptTake[]> {
  // Other pages write takes too.
  await files.lookAgain()
  const keys = await files.listKeys()
  const ids = new Set(keys.flatMap(({ segments: [first, id] }) => (first === takeFolder && id ? id : [])))
  return Promise.all(Array.from(ids, (id) => new KeptTake(files, id, songId).lookAgain()))
}

/** Answers false when another page has the take, or has just moved it on. */
async function hold(kept: KeptTake, options: LockOptions): Promise<boolean> {
  const { songId } = kept
  const isHeld = (await kept.hold(options)) && (await kept.lookAgain()).songId === songId
  if (!isHeld) await kept.leave()
  return isHeld
}
