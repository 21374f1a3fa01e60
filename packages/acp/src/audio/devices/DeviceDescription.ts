import { data } from '@quavella/qutils/data'
import { ValueData } from '../ValueData.ts'

/** Names a device of one backend, the audio system that serves it. An empty `id` is the backend's default device. */
export class DeviceUid extends data<{ backend: string; id: string }>(ValueData) {
  static defaultForBackend(backend: string): DeviceUid {
    return new DeviceUid({ backend, id: '' })
  }

  override toString(): string {
    return `${this.backend}:${this.id}`
  }
}

export class ChannelDescription extends data<{ index: number; name?: string | undefined }>(ValueData) {}

export class DeviceDescription extends data<{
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
}>(ValueData) {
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
