import { ChannelDescription, DeviceDescription, DeviceUid } from '@quavella/acp/audio/state/DeviceDescription'

export const sampleRate = 48000
const blockSize = 1024

const backend = 'Web Audio'
/** Stands for the device that the browser opens by itself, where it names none. */
const anonymous = 'system'
/** Under these ids the browser lists the system's choices once more. */
const aliases = ['default', 'communications']

const directions = {
  input: { kind: 'audioinput', channels: 'inputChannels', isDefault: 'isAssignedToDefaultInput' },
  output: { kind: 'audiooutput', channels: 'outputChannels', isDefault: 'isAssignedToDefaultOutput' },
} as const
type Direction = keyof typeof directions

/** What the browser lists, as devices of the engine. It hides names and ids until the microphone is allowed. */
export function describeDevices(listed: readonly MediaDeviceInfo[]): readonly DeviceDescription[] {
  const outputs = describe(listed, 'output')
  const inputs = describe(listed, 'input')
  const hasInput = listed.some(({ kind }) => kind === directions.input.kind)
  return [
    // Sound comes out even where the browser lists nothing.
    ...(outputs.length > 0 ? outputs : [create('output', anonymous, 'Speaker', 2, true)]),
    ...(inputs.length > 0 || !hasInput ? inputs : [create('input', anonymous, 'Microphone', 1, true)]),
  ]
}

/** The id to open; none for the browser's own choice, which also stands for a device that is gone. */
export function toBrowserId(
  uid: DeviceUid | undefined,
  direction: Direction,
  devices: readonly DeviceDescription[],
): string | undefined {
  const device = withDirection(direction, devices).find((candidate) => candidate.uid.equals(uid))
  return device?.uid.id === anonymous ? undefined : device?.uid.id
}

/** The device that the browser means by an id. */
export function toDeviceUid(
  browserId: string | undefined,
  direction: Direction,
  devices: readonly DeviceDescription[],
): DeviceUid {
  const fitting = withDirection(direction, devices)
  const device =
    fitting.find(({ uid }) => uid.id === browserId) ??
    fitting.find((candidate) => candidate[directions[direction].isDefault])
  return device?.uid ?? new DeviceUid({ backend, id: anonymous })
}

const withDirection = (
  direction: Direction,
  devices: readonly DeviceDescription[],
): readonly DeviceDescription[] =>
  devices.filter((device) => device[directions[direction].channels].length > 0)

function describe(listed: readonly MediaDeviceInfo[], direction: Direction): readonly DeviceDescription[] {
  const ofKind = listed.filter(({ kind }) => kind === directions[direction].kind)
  const real = ofKind.filter(({ deviceId }) => deviceId !== '' && !aliases.includes(deviceId))
  const alias = ofKind.find(({ deviceId }) => deviceId === 'default')
  // The alias is named after its device; several devices of one piece of hardware share a group.
  const systemDefault =
    real.find(({ label }) => label !== '' && alias?.label.endsWith(label)) ??
    real.find(({ groupId }) => groupId === alias?.groupId) ??
    real[0]
  return real.map((device) => {
    const channels = direction === 'output' ? 2 : countChannels(device)
    return create(direction, device.deviceId, device.label, channels, device === systemDefault)
  })
}

const countChannels = (device: Partial<InputDeviceInfo>): number =>
  Math.max(1, device.getCapabilities?.().channelCount?.max ?? 1)

function create(
  direction: Direction,
  id: string,
  name: string,
  channelCount: number,
  isDefault: boolean,
): DeviceDescription {
  const channels = Array.from({ length: channelCount }, (_, index) => new ChannelDescription({ index }))
  return new DeviceDescription({
    uid: new DeviceUid({ backend, id }),
    name,
    inputChannels: [],
    outputChannels: [],
    hasSeparateInputsAndOutputs: true,
    isAssignedToDefaultInput: false,
    isAssignedToDefaultOutput: false,
    availableSampleRates: [sampleRate],
    availableBufferSizes: [blockSize],
    defaultBufferSize: blockSize,
    [directions[direction].channels]: channels,
    [directions[direction].isDefault]: isDefault,
  })
}
