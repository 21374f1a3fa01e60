/*
 * Checks how a browser's device list becomes the engine's devices, and how ids translate in both
 * directions. Both tests share one made-up laptop, and the table adds lists that are empty,
 * nameless or hold nothing but an alias.
 */
import { DeviceList } from '@quavella/acp/audio/devices/DeviceList'
import { type DeviceDescription, DeviceUid } from '@quavella/acp/audio/state/DeviceDescription'
import { expect, test } from 'vitest'
import { describeDevices, toBrowserId, toDeviceUid } from './audioDevices.ts'

/**
 * Without getCapabilities, an input counts as having one channel.
 */
const listed = (kind: 'audioinput' | 'audiooutput', deviceId: string, label: string, groupId = '') =>
  ({ kind, deviceId, label, groupId }) as MediaDeviceInfo

/**
 * The label 'Default - Headset' ends in 'Headset', so that input is the default although the
 * webcam comes first. 'Standard' fits no output's label, so group 'a' decides for the speakers.
 */
const laptop = describeDevices([
  listed('audioinput', 'default', 'Default - Headset', 'b'),
  listed('audioinput', 'communications', 'Communications - Webcam', 'c'),
  listed('audioinput', 'webcam', 'Webcam', 'c'),
  listed('audioinput', 'headset', 'Headset', 'b'),
  listed('audiooutput', 'default', 'Standard', 'a'),
  listed('audiooutput', 'hdmi', 'Screen', 'd'),
  listed('audiooutput', 'speakers', 'Speakers', 'a'),
])

const name = ({ uid, isAssignedToDefaultInput, isAssignedToDefaultOutput }: DeviceDescription) =>
  uid.id + (isAssignedToDefaultInput || isAssignedToDefaultOutput ? '*' : '')

// Entries with an empty id or an alias are dropped. An input placeholder appears only if some
// input was listed, so an empty list gives one 'system' and the last two cases give two.
test.each([
  ['a computer', laptop, ['hdmi', 'speakers*', 'webcam', 'headset*']],
  ['no sound card', describeDevices([]), ['system*']],
  [
    'a microphone that is not allowed yet',
    describeDevices([listed('audioinput', '', ''), listed('audiooutput', '', '')]),
    ['system*', 'system*'],
  ],
  [
    'a phone that names only its choice',
    describeDevices([listed('audioinput', 'default', 'Default')]),
    ['system*', 'system*'],
  ],
])('%s has devices to choose from', (_, devices, expected) => {
  expect(devices.map(name)).toEqual(expected)
  const { inputDevices, outputDevices } = DeviceList.withVirtualDefaults(devices)
  expect(outputDevices[0]?.isVirtualDefault).toBe(true)
  if (inputDevices[0]) expect(inputDevices[0].isVirtualDefault).toBe(true)
})

test('an unknown device is the default one, and what is open has its own name', () => {
  const uid = (id: string) => new DeviceUid({ backend: 'Web Audio', id })
  // The webcam exists, but only as an input, so as an output it counts as gone.
  expect(['hdmi', '', 'gone', 'webcam'].map((id) => toBrowserId(uid(id), 'output', laptop))).toEqual([
    'hdmi',
    undefined,
    undefined,
    undefined,
  ])
  expect(toBrowserId(uid('system'), 'output', describeDevices([]))).toBeUndefined()
  expect(toDeviceUid('default', 'input', laptop)).toEqual(uid('headset'))
  expect(toDeviceUid('', 'output', laptop)).toEqual(uid('speakers'))
  expect(toDeviceUid('hdmi', 'output', laptop)).toEqual(uid('hdmi'))
})
