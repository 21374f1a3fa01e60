/*
 * Checks how patch texts turn into instrument profiles and back, and how key maps and parameter
 * states behave before anything has been loaded. The profile cases run from a table; the others
 * build small values by hand.
 */
import { KeyMap } from '@quavella/qkeymap/KeyMap'
import { SoftwareInstrumentParamPath } from '@quavella/qparam/ParamPath'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { describe, expect, test } from 'vitest'
import { Engine } from './Engine.ts'
import { parsePatchText, SampledInstrumentProfile, SynthInstrumentProfile } from './InstrumentProfile.ts'
import { KeyMapInstrumentData } from './KeyMapInstrumentData.ts'
import { KeyMapResource } from './KeyMapResource.ts'
import { SoftwareInstrumentState } from './SoftwareInstrumentState.ts'

describe('patch texts', () => {
  const url = 'http://localhost:4400/user-assets/si/v2/piano1/piano1'
  // The ending after the last dot picks the engine. An ending that names no engine, as in
  // "piano.ogg", stays part of the instrument's id and the sampler is used. A bare word gives no
  // profile, while a full address works even without an ending.
  test.each([
    ['', undefined],
    ['piano', undefined],
    ['piano.s1', { engine: Engine.sampler1, instrumentId: 'piano' }],
    ['piano.ogg', { engine: Engine.sampler1, instrumentId: 'piano.ogg' }],
    ['lead.s78', { engine: Engine.synth78, name: 'lead' }],
    ['.s84', { engine: Engine.synth84, name: undefined }],
    [`${url}.808`, { engine: Engine.bass808, instrumentId: 'piano1', patchUrl: url }],
    [`${url}`, { engine: Engine.sampler1, instrumentId: 'piano1', patchUrl: undefined }],
  ])('%s', (text, expected) => {
    const profile = parsePatchText(text)
    expect(profile && { ...profile }).toEqual(expected)
    // Writing a profile out and reading it again must give an equal one, also where the text was
    // in another form at first.
    expect(profile && parsePatchText(profile.patchText)).toEqual(profile)
  })

  test('profiles are compared by value', () => {
    const sampled = new SampledInstrumentProfile({ engine: Engine.sampler1, instrumentId: 'i' })
    // One differing optional field is enough to make two profiles unequal.
    expect(sampled.equals(sampled.copy({ patchUrl: url }))).toBe(false)
    const synth = new SynthInstrumentProfile({ engine: Engine.synth78 })
    expect(synth.equals(parsePatchText('.s78'))).toBe(true)
  })
})

test('key maps are loaded with a placeholder for every sample', () => {
  const loaded = KeyMapInstrumentData.withoutSamples(
    Engine.sampler1,
    KeyMap.fromJson({ samples: [{ name: 'a', file: 'a.ogg' }] }, 'l'),
  )
  // The sample is listed by its file "a.ogg", not by its name "a".
  expect(loaded.sampleAudioBlobs.keys).toEqual(['a.ogg'])
  const profile = new SampledInstrumentProfile({ engine: Engine.sampler1, instrumentId: 'i' })
  const coming = KeyMapResource.unloaded(profile)
  // The size "l" in the id comes from the unloaded key map itself. Nothing has been loaded, so
  // there is nothing to save and the resource is not dirty.
  expect(coming).toMatchObject({ id: 'i-keymap-l', isLoaded: false, isDirty: false })
  // The getter must check the key map first, as toJson of an unloaded one throws.
  expect(KeyMapInstrumentData.withoutSamples(Engine.sampler1, coming.keyMap).marshalled).toBeUndefined()
})

test("an instrument knows only its own parameters' states", () => {
  const state = new SoftwareInstrumentState({
    profile: new SynthInstrumentProfile({ engine: Engine.synth78 }),
    paramStates: SortedMap.empty,
  })
  expect(state.lookupParamInfo(new SoftwareInstrumentParamPath('cutoff'))).toBeUndefined()
})
