import { list, object, text } from '@quavella/qutils/codecs'
import { valueData } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'
import { parseNumber } from '@quavella/qutils/numbers'
import type { LoadableResource } from './LoadableResource.ts'

/** One spoken word; times are seconds of the audio. Its text ends in a blank or a line feed. */
export class WordInfo extends valueData<{ word: string; start: number; end: number }>() {
  constructor(fields: { word: string; start: number; end: number }) {
    super({ ...fields, word: /[ \n]$/.test(fields.word) ? fields.word : `${fields.word} ` })
  }

  static fromJson(json: JsonObject): WordInfo {
    return new WordInfo({
      word: text.read(json.w),
      start: parseNumber(text.read(json.s)),
      end: parseNumber(text.read(json.e)),
    })
  }

  toJson(): JsonObject {
    return { w: this.word, s: this.start.toFixed(3), e: this.end.toFixed(3) }
  }
}

/** The words by their start; of two that start together the later one holds. */
export class TranscriptBlob extends valueData<{ words: readonly WordInfo[] }>() {
  static of(words: readonly WordInfo[]): TranscriptBlob {
    const byStart = new Map(words.map((word) => [word.start, word]))
    return new TranscriptBlob({ words: [...byStart.values()].sort((a, b) => a.start - b.start) })
  }

  static fromJson(json: JsonObject): TranscriptBlob {
    if (json.v !== 1) throw new TypeError(`Bad transcript version, please reload - ${json.v ?? null}`)
    return TranscriptBlob.of(list(object).read(json.words).map(WordInfo.fromJson))
  }

  timeStretch(ratio: number): TranscriptBlob {
    return TranscriptBlob.of(
      this.words.map((word) => word.copy({ start: word.start / ratio, end: word.end / ratio })),
    )
  }

  /** No word spans the time afterwards: one that did keeps the side with the greater part of it. */
  forceBoundaryAt(time: number): TranscriptBlob {
    const index = this.words.findLastIndex(({ start }) => start < time)
    const word = this.words[index]
    if (!word || time > word.end) return this
    const endsHere = (time - word.start) / (word.end - word.start) > 0.5
    const cut = word.copy(endsHere ? { end: time } : { start: time })
    return TranscriptBlob.of(this.words.with(index, cut))
  }
}

/** Words that are still to come, or that could not be had. */
export class NonLoadedTranscriptBlob extends valueData<{ failedLoading: boolean }>() {}

/** The timed text of the speech in a recording. An edit of the words makes new content under a new id. */
export class Transcript
  extends valueData<{
    id: string
    /** Its name on the service, once uploaded. */
    serverId?: string | undefined
    transcriptBlob: TranscriptBlob | NonLoadedTranscriptBlob
  }>()
  implements LoadableResource
{
  static unloaded(id: string, serverId?: string): Transcript {
    return new Transcript({
      id,
      serverId,
      transcriptBlob: new NonLoadedTranscriptBlob({ failedLoading: false }),
    })
  }

  get isLoaded(): boolean {
    return this.transcriptBlob instanceof TranscriptBlob
  }

  get isLoading(): boolean {
    return this.transcriptBlob instanceof NonLoadedTranscriptBlob && !this.transcriptBlob.failedLoading
  }

  get isDirty(): boolean {
    return this.serverId === undefined && this.isLoaded
  }

  timeStretch(newId: string, ratio: number): Transcript {
    return this.edit(newId, (words) => words.timeStretch(ratio))
  }

  forceBoundaryAt(newId: string, time: number): Transcript {
    return this.edit(newId, (words) => words.forceBoundaryAt(time))
  }

  /** The same transcript when the words are not here, or stay as they are. */
  private edit(newId: string, change: (words: TranscriptBlob) => TranscriptBlob): Transcript {
    if (!(this.transcriptBlob instanceof TranscriptBlob)) return this
    const transcriptBlob = change(this.transcriptBlob)
    return transcriptBlob.equals(this.transcriptBlob) ? this : new Transcript({ id: newId, transcriptBlob })
  }

  toJson(): JsonObject {
    const words = this.transcriptBlob instanceof TranscriptBlob ? this.transcriptBlob.words : []
    return { v: 1, words: words.map((word) => word.toJson()) }
  }
}
