/*
 * Describes a named section of the song by its start and length in beats, and converts it from and
 * to its stored form.
 */
import { number, text } from '@quavella/qutils/codecs'
import { data } from '@quavella/qutils/data'
import type { JsonObject } from '@quavella/qutils/json'

/**
 * These names are stored as they stand, so renaming one would turn parts already saved under it
 * into "Other".
 */
const songPartTypes = [
  'Other',
  'Intro',
  'Verse',
  'Chorus',
  'PreChorus',
  'Bridge',
  'Outro',
  'Interlude',
  'Solo',
  'Hook',
  'Breakdown',
  'Drop',
  'BuildUp',
] as const
export type SongPartType = (typeof songPartTypes)[number]

/** A stretch of the song, in beats: intro, verse, chorus and so on. */
export class Part extends data<{
  id: string
  name: string
  startBeat: number
  length: number
  songPartType: SongPartType
}>() {
  /**
   * Case counts: "Chorus" is found, but "chorus" becomes "Other".
   */
  static getSongPartTypeByName(name: string): SongPartType {
    return songPartTypes.find((type) => type === name) ?? 'Other'
  }

  static fromJson(json: JsonObject): Part {
    return new Part({
      id: text.read(json.id),
      name: text.read(json.name),
      startBeat: number.read(json.startBeat),
      length: number.read(json.length),
      songPartType: Part.getSongPartTypeByName(text.read(json.songPartType)),
    })
  }

  /**
   * The colour is a constant that fromJson does not read, so another stored colour is lost on the
   * next save.
   */
  toJson(): JsonObject {
    const { id, name, startBeat, length, songPartType } = this
    // Older clients expect a colour.
    return { id, name, startBeat, length, songPartType, color: 'qv-simply-red-set' }
  }
}
