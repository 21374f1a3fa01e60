/*
 * Works out the key map data of a track from what comes in, which is either a whole key map or a
 * delta against the present one. A whole map replaces the present one and takes over its loaded
 * blobs; a delta is applied to a JSON copy of the present map, from which a new map is read.
 * Deltas come from buildDeltaInstrumentData and are marshalled under `keymap_delta`, whole maps
 * under `keymap`.
 */
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import type { SampleData } from '@quavella/qkeymap/SampleData'
import { Logger } from '@quavella/qlogger/Logger'
import { type AudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AnonymousInstrumentData, type InstrumentData } from '@quavella/qproject/instruments/InstrumentData'
import {
  type InstrumentProfile,
  SampledInstrumentProfile,
} from '@quavella/qproject/instruments/InstrumentProfile'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import { object } from '@quavella/qutils/codecs'
import { applyDeltaToMap, generateMapDelta, type MutableJsonObject } from '@quavella/qutils/DeltaUtils'
import { decodeWithExtraLogs, encodeJson, type JsonObject } from '@quavella/qutils/json'
import { SortedMap } from '@quavella/qutils/SortedMap'

const logger = new Logger('KeyMapDataProcessor', { scope: 'ACP' })

/** Merges a whole key map, or changes of one, into what a track has; samples that are loaded stay. */
export function getUpdatedInstrumentData(
  existing: InstrumentData | undefined,
  incoming: InstrumentData,
  profile: InstrumentProfile,
): KeyMapInstrumentData | undefined {
  if (!(profile instanceof SampledInstrumentProfile)) return undefined
  // Stays undefined when the data has no `keymap`, which is how a delta is told from a whole map
  // further down.
  const whole = incoming instanceof KeyMapInstrumentData ? incoming : parseKeyMap(incoming, profile)
  // Without a present key map a delta has no base, so the result is then undefined.
  if (!(existing instanceof KeyMapInstrumentData)) return whole
  return whole ? keepLoadedSamples(whole, existing) : applyChanges(incoming, existing)
}

/**
 * What turns `previous` into `updated`; none when either is not loaded or both are the same.
 * @public For editors of key maps.
 */
export function buildDeltaInstrumentData(
  updated: KeyMapInstrumentData,
  previous: KeyMapInstrumentData,
): AnonymousInstrumentData | undefined {
  if (!(updated.keymap instanceof KeyMap && previous.keymap instanceof KeyMap)) return undefined
  // The older map goes first here, the other way round than in this function's own parameters.
  const delta = generateMapDelta(previous.keymap.toJson(), updated.keymap.toJson())
  if (Object.keys(delta).length === 0) return undefined
  return new AnonymousInstrumentData({
    engine: updated.engine,
    data: encodeJson({ keymap_delta: delta }),
  })
}

const decode = (data: string): JsonObject => object.read(decodeWithExtraLogs(data))

function parseKeyMap(
  { engine, data }: AnonymousInstrumentData,
  { patchUrl }: SampledInstrumentProfile,
): KeyMapInstrumentData | undefined {
  const { keymap } = data === undefined ? {} : decode(data)
  if (keymap === undefined) return undefined
  // A map counts as persisted when the profile has a patchUrl to go with it.
  const read = KeyMap.fromJson(object.read(keymap), 'l').copy({ persisted: patchUrl !== undefined })
  return KeyMapInstrumentData.withoutSamples(engine, read)
}

function keepLoadedSamples(whole: KeyMapInstrumentData, { sampleAudioBlobs }: KeyMapInstrumentData) {
  const merged = whole.sampleAudioBlobs.mapValues((blob, file) => {
    const present = sampleAudioBlobs.get(file)
    // A blob that is merely a placeholder, failed or not, gives way to the one from the new map.
    return present && !(present instanceof NonLoadedAudioBlob) ? present : blob
  })
  return whole.copy({ sampleAudioBlobs: merged })
}

function applyChanges(
  { marshalled }: InstrumentData,
  existing: KeyMapInstrumentData,
): KeyMapInstrumentData | undefined {
  const { keymap: before } = existing
  // A base that isn't loaded is only logged, while data without a delta throws below.
  if (!(before instanceof KeyMap) || marshalled === undefined) {
    logger.warn('Missing keymap data or keymap_delta')
    return undefined
  }
  const { keymap_delta: delta } = decode(marshalled)
  if (delta === undefined) throw new Error('Missing keymap or keymap_delta in InstrumentData')
  // The round trip through JSON copies nested objects too, so the delta can't reach into `before`,
  // which blobFor still needs for the old blob ids.
  const changed: MutableJsonObject = { ...decode(encodeJson(before.toJson())) }
  applyDeltaToMap(migrateOldDelta(object.read(delta)), changed)
  const keymap = KeyMap.fromJson(changed, 'l').copy({ persisted: false })
  // Built from the samples of the changed map, so blobs of samples that the delta removed are
  // dropped.
  const sampleAudioBlobs = SortedMap.of(
    keymap.samples.map((sample) => [
      sample.file,
      blobFor(sample, existing.sampleAudioBlobs.get(sample.file), before),
    ]),
  )
  return existing.copy({ keymap, sampleAudioBlobs })
}

/** Old entries hold the changed samples as a list, of which only the last ever counted, for the first sample. */
function migrateOldDelta(delta: JsonObject): JsonObject {
  // Object.fromEntries keeps the last value of a repeated key, so [a, b] turns into { '0': b }; an
  // empty list gives an empty object.
  const { samples } = delta
  return Array.isArray(samples)
    ? { ...delta, samples: Object.fromEntries(samples.map((sample) => ['0', sample])) }
    : delta
}

/** A sample that could not be had is tried again when it is now stored elsewhere. */
function blobFor({ file, blobId }: SampleData, blob: AudioBlob | undefined, before: KeyMap): AudioBlob {
  // A sample without a blobId doesn't count as moved. A new file does, as it had no id before, but
  // it has no blob to retry and ends up as unknown.
  const moved = blobId !== undefined && blobId !== before.samplesByFile.get(file)?.blobId
  const retry = moved && blob instanceof NonLoadedAudioBlob && blob.failedLoading
  // Clearing the flag on a copy leaves the blob in the existing data as it was; a loaded blob is
  // kept even when its sample has moved.
  return retry ? blob.copy({ failedLoading: false }) : (blob ?? NonLoadedAudioBlob.unknown)
}
