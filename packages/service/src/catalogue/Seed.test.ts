/*
 * Checks the catalogue's data rather than code: what the seed folder holds has to be readable by
 * the app's own classes and has to agree with itself. The seed is read once while the tests are
 * collected, since `test.each` makes one test for each preset, instrument and loop from it. A
 * failure therefore names the entry to mend.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { FxDefinitionsState } from '@quavella/acp/fx_registry/FxDefinitionsState'
import { allSoftwareInstrumentDefinitions } from '@quavella/acp/instrument_registry/SoftwareInstrumentDefinitionsState'
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { Chord } from '@quavella/qpitch/Chord'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import { Pitch } from '@quavella/qpitch/Pitch'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { readLoopRecord } from '@quavella/qv_api_client/catalogues/LoopRecord'
import { readPresetsAndInstruments } from '@quavella/qv_api_client/catalogues/PresetsAndInstruments1'
import type { Notes } from '@quavella/qv_api_client/contract/content'
import { expect, test } from 'vitest'
import { readSeed, seedFolder } from './Seed.ts'

const { presets, instruments, loops } = readSeed()
const presetIds = new Set(presets.map(({ id }) => id))
const readNotes = (notes: Notes) => NoteBlob.fromJson({ ...notes }).notes

const categories = [
  'Guitar',
  'Bass & 808s',
  'Orchestral',
  'Keys',
  'Synths',
  'Drums & Machines',
  'Voice & Mic',
  'Guitar and Bass Amps',
  'Sampler',
  'Mastering',
]
/** Parts of names that the app replaces. */
const oldCategories = /Strings\/|Brass and Woodwinds\/|Drums\/|Keyboards\/|Voice and Mic\//
/** What the pads of a drums track play. */
const pads = 'C1 D1 Gb1 Db1 E1 F1 G1 Ab1 A1 Bb1 B1 C2 Db2 D2 Eb2 E2 F2 A2'.split(' ')

// The service keeps both in maps by id, where a second entry would silently replace the first.
test('no two presets or loops have the same id', () => {
  expect(presetIds.size).toBe(presets.length)
  expect(new Set(loops.map(({ row: [id] }) => id)).size).toBe(loops.length)
})

test.each(presets.map((preset) => [preset.name, preset] as const))(
  'the app can use the preset %s',
  (name, preset) => {
    const { preview, channelParams, engine, engineParams, sampledInstrumentId } = preset
    // Gives the preset the shape of an answer, with the preview as a boolean; the trip through
    // JSON then drops undefined fields as sending it would.
    const view = { presets: [{ ...preset, preview: preview !== undefined }], instruments: [] }
    expect(readPresetsAndInstruments(JSON.parse(JSON.stringify(view))).presets).toMatchObject([{ name }])
    // Exactly three parts, none empty, as in "Keys/Piano/Grand", and the first has to be a known
    // category.
    expect(name.split('/')).toEqual([
      expect.toBeOneOf(categories),
      expect.stringMatching(/./),
      expect.stringMatching(/./),
    ])
    expect(name).not.toMatch(oldCategories)

    expect(channelParams.v).toBe(1)
    for (const effect of channelParams.fx) {
      const definition = FxDefinitionsState.empty.get(effect.name)
      const known = definition?.params.map((param) => param.name)
      // Compares the controls with those of them that the effect defines. With controls a and b of
      // which only a is known, [id, a, b] meets [id, a], and the failure shows b. An unknown
      // effect fails by its id.
      expect([effect.name, ...Object.keys(effect.controls)]).toEqual([
        definition?.id,
        ...Object.keys(effect.controls).filter((control) => known?.includes(control)),
      ])
    }
    const definition = allSoftwareInstrumentDefinitions.find(({ engine: { id } }) => id === engine)
    // Without a definition nothing is known, so any parameter of such an engine fails.
    const known = Array.from(definition?.defaultParams ?? [], ([, { factory }]) => factory.name)
    expect(Object.keys(engineParams ?? {}).filter((param) => !known.includes(param))).toEqual([])
    if (sampledInstrumentId) expect(Object.keys(instruments)).toContain(sampledInstrumentId)
    if (preview?.playedBy) expect(presetIds).toContain(preview.playedBy)
    if (preview) expect(readNotes(preview.notes)).not.toHaveLength(0)
  },
)

test.each(Object.keys(instruments))('all keys of the instrument %s have their samples', (id) => {
  // The id becomes the name of a folder and a part of `assetsUrl`.
  expect(id).toMatch(/^[A-Za-z0-9_-]{6,64}$/)
  const folder = join(seedFolder, 'instruments', id)
  const { samples, keyZones } = KeyMap.fromJson(
    JSON.parse(readFileSync(join(folder, 'keymap_l_single.json'), 'utf8')),
    'l',
  )
  for (const { file } of samples)
    expect([file, existsSync(join(folder, file))]).toEqual([expect.stringMatching(/^[a-z0-9-]+\.ogg$/), true])
  const names = samples.map(({ name }) => name)
  for (const zone of keyZones.flat()) expect(names).toContain(zone.sample)
  // One drum preset that plays the instrument is enough to make it a kit.
  const isKit = presets.some(
    ({ name, sampledInstrumentId }) => sampledInstrumentId === id && name.startsWith('Drums'),
  )
  // `keyZones` is indexed by MIDI pitch, with a list of zones for each key. Only kits must sound
  // on every pad; other instruments may leave keys empty.
  const silent = isKit ? pads.filter((pad) => !keyZones[Pitch.getByName(pad).midiPitch]?.length) : []
  expect(silent).toEqual([])
})

test.each(loops.map((loop) => [loop.row[1], loop] as const))(
  'the app can use the loop %s',
  (_, { row, parts }) => {
    const [id, , kind, key, tempo, beats, , , , , chords] = row
    const loop = Loop1.fromRecord(readLoopRecord(JSON.parse(JSON.stringify(row))))
    // Chords are counted after parsing, so one that cannot be parsed makes the numbers differ.
    expect([id, loop.key, loop.chords.length]).toEqual([
      expect.stringMatching(/^[A-Za-z0-9_-]{1,64}$/),
      MusicKey.getByShortName(key),
      chords.filter((chord) => Chord.parse(chord)).length,
    ])
    expect([tempo, beats].every(Number.isInteger)).toBe(true)
    // A recording has to exist exactly when there are no parts, because loops with parts are
    // played from their notes.
    expect(existsSync(join(seedFolder, `loops/${id}.ogg`))).toBe(parts === undefined)
    if (kind === 2) expect(parts).toHaveLength(1)
    // A tempo of 0 means never stretched, and `CatalogueSounds` would pass that 0 on to the
    // player.
    if (parts) expect(tempo).toBeGreaterThan(0)
    for (const { presetId, notes } of parts ?? []) {
      expect(presetIds).toContain(presetId)
      for (const { beat, length } of readNotes(notes))
        expect(beat >= 0 && beat < beats && length > 0).toBe(true)
    }
  },
)
