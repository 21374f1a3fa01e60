/*
 * Turns the values that commands carry into JSON and back, as pairs of write and read. Readers
 * pass what they get through the basic codecs such as object and text before they build a model
 * value from it. Audio, notes, video and transcripts are written as ids with a few facts and come
 * back unloaded. The reader of stored projects uses the audio shape too, so a change to that form
 * concerns projects as well as commands.
 */
import { type ChannelId, MasterChannelId, TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { Ancestor } from '@quavella/qproject/content/Ancestor'
import { type AudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { Origin } from '@quavella/qproject/content/Origin'
import { Transcript } from '@quavella/qproject/content/Transcript'
import { VideoData } from '@quavella/qproject/content/VideoData'
import { Preset } from '@quavella/qproject/presets/Preset'
import { type Codec, flag, integer, list, number, object, optional, or, text } from '@quavella/qutils/codecs'
import { isObject, type Json, type JsonObject } from '@quavella/qutils/json'

/** A value with a stored form of its own. */
export const model = <Value extends { toJson(): JsonObject }>(
  fromJson: (json: JsonObject) => Value,
): Codec<Value> => ({
  write: (value) => value.toJson(),
  read: (json) => fromJson(object.read(json)),
})

/** A set of ids, written in ascending order. */
export const ids: Codec<ReadonlySet<string>> = {
  // Sorting a copy makes equal sets give equal JSON, whatever order their ids were added in. The
  // order is that of text: "t10" comes before "t2".
  write: (set) => [...set].sort(),
  read: (json) => new Set(list(text).read(json)),
}

/** The value of commands that only say that something happened. */
export const always: Codec<true> = { write: () => true, read: () => true }

/** Older entries lack it. */
export const flagOrFalse = or(flag, false)

/** Only the master and tracks have channels that commands can name. */
export const channelId: Codec<ChannelId> = {
  write(id) {
    // The reader passes over the id of the master, so a form without one is read as well.
    if (id instanceof MasterChannelId) return { type: 'master', id: null }
    if (id instanceof TrackChannelId) return { type: 'track', id: id.trackId }
    // Bus channels end here: they fail when the command is written, not when somebody reads it
    // later.
    throw new TypeError(`Can't derive channel ID type from: ${id}`)
  },
  read(json) {
    const { type, id } = object.read(json)
    if (type === 'master') return new MasterChannelId()
    if (type === 'track') return new TrackChannelId(text.read(id))
    throw new TypeError(`Channel ID type is unhandled: ${type}`)
  },
}

export const fxInfo = model(FxInfo.fromJson)

/** A preset stands as an object, or as the JSON text of one. */
export const preset: Codec<Preset> = {
  write: (value) => value.toJson(),
  read(json) {
    // Both forms meet the same check below, so the text "7" is refused like the number 7. What was
    // read from text is written as an object again.
    const decoded = typeof json === 'string' ? JSON.parse(json) : json
    if (!isObject(decoded)) {
      throw new TypeError('mapOrString is not a Map<String, dynamic> or String')
    }
    return Preset.fromJson(decoded)
  },
}

/** What content was derived from; anything but an object counts as nothing. */
const lineage = (json: JsonObject) => {
  const read = <Value>(stored: Json | undefined, fromJson: (json: JsonObject) => Value) =>
    isObject(stored) ? fromJson(stored) : undefined
  // Missing and null both give undefined here, so entries without a lineage can still be read.
  return { ancestor: read(json.ancestor, Ancestor.fromJson), origin: read(json.origin, Origin.fromJson) }
}

/**
 * It comes in two halves so that audio can put its blob between them. Absent values are written as
 * null, which keeps their keys in the JSON.
 */
const contentForm = ({ id, serverId, ancestor, origin }: AudioData | NoteData) => ({
  start: { clientId: id, serverId: serverId ?? null },
  end: { ancestor: ancestor?.toJson() ?? null, origin: origin?.toJson() ?? null },
})

/** Audio comes back to be loaded, but everybody knows how long it is: edits depend on that. */
export const audioShape: Codec<AudioBlob> = {
  write: ({ duration, frames, sampleRate, numberOfChannels }) => ({
    duration,
    frames,
    sampleRate,
    numberOfChannels,
  }),
  read(json) {
    const shape = object.read(json)
    // A failure to load is not written, so content that is read back starts without one.
    return new NonLoadedAudioBlob({
      duration: number.read(shape.duration),
      frames: integer.read(shape.frames),
      sampleRate: integer.read(shape.sampleRate),
      numberOfChannels: integer.read(shape.numberOfChannels),
      failedLoading: false,
    })
  },
}

/** Content never enters the journal: only what names it, and the shape of audio. */
export const audioData: Codec<AudioData> = {
  write(value) {
    const { start, end } = contentForm(value)
    return { ...start, blob: audioShape.write(value.blob), ...end }
  },
  read(json) {
    const form = object.read(json)
    // Unlike the lineage, the blob is required here: its four numbers are read without a fallback.
    return new AudioData({
      id: text.read(form.clientId),
      serverId: optional(text).read(form.serverId),
      blob: audioShape.read(form.blob),
      ...lineage(form),
    })
  },
}

export const noteData: Codec<NoteData> = {
  write(value) {
    const { start, end } = contentForm(value)
    return { ...start, ...end }
  },
  read(json) {
    const form = object.read(json)
    const { ancestor, origin } = lineage(form)
    // No blob stands between the halves for notes, so nothing about their extent is known from
    // this form.
    return NoteData.unloaded(text.read(form.clientId), optional(text).read(form.serverId), ancestor, origin)
  },
}

export const videoData: Codec<VideoData> = {
  // The defaults turn undefined into null, so all four keys are written even for a video of which
  // only the client id is known.
  write: ({ clientId, videoMetadataId = null, duration = null, serverId = null }) => ({
    clientId,
    videoMetadataId,
    duration,
    serverId,
  }),
  read(json) {
    const form = object.read(json)
    return new VideoData({
      clientId: text.read(form.clientId),
      videoMetadataId: optional(text).read(form.videoMetadataId),
      duration: optional(number).read(form.duration),
      failedLoading: false,
      serverId: optional(text).read(form.serverId),
    })
  },
}

export const transcript: Codec<Transcript> = {
  // The id is stored under the name clientId, as with the other kinds of content.
  write: ({ id, serverId = null }) => ({ clientId: id, serverId }),
  read(json) {
    const form = object.read(json)
    return Transcript.unloaded(text.read(form.clientId), optional(text).read(form.serverId))
  },
}
