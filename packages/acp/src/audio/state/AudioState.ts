/*
 * Bundles the engine's partial states into one slice with a default for each, so that it can be
 * built from no fields at all. ComposedPlayheadPositionState reads the transport and the cycle
 * from here.
 */
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import type { Capabilities } from './Capabilities.ts'
import { CycleState } from './CycleState.ts'
import type { DeviceDescription } from './DeviceDescription.ts'
import { LiveAudioBindingsState } from './LiveAudioBindingsState.ts'
import { MetronomeState } from './MetronomeState.ts'
import { RecordingState } from './RecordingState.ts'
import { TransportState } from './TransportState.ts'

/**
 * Only capabilities may be missing; the constructor fills in the other fields.
 */
interface Defaulted {
  /** None until the engine has started. */
  capabilities?: Capabilities | undefined
  transportState: TransportState
  liveAudioBindingsState: LiveAudioBindingsState
  cycleState: CycleState
  recordingState: RecordingState
  metronomeState: MetronomeState
  outputDevices: readonly DeviceDescription[]
}

/** What the screens know of the sound engine. */
export class AudioState extends data<Defaulted>(SubState) {
  /**
   * Given fields are spread last and win over the defaults, even a key that is present with the
   * value undefined.
   */
  constructor(fields: Partial<Defaulted> = {}) {
    super({
      transportState: new TransportState(),
      liveAudioBindingsState: LiveAudioBindingsState.empty,
      cycleState: CycleState.empty,
      recordingState: RecordingState.empty,
      metronomeState: MetronomeState.empty,
      outputDevices: [],
      ...fields,
    })
  }
}
