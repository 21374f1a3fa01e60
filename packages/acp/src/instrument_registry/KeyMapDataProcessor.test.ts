/*
 * Checks how a track's key map is replaced or changed by incoming data, and which sample blobs
 * survive that. The key maps are built from plain file-to-blob-id records, and comparing
 * `marshalled` tells whether two of them have the same content. Changes are made with
 * buildDeltaInstrumentData and fed back into getUpdatedInstrumentData, as between two clients.
 */
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { Log } from '@quavella/qlogger/Log'
import { type AudioBlob, BufferAudioBlob, NonLoadedAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Engine } from '@quavella/qproject/instruments/Engine'
import { AnonymousInstrumentData } from '@quavella/qproject/instruments/InstrumentData'
import {
  SampledInstrumentProfile,
  SynthInstrumentProfile,
} from '@quavella/qproject/instruments/InstrumentProfile'
import { KeyMapInstrumentData } from '@quavella/qproject/instruments/KeyMapInstrumentData'
import { NonLoadedKeyMap } from '@quavella/qproject/instruments/KeyMapResource'
import { encodeJson, type Json } from '@quavella/qutils/json'
import { expect, test, vi } from 'vitest'
import { buildDeltaInstrumentData, getUpdatedInstrumentData } from './KeyMapDataProcessor.ts'

/**
 * Has no patchUrl, so a key map read under this profile counts as not persisted.
 */
const profile = new SampledInstrumentProfile({ engine: Engine.sampler1, instrumentId: 'drums' })
const anonymous = (data?: Json) =>
  new AnonymousInstrumentData({
    engine: Engine.sampler1,
    data: data === undefined ? undefined : encodeJson(data),
  })

/** A key map whose samples are stored under the given ids. */
function keyMapData(blobIds: Record<string, string>, blobs: Record<string, AudioBlob> = {}) {
  const samples = Object.entries(blobIds).map(([file, blobId]) => ({ name: file, file, blobId }))
  const keymap = KeyMap.fromJson({ version: 'qv3', samples, zones: [] }, 'l')
  const data = KeyMapInstrumentData.withoutSamples(Engine.sampler1, keymap)
  // Walks the files of the key map, so a blob given for a file that is not in `blobIds` is
  // ignored.
  const sampleAudioBlobs = data.sampleAudioBlobs.mapValues((blob, file) => blobs[file] ?? blob)
  return data.copy({ sampleAudioBlobs })
}

const loaded = BufferAudioBlob.create(1, 1, 44_100)
const failed = NonLoadedAudioBlob.unknown.copy({ failedLoading: true })

test('a first key map is taken or read; other data gives none', () => {
  const data = keyMapData({ kick: '1' })
  const read = getUpdatedInstrumentData(undefined, anonymous({ keymap: data.keymap.toJson() }), profile)
  // With nothing to merge into, the same object is handed back, not a copy.
  expect(getUpdatedInstrumentData(undefined, data, profile)).toBe(data)
  expect(read?.marshalled).toBe(data.marshalled)
  expect([read?.keymap].map((keymap) => keymap instanceof KeyMap && keymap.persisted)).toEqual([false])
  expect(getUpdatedInstrumentData(undefined, anonymous({}), profile)).toBeUndefined()
  expect(getUpdatedInstrumentData(undefined, anonymous(), profile)).toBeUndefined()
  const synth = new SynthInstrumentProfile({ engine: Engine.synth84 })
  expect(getUpdatedInstrumentData(undefined, data, synth)).toBeUndefined()
})

test('a whole new key map keeps the samples that are loaded', () => {
  const existing = keyMapData({ kick: '1', snare: '2', hat: '3' }, { kick: loaded, snare: failed })
  const merged = getUpdatedInstrumentData(existing, keyMapData({ kick: '1', snare: '2' }), profile)
  // The loaded kick is kept. The failed snare is not loaded, so the blob of the new map replaces
  // it, and hat goes because the new map lacks it.
  expect([...(merged?.sampleAudioBlobs ?? [])]).toEqual([
    ['kick', loaded],
    ['snare', NonLoadedAudioBlob.unknown],
  ])
})

test('changes of a key map go over to another client, which tries moved samples again', () => {
  const before = keyMapData({ kick: '1', snare: '2', hat: '3' }, { kick: loaded, snare: failed, hat: failed })
  const after = keyMapData({ kick: '1', snare: 'moved', hat: '3', clap: '4' })
  const delta = buildDeltaInstrumentData(after, before)
  const merged = delta && getUpdatedInstrumentData(before, delta, profile)
  expect(merged?.marshalled).toBe(after.marshalled)
  // Snare has moved from '2' to 'moved', so its failure is cleared; hat is still at '3' and stays
  // failed. Clap is new and starts as unknown.
  expect([...(merged?.sampleAudioBlobs ?? [])]).toEqual([
    ['clap', NonLoadedAudioBlob.unknown],
    ['hat', failed],
    ['kick', loaded],
    ['snare', NonLoadedAudioBlob.unknown],
  ])
  // The merge must work on a copy: the key map it started from still has its three old samples.
  expect(before.marshalled).toBe(keyMapData({ kick: '1', snare: '2', hat: '3' }).marshalled)
  expect(buildDeltaInstrumentData(after, after)).toBeUndefined()
})

test('of an old list of changed samples the last changes the first sample', () => {
  // The list becomes { '0': { blobId: 'b' } }: a is overwritten by b, which goes to kick as the
  // first sample, and snare keeps '2'.
  const samples = [{ blobId: 'a' }, { blobId: 'b' }]
  const merged = getUpdatedInstrumentData(
    keyMapData({ kick: '1', snare: '2' }),
    anonymous({ keymap_delta: { samples } }),
    profile,
  )
  expect(merged?.marshalled).toBe(keyMapData({ kick: 'b', snare: '2' }).marshalled)
})

test('changes need a key map that is here', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  // The track has key map data, but the map itself is not loaded, so there is nothing to apply
  // changes to: that gives a warning and no result.
  const missing = new NonLoadedKeyMap({ size: 'l', failed: false })
  const existing = KeyMapInstrumentData.withoutSamples(Engine.sampler1, missing)
  expect(getUpdatedInstrumentData(existing, anonymous({ keymap_delta: {} }), profile)).toBeUndefined()
  expect(Log.history.at(-1)).toContain('Missing keymap data or keymap_delta')
  // Here the map is loaded, but the data holds neither a key map nor changes, which is an error
  // and not just a warning.
  expect(() => getUpdatedInstrumentData(keyMapData({}), anonymous({}), profile)).toThrow(
    'Missing keymap or keymap_delta in InstrumentData',
  )
})
