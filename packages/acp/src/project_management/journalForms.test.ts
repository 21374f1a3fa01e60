/*
 * Checks the JSON forms of commands against the marshallers of the project management slice. The
 * sample forms are lines of JSON text: each is read into a command and written again, and must
 * come out as the same text. The other tests cover which commands have a form, what fills gaps in
 * a form, and what is refused on reading or writing.
 */
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import { ParamPath } from '@quavella/qparam/ParamPath'
import { encodeJson } from '@quavella/qutils/json'
import { expect, test } from 'vitest'
import { journalForms as forms } from '../testing/journalForms.ts'
import { SetParam } from './commands/channelCommands.ts'
import { GetProject, LoadProject, SetProject } from './commands/projectCommands.ts'
import { NonPersistedSetTrackInstrumentData } from './commands/soundCommands.ts'
import { ProjectManagementSlice } from './ProjectManagementSlice.ts'

const { marshallers, interpreters } = new ProjectManagementSlice()
const marshaller = new CombinedMarshaller(marshallers)
/**
 * Gives a list with the one command that was read, hence the [0] further down.
 */
const read = (form: object) => marshaller.unmarshal([{ ...form }])

test('every command has a journal form', () => {
  // Several forms may show the same type, so the set counts it once. The marshallers are not
  // reduced in this way: two for one type would fail the comparison.
  const types = new Set(forms.map((form) => JSON.parse(form).type))
  expect([...types].sort()).toEqual(marshallers.map(({ type }) => type).sort())
  // Another one makes it more. Songs hold all of them, so that none may ever go.
  expect(types.size).toBe(79)
})

test('only these commands work without a journal, and are never shared nor undone', () => {
  const handled = interpreters.flatMap(({ handlers }) => [...handlers.keys()])
  // Commands are matched by class, not by name. The expected list depends on the order in which
  // the interpreters hold their handlers.
  const unwritten = handled.filter((type) => !marshallers.some(({ command }) => command === type))
  expect(unwritten).toEqual([GetProject, SetProject, LoadProject, NonPersistedSetTrackInstrumentData])
})

test.each(forms)('%s', (form) => {
  // Comparing text makes the order of keys and written nulls count, not just the values.
  expect(marshaller.marshal(read(JSON.parse(form))).map(encodeJson)).toEqual([form])
})

test.each([
  [{ type: 'SetKey', newKey: 'H' }, { newKey: undefined }],
  [{ type: 'SetTimeSignature', timeSignature: 'x' }, { timeSignature: { code: '4/4' } }],
  [{ type: 'SetTemplateKind', name: 'x' }, { templateKind: 'standard' }],
  [
    {
      type: 'CopyChannelFx',
      fxMappings: [],
      fromChannelId: { type: 'master' },
      toChannelId: { type: 'master' },
    },
    { replaceExisting: false },
  ],
  [{ type: 'AddPart', partId: 'p', name: '', startBeat: 0, length: 1 }, { songPartType: 'Other' }],
  [{ type: 'SetRegionMute', regionIds: ['b', 'a', 'b'], muted: true }, { regionIds: new Set(['a', 'b']) }],
])('reads %j with what is missing or unknown', (form, expected) => {
  // Fields that are not listed under expected are not compared.
  expect({ ...read(form)[0] }).toMatchObject(expected)
})

test.each([
  [{ type: 'SetPickup', newPickup: 1.5 }, 'SetPickup "newPickup": Not an integer: 1.5'],
  [{ type: 'SetBpm' }, 'SetBpm "newBpm"'],
  [{ type: 'AddTrack', trackId: 't', name: 'n', userInitiated: true, typeCode: 'x' }, 'Not a track type: x'],
  [{ type: 'SetMasterTrackPreset', preset: 7 }, 'mapOrString is not a Map<String, dynamic> or String'],
  [{ type: 'RemoveChannelFx', fxId: 'f', channelId: { type: 'bus' } }, 'Channel ID type is unhandled: bus'],
  [{ type: 'Unheard' }, 'No marshaller for Unheard'],
])('refuses %j', (form, message) => {
  // The message needs only to contain the given text, so a part of it is enough.
  expect(() => read(form)).toThrow(message)
})

test('a preset may stand as text', () => {
  const form = forms.find((line) => line.includes('SetMasterTrackPreset')) as string
  const { preset, ...rest } = JSON.parse(form)
  expect(read({ ...rest, preset: JSON.stringify(preset) })).toEqual(read(JSON.parse(form)))
})

test('a value that is no number never reaches a journal', () => {
  const broken = new SetParam({
    channelId: undefined,
    trackId: 't',
    path: ParamPath.parse('softinstparam.cutoff'),
    value: Number.NaN,
  })
  // JSON has no NaN, and JSON.stringify would quietly make it null. Creating the command succeeds;
  // marshalling it is what must fail.
  expect(() => marshaller.marshal([broken])).toThrow('Not a number: NaN')
})
