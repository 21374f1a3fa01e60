import type { MixStatus } from '@quavella/qv_api_client/contract/projects'
import type { Journal } from '../journal/Journal.ts'
import type { Mix, Mixes } from './Mixes.ts'
import type { MixMaker } from './MixMaker.ts'

/** Milliseconds. */
const minute = 60_000
/** Whoever asks again within this time waits for a mix. */
const patience = 10_000

interface Parts {
  readonly mixes: Mixes
  readonly maker: MixMaker
  readonly journal: Journal
}

interface Status {
  readonly mixStatus: MixStatus
  readonly mixDuration?: number
}

/** Says how far the mixes of projects are, and has them made. */
export class MixStatuses {
  readonly #parts: Parts
  /** When users heard last that a mix was not ready, by user and project. */
  readonly #waiting = new Map<string, number>()
  /** The files of mixes that are made anew with what has come since. Should that fail, the old ones have to do. */
  readonly #renewed = new Set<string>()
  readonly #start = Date.now()

  constructor(parts: Parts) {
    this.#parts = parts
  }

  request(projectId: string) {
    const { mixes, maker, journal } = this.#parts
    mixes.request(projectId, journal.highestNumber(projectId))
    maker.request(projectId)
  }

  /** For listening, any mix will do. */
  forList(projectId: string): Status {
    const mix = this.#parts.mixes.newest(projectId)
    if (mix?.files) {
      this.#renew(projectId, mix)
      return { mixStatus: 'ready', mixDuration: mix.duration }
    }
    return { mixStatus: this.#statusWithout(projectId), ...(mix && { mixDuration: mix.duration }) }
  }

  /** An export wants the latest version, or else that of the moment when it asked: the song may go on changing. */
  forExport(projectId: string, userId: number): Status {
    const { mixes, journal } = this.#parts
    const mix = mixes.newest(projectId)
    const key = `${userId} ${projectId}`
    const hasWaited = Date.now() - (this.#waiting.get(key) ?? 0) < patience
    const wanted = hasWaited ? mixes.lastRequest(projectId)?.number : undefined
    if (mix?.files && mix.number >= (wanted ?? journal.highestNumber(projectId))) {
      if (this.#renew(projectId, mix)) return { mixStatus: 'rendering' }
      this.#waiting.delete(key)
      return { mixStatus: 'ready', mixDuration: mix.duration }
    }
    this.#waiting.set(key, Date.now())
    return { mixStatus: this.#statusWithout(projectId) }
  }

  /** Has a mix made anew, once, that lacks a recording which has come since. Answers whether that is under way. */
  #renew(projectId: string, { number, files }: Mix): boolean {
    const { mixes, maker } = this.#parts
    if (!files || !mixes.isOutdated(projectId, number)) return false
    if (!this.#renewed.has(files)) {
      this.#renewed.add(files)
      this.request(projectId)
    }
    return maker.isAtWork(projectId)
  }

  /** A mix that was broken off with the service is tried again at once, one that failed by and by. */
  #statusWithout(projectId: string): MixStatus {
    const { mixes, maker, journal } = this.#parts
    if (maker.isAtWork(projectId)) return 'rendering'
    const mix = mixes.newest(projectId)
    const request = mixes.lastRequest(projectId)
    if (mix && !mix.files) return 'archived'
    // Nothing but the entry that every project begins with.
    if (!request && journal.highestNumber(projectId) <= 1) return 'none'
    if (request && mix && mix.number >= request.number) return 'none'
    if (request && request.time >= this.#start && Date.now() - request.time < minute) return 'failed'
    this.request(projectId)
    return 'rendering'
  }
}
