import { valueData } from '@quavella/qutils/data'

/** Names a device of one backend, the audio system that serves it. An empty `id` is the backend's default device. */
export class DeviceUid extends valueData<{ backend: string; id: string }>() {
  static defaultForBackend(backend: string): DeviceUid {
    return new DeviceUid({ backend, id: '' })
  }

  override toString(): string {
    return `${this.backend}:${this.id}`
  }
}

export class ChannelDescription extends valueData<{ index: number; name?: string | undefined }>() {}

export class DeviceDescription extends valueData<{
  uid: DeviceUid
  name: string
  inputChannels: readonly ChannelDescription[]
  outputChannels: readonly ChannelDescription[]
  /** The backend opens inputs and outputs as devices of their own. */
  hasSeparateInputsAndOutputs: boolean
  /** The operating system's default input. */
  isAssignedToDefaultInput: boolean
  isAssignedToDefaultOutput: boolean
  availableSampleRates: readonly number[]
  availableBufferSizes: readonly number[]
  defaultBufferSize: number
}>() {
  get isVirtualDefault(): boolean {
    return this.uid.id === ''
  }

  canBeUsedAsInputForOutputDevice(output: DeviceUid): boolean {
    if (this.inputChannels.length === 0) return false
    return this.hasSeparateInputsAndOutputs
      ? this.uid.backend === output.backend
      : this.uid.toString() === output.toString()
  }
}
