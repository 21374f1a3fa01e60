/** An audio device that can't be had. */
abstract class DeviceException extends Error {}

/**
 * Takes no message, so its text is the same wherever it is thrown; the device list test relies on
 * it.
 */
export class NoOutputDeviceException extends DeviceException {
  override readonly name = 'NoOutputDeviceException'

  constructor() {
    super('No output device available')
  }
}

export class DeviceUnavailableException extends DeviceException {
  override readonly name = 'DeviceUnavailableException'
}
