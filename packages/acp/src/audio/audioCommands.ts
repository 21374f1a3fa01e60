/*
 * Defines the commands that read and replace parts of the audio state, and the interpreter that
 * carries them out. A replacing command holds the complete new part, and the table `replacements`
 * says which part it belongs to. The loop at the end turns that table into handlers. The `show…`
 * commands combine both kinds: they read the transport state, change a copy and put it back.
 */
import { Command } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { AudioState } from './AudioState.ts'
import type { Capabilities } from './devices/Capabilities.ts'
import type { DeviceDescription } from './devices/DeviceDescription.ts'
import type { LiveAudioBindingsState } from './devices/LiveAudioBindingsState.ts'
import type { RecordingState } from './recording/RecordingState.ts'
import type { CycleState } from './transport/CycleState.ts'
import type { MetronomeState } from './transport/MetronomeState.ts'
import type { TransportState } from './transport/TransportState.ts'

/** Replaces one part of the audio state. */
abstract class Replace<Value> extends Command {
  readonly value: Value

  constructor(value: Value) {
    super()
    this.value = value
  }
}

/**
 * These classes differ in nothing but their identity and value type, and that is enough: the
 * interpreter has one handler for each class.
 */
export class UpdateCapabilities extends Replace<Capabilities> {}
export class UpdateTransportState extends Replace<TransportState> {}
export class UpdateLiveAudioBindingsState extends Replace<LiveAudioBindingsState> {}
export class SetCycleState extends Replace<CycleState> {}
export class UpdateRecordingState extends Replace<RecordingState> {}
export class SetMetronomeState extends Replace<MetronomeState> {}
export class UpdateOutputDevices extends Replace<readonly DeviceDescription[]> {}
export class GetTransportState extends Command<TransportState> {}

/**
 * The state is read when the command runs, not when it is built. That is why `showPlaying` and
 * `showPaused` can be constants that are performed again and again.
 */
const changeTransport = (change: (state: TransportState) => TransportState): Command =>
  new GetTransportState().bind((state) => new UpdateTransportState(change(state)))

/** What the screens see between a request to the engine and the engine's report. */
export const showPlaying = changeTransport((state) => state.copy({ playing: true, buffering: true }))
export const showPaused = changeTransport((state) => state.copy({ playing: false }))
export const showPosition = (seconds: number): Command =>
  changeTransport((state) => state.setPosition(seconds))

/**
 * Leaves the fields without the methods. As `replacements` needs an entry for each name, optional
 * ones included, a new field in `AudioState` doesn't compile until it has a command.
 */
type Part = Exclude<keyof AudioState, 'copy' | 'equals'>

/** The command that replaces each part. */
const replacements: { [Name in Part]-?: new (value: NonNullable<AudioState[Name]>) => Replace<unknown> } = {
  capabilities: UpdateCapabilities,
  transportState: UpdateTransportState,
  liveAudioBindingsState: UpdateLiveAudioBindingsState,
  cycleState: SetCycleState,
  recordingState: UpdateRecordingState,
  metronomeState: SetMetronomeState,
  outputDevices: UpdateOutputDevices,
}

export const audioInterpreter = new Interpreter(RootState.lens(AudioState)).on(
  GetTransportState,
  (_, run) => run.getSlice().transportState,
)
// For `transportState` this registers `UpdateTransportState` with a handler that copies the state
// with `{ transportState: value }`. The handlers are added to the exported interpreter itself
// while the module loads.
for (const [name, command] of Object.entries(replacements)) {
  audioInterpreter.on(command, ({ value }, run) => run.modifySlice((state) => state.copy({ [name]: value })))
}
