import { minute } from '@quavella/qutils/durations'
import type { MixFormat } from '@quavella/qv_api_client/contract/journal'
import type { MixStatus } from '@quavella/qv_api_client/contract/projects'
import type { Journal } from '../journal/Journal.ts'
import { urgency } from '../journal/ProjectWorkers.ts'
import type { Mix, Mixes } from './Mixes.ts'
import type { MixMaker } from './MixMaker.ts'

/** Whoever asks again within so many milliseconds waits for a mix. */
const asksAgainWithin = 10_000

interface Parts {
  readonly mixes: Mixes
  readonly maker: MixMaker
  readonly journal: Journal
}

interface Status {
  readonly mixStatus: MixStatus
  readonly mixDuration?: number
  readonly isMixOutdated?: boolean
}

/** Says how far the mixes of projects are, and has them made. */
export class MixStatuses {
  readonly #parts: Parts
  /** When users heard last that a mix was not ready, by user and project. */
  readonly #waiting = new Map<string, number>()
  /** The files of mixes that are made anew with what has come since. Should that fail, the old ones have to do. */
  readonly #renewed = new Set<string>()
  /** In whose name songs are mixed that several people were given. */
  readonly #mixedFor = new Map<string, string>()
  readonly #start = Date.now()

  constructor(parts: Parts) {
    this.#parts = parts
  }

  /** Somebody has left a song that they have worked on. */
  plan(projectId: string) {
    const { mixes, maker, journal } = this.#parts
    const number = journal.highestNumber(projectId)
    mixes.noteRequest(projectId, number)
    if (!mixes.find(projectId, number)?.files || mixes.isOutdated(projectId, number)) maker.plan(projectId)
  }

  request(projectId: string, how = urgency.awaited) {
    const { mixes, maker, journal } = this.#parts
    mixes.noteRequest(projectId, journal.highestNumber(projectId))
    maker.request(this.#standInFor(projectId), how)
  }

  /** For listening, any mix will do, but one in which there was nothing yet. */
  forList(projectId: string): Status {
    const { mixes, journal } = this.#parts
    const mix = this.#newest(projectId)
    if (mix?.duration === 0 && mix.number < journal.highestNumber(projectId)) {
      if ((mixes.lastRequest(projectId)?.number ?? 0) <= mix.number) this.request(projectId, urgency.missed)
      return { mixStatus: this.#statusWithout(projectId, urgency.missed) }
    }
    if (mix?.files) {
      const isMixOutdated = this.#isNewerComing(projectId, mix)
      return { mixStatus: 'ready', mixDuration: mix.duration, isMixOutdated }
    }
    const mixStatus = this.#statusWithout(projectId, urgency.missed)
    return { mixStatus, ...(mix && { mixDuration: mix.duration }) }
  }

  /** The latest one, if it has such a file. What has been done since is in the next one, which is due now. */
  forPlaying(projectId: string, format: MixFormat): Mix | undefined {
    const { mixes, journal } = this.#parts
    const mix = this.#newest(projectId)
    if (!mix?.files) {
      this.#statusWithout(projectId, urgency.missed)
      return undefined
    }
    const isThere = mixes.has(mix.files, format)
    const isBehind = mix.number < journal.highestNumber(projectId)
    if (!isThere || isBehind) this.request(projectId, urgency.missed)
    else this.#renew(projectId, mix, urgency.missed)
    return isThere ? mix : undefined
  }

  /** An export wants the latest version, or else that of the moment when it asked: the song may go on changing. */
  forExport(projectId: string, userId: number): Status {
    const { mixes, journal } = this.#parts
    const mix = this.#newest(projectId)
    const key = `${userId} ${projectId}`
    const hasWaited = Date.now() - (this.#waiting.get(key) ?? 0) < asksAgainWithin
    const wanted = hasWaited ? mixes.lastRequest(projectId)?.number : undefined
    if (
      mix?.files &&
      mixes.isWhole(mix.files) &&
      mix.number >= (wanted ?? journal.highestNumber(projectId))
    ) {
      if (this.#renew(projectId, mix, urgency.awaited)) return { mixStatus: 'rendering' }
      this.#waiting.delete(key)
      return { mixStatus: 'ready', mixDuration: mix.duration }
    }
    this.#waiting.set(key, Date.now())
    return { mixStatus: this.#statusWithout(projectId, urgency.awaited) }
  }

  /** The song that newcomers are given is mixed once for all of them. */
  #newest(projectId: string): Mix | undefined {
    const { mixes } = this.#parts
    const mix = mixes.newest(projectId)
    if (mix?.files) {
      mixes.noteUse(projectId, mix.number)
      return mix
    }
    const song = mixes.givenSong(projectId)
    return (song && mixes.share(projectId, song)) || mix
  }

  #standInFor(projectId: string): string {
    const song = this.#parts.mixes.givenSong(projectId)
    if (!song) return projectId
    const first = this.#mixedFor.get(song)
    if (first && this.#parts.maker.isAtWork(first)) return first
    this.#mixedFor.set(song, projectId)
    return projectId
  }

  /** Whether a mix is on its way with what has been done since this one. */
  #isNewerComing(projectId: string, mix: Mix): boolean {
    const { mixes, maker, journal } = this.#parts
    const latest = journal.highestNumber(projectId)
    // The last edits may come when their author has left the song already.
    if (mix.number < latest && (mixes.lastRequest(projectId)?.number ?? 0) < latest) this.plan(projectId)
    this.#renew(projectId, mix, urgency.missed)
    return maker.isPlanned(projectId) || maker.isAtWork(projectId)
  }

  /** Has a mix made anew, once, that lacks a recording which has come since. Answers whether that is under way. */
  #renew(projectId: string, { number, files }: Mix, how: number): boolean {
    const { mixes, maker } = this.#parts
    if (!files || !mixes.isOutdated(projectId, number)) return false
    if (!this.#renewed.has(files)) {
      this.#renewed.add(files)
      this.request(projectId, how)
    }
    return maker.hasten(projectId, how)
  }

  /** A mix that was broken off with the service is tried again at once, one that failed by and by. */
  #statusWithout(projectId: string, how: number): MixStatus {
    const { mixes, maker, journal } = this.#parts
    if (maker.hasten(this.#standInFor(projectId), how)) return 'rendering'
    if (!maker.isPlanned(projectId)) {
      const mix = mixes.newest(projectId)
      const request = mixes.lastRequest(projectId)
      // An export then orders it by itself; a list only shows that it can't be played.
      if (mix && !mix.files && how === urgency.awaited) return 'archived'
      // Nothing but the entry that every project begins with.
      if (!request && journal.highestNumber(projectId) <= 1) return 'none'
      if (request && mix?.files && mixes.isWhole(mix.files) && mix.number >= request.number) return 'none'
      if (request && request.time >= this.#start && Date.now() - request.time < minute) return 'failed'
    }
    this.request(projectId, how)
    return maker.isAtWork(this.#standInFor(projectId)) ? 'rendering' : 'failed'
  }
}
