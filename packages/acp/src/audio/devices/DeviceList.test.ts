/*
 * Checks how device lists are built, which inputs fit an output, and that the audio state follows
 * the engine. Devices are written as short texts that `device` parses, and `names` turns them back
 * into backend and id, so a virtual default reads `A:`. The first two tests work on plain values;
 * the last one drives a store through the test engine's `devices` and `deviceChangeStream`.
 */
import { Project } from '@quavella/qproject/project/Project'
import { equals } from '@quavella/qutils/equals'
import { expect, test, vi } from 'vitest'
import { createAudioStore } from '../../testing/audioStore.ts'
import { ChannelDescription, DeviceDescription, DeviceUid } from '../state/DeviceDescription.ts'
import { AudioController } from '../transport/AudioController.ts'
import { DeviceList } from './DeviceList.ts'

const channels = (count: number) =>
  Array.from({ length: count }, (_, index) => new ChannelDescription({ index }))

/** "CoreAudio:mic 1/0 default" has one input and no output. */
function device(text: string, fields: Partial<DeviceDescription> = {}): DeviceDescription {
  // "A:box 2/2 default" gives backend `A`, id `box` and two channels each way; "A: 0/2" gives an
  // empty id. A text that doesn't match ends up with empty names and no channels instead of an
  // error.
  const [, backend = '', id = '', inputs, outputs, isDefault] =
    /^(.*?):(.*) (\d)\/(\d)( default)?$/.exec(text) ?? []
  return new DeviceDescription({
    uid: new DeviceUid({ backend, id }),
    name: id,
    inputChannels: channels(Number(inputs)),
    outputChannels: channels(Number(outputs)),
    hasSeparateInputsAndOutputs: true,
    isAssignedToDefaultInput: isDefault !== undefined && Number(inputs) > 0,
    isAssignedToDefaultOutput: isDefault !== undefined && Number(outputs) > 0,
    availableSampleRates: [48000],
    availableBufferSizes: [],
    defaultBufferSize: 512,
    ...fields,
  })
}
const names = (devices: readonly DeviceDescription[]) => devices.map(({ uid }) => `${uid}`)

// Each row holds a title, the devices, the expected inputs and outputs, and the suggested output.
// In the preferred backend row JACK is listed first, yet CoreAudio wins by its place in
// `preferredBackends`. In the row after it `A:` comes before `B:` because of the microphone,
// although the first output belongs to B.
test.each([
  ['a device that is both defaults', ['A:box 2/2 default'], ['A:', 'A:box'], ['A:', 'A:box'], 'A:'],
  ['a default that the backend lists itself', ['A:real 0/2 default', 'A: 0/2'], [], ['A:real', 'A:'], 'A:'],
  ['no default', ['B:x 0/2', 'B:y 0/2', 'B:mic 1/0'], ['B:mic'], ['B:x', 'B:y'], 'B:x'],
  [
    'a preferred backend',
    ['JACK:j 0/2', 'CoreAudio:c 0/2 default'],
    [],
    ['CoreAudio:', 'JACK:j', 'CoreAudio:c'],
    'CoreAudio:',
  ],
  [
    'backends in the order of all their devices',
    ['A:mic 1/0', 'B:b 0/2 default', 'A:a 0/2 default'],
    ['A:mic'],
    ['A:', 'B:', 'B:b', 'A:a'],
    'A:',
  ],
  ['no output', ['A:mic 1/0'], ['A:mic'], [], undefined],
])('devices with %s', (_, devices, inputs, outputs, suggested) => {
  const list = DeviceList.withVirtualDefaults(devices.map((text) => device(text)))
  expect([names(list.inputDevices), names(list.outputDevices)]).toEqual([inputs, outputs])
  expect(list.suggestDefaultOutputDevice()?.uid.toString()).toBe(suggested)
})

test('an input fits the output of its backend, or only itself where both are one device', () => {
  const output = new DeviceUid({ backend: 'A', id: 'box' })
  const fits = (text: string, hasSeparateInputsAndOutputs: boolean) =>
    device(text, { hasSeparateInputsAndOutputs }).canBeUsedAsInputForOutputDevice(output)
  // With separate devices the shared backend `A` is enough. Otherwise the ids must match too,
  // which `A:mic` fails and `A:box` passes.
  expect([fits('A:mic 1/0', true), fits('A:mic 1/0', false), fits('A:box 1/2', false)]).toEqual([
    true,
    false,
    true,
  ])
  // The first is refused for its backend, the second for having no input channels although it is
  // the same device.
  expect([fits('B:mic 1/0', true), fits('A:box 0/2', false)]).toEqual([false, false])
})

test('the state follows the devices, and keeps the last list when they cannot be read', async () => {
  const { api, audio, slice } = await createAudioStore(Project.empty)
  const before = audio().outputDevices
  expect(names(before)).toEqual(['Silence:', 'Silence:speaker'])

  // Only the next call fails; the later change reaches the engine's own method again.
  const enumerate = vi.spyOn(api, 'enumerateDevices').mockRejectedValueOnce(new Error('Lost'))
  api.deviceChangeStream.next()
  await expect.poll(() => enumerate).toHaveBeenCalledOnce()
  expect(equals(audio().outputDevices, before)).toBe(true)

  api.devices = [device('Silence:new 0/2')]
  api.deviceChangeStream.next()
  // The new device isn't marked as a default, so no virtual default appears beside it.
  await expect.poll(() => names(audio().outputDevices)).toEqual(['Silence:new'])
  const controller = slice.getController(AudioController)
  expect(await controller?.enumerateInputDevices()).toEqual([])
  api.devices = []
  await expect(controller?.resume()).rejects.toThrow('No output device available')
})
