/*
 * Splits the engine's devices into inputs and outputs, puts virtual defaults in front, and answers
 * which inputs fit an output and which output to suggest. `withVirtualDefaults` runs the same
 * steps once for each direction, with `directions` naming the fields to read. A device with
 * channels both ways lands in both lists.
 */
import { data } from '@quavella/qutils/data'
import { type DeviceDescription, DeviceUid } from '../state/DeviceDescription.ts'

/**
 * The order is the precedence, and the names must equal `uid.backend` exactly.
 */
const preferredBackends = [
  'Windows Audio (Low Latency Mode)',
  'Windows Audio',
  'ASIO',
  'Windows Audio (Exclusive Mode)',
  'CoreAudio',
  'JACK',
]

/** What inputs and outputs differ in. */
const directions = {
  input: { channels: 'inputChannels', isDefault: 'isAssignedToDefaultInput' },
  output: { channels: 'outputChannels', isDefault: 'isAssignedToDefaultOutput' },
} as const

/** The devices that can be chosen: for each backend first its default device, then the real ones. */
export class DeviceList extends data<{
  inputDevices: readonly DeviceDescription[]
  outputDevices: readonly DeviceDescription[]
}>() {
  /** Adds a device "Default" for each backend that has the system's default device but none of that kind. */
  static withVirtualDefaults(devices: readonly DeviceDescription[]): DeviceList {
    return new DeviceList({
      inputDevices: withDefaults(devices, 'input'),
      outputDevices: withDefaults(devices, 'output'),
    })
  }

  getCompatibleInputDevices(output: DeviceUid): readonly DeviceDescription[] {
    return this.inputDevices.filter((device) => device.canBeUsedAsInputForOutputDevice(output))
  }

  /** None without an output device. */
  suggestDefaultOutputDevice(): DeviceDescription | undefined {
    const backends = this.outputDevices.map(({ uid }) => uid.backend)
    // Without a preferred backend the first one listed is taken. With no outputs at all, both
    // `backend` and the result are undefined.
    const backend = preferredBackends.find((preferred) => backends.includes(preferred)) ?? backends[0]
    const candidates = this.outputDevices.filter(({ uid }) => uid.backend === backend)
    return candidates.find(({ isVirtualDefault }) => isVirtualDefault) ?? candidates[0]
  }
}

function withDefaults(
  devices: readonly DeviceDescription[],
  direction: keyof typeof directions,
): readonly DeviceDescription[] {
  const { channels, isDefault } = directions[direction]
  const fitting = devices.filter((device) => device[channels].length > 0)
  // Taken from all devices, not just the fitting ones, so the virtual defaults of inputs and
  // outputs follow the same order of backends.
  const backends = new Set(devices.map(({ uid }) => uid.backend))
  const defaults = [...backends].flatMap((backend) => {
    const ofBackend = fitting.filter(({ uid }) => uid.backend === backend)
    const systemDefault = ofBackend.find((device) => device[isDefault])
    // The empty array makes `flatMap` leave this backend out.
    if (!systemDefault || ofBackend.some(({ isVirtualDefault }) => isVirtualDefault)) return []
    // Channels, sample rates and buffer sizes stay those of the real device. The flags are cleared
    // so that only the real device counts as the system's default.
    return systemDefault.copy({
      uid: DeviceUid.defaultForBackend(backend),
      name: 'Default',
      isAssignedToDefaultInput: false,
      isAssignedToDefaultOutput: false,
    })
  })
  return [...defaults, ...fitting]
}
