import type { ITempo } from '@quavella/qtime/ITempo'
import { optional, text } from '@quavella/qutils/codecs'
import type { JsonObject } from '@quavella/qutils/json'
import { roundToPrecision } from '@quavella/qutils/numbers'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { AudioData } from '../content/AudioData.ts'
import { renewContent } from '../content/LoadableResource.ts'
import type { Transcript } from '../content/Transcript.ts'
import { type MediaFields, MediaRegion, readMediaRegion } from './MediaRegion.ts'
import { type Contents, findContent, minLength, type RegionData, storedMetadata } from './Region.ts'
import { mediaFields, writeFields } from './regionFields.ts'

interface AudioRegionFields extends MediaFields {
  readonly audioData: AudioData
  /** What is said in the audio. */
  readonly transcript?: Transcript | undefined
}

/** A window of audio on the time line. */
export class AudioRegion extends MediaRegion<AudioRegionFields> {
  readonly audioData: AudioData
  readonly transcript: Transcript | undefined

  constructor(fields: AudioRegionFields) {
    super(fields)
    this.audioData = fields.audioData
    this.transcript = fields.transcript
  }

  /** Refuses a region whose audio is not among `audioDatas`. */
  static fromJson(
    json: JsonObject,
    transcripts: Contents<Transcript>,
    audioDatas: Contents<AudioData>,
    tempo: ITempo,
  ): AudioRegion {
    const fields = readMediaRegion(json)
    const transcriptId = optional(text).read(json.transcript_client_id)
    return new AudioRegion({
      ...fields,
      audioData: findContent(audioDatas, json.data_id),
      transcript: transcriptId === undefined ? undefined : transcripts.get(transcriptId),
      tempo,
    })
  }

  get data(): AudioData {
    return this.audioData
  }

  /** Audio of older stored projects has no duration until it is loaded. */
  protected get mediaEnd(): number | undefined {
    return this.audioData.duration || undefined
  }

  setData(data: RegionData): this {
    if (!(data instanceof AudioData)) throw new TypeError('Not audio data')
    // Content that was loaded or uploaded is still the same: that is no edit, and leaves the limits alone.
    if (data.id === this.audioData.id) return this.set({ audioData: renewContent(this.audioData, data) })
    return this.modify({ audioData: data })
  }

  /** Shortens a looped region by so many beats, or lengthens it; the window stays. */
  trimLoop(beats: number): this {
    return beats === 0 ? this : this.modify({ length: roundToPrecision(this.length - beats) })
  }

  /** The piece before the beat, the rest of the pass that the beat cuts, and the passes after it. */
  split(createId: () => string, beat: number): this[] {
    if (!this.canSplit(beat)) this.refuseSplit(beat)
    const { dataStart, dataDuration } = this
    const offset = beat - this.startBeat
    const seconds = this.secondsOf(offset)
    // Seconds are rounded: a beat at the border of two passes must not count as just before it.
    const pass = Math.floor(seconds / dataDuration + 1e-9)
    const played = seconds - pass * dataDuration
    const atPassStart = Math.abs(played) < 1e-9
    const cut = dataStart + (atPassStart ? 0 : played)
    const passEnd = this.startBeat + this.beatsOf((pass + 1) * dataDuration)
    const transcript = this.transcript?.forceBoundaryAt(createUuid(), cut)

    const pieces: this[] = []
    if (offset >= minLength) {
      pieces.push(this.copy({ id: createId(), fadeOutBeats: 0, transcript }).trimLoop(this.length - offset))
    }
    const loopsOn = !atPassStart && passEnd < this.endBeat - minLength
    const restOfPass = (atPassStart ? this.endBeat : Math.min(passEnd, this.endBeat)) - beat
    if (restOfPass >= minLength) {
      const right = this.copy({ id: createId(), startBeat: beat, dataStart: cut, fadeInBeats: 0, transcript })
      const fadeOutBeats = loopsOn ? 0 : this.fadeOutBeats
      pieces.push(right.copy({ length: roundToPrecision(restOfPass), fadeOutBeats }).constrain())
    }
    if (loopsOn) {
      const rest = { startBeat: passEnd, length: roundToPrecision(this.endBeat - passEnd), fadeInBeats: 0 }
      pieces.push(this.copy({ id: createId(), ...rest, transcript }).constrain())
    }
    return pieces
  }

  toJson(): JsonObject {
    return {
      v: 1,
      id: this.id,
      data_id: this.audioData.id,
      ...writeFields(mediaFields, this),
      ...(this.transcript && { transcript_client_id: this.transcript.id }),
      ...storedMetadata.toMembers(this.regionMetadata),
    }
  }
}
