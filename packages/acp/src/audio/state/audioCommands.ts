/*
 * Defines the commands that read and replace parts of the audio state, and the interpreter that
 * carries them out on the AudioState slice of the root state. The commands for the transport are
 * built on top: they read the state first and then perform an update derived from it.
 */
import { Command, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { GetRootState } from '@quavella/freedux/meta_commands'
import { RootState } from '@quavella/freedux/RootState'
import { AudioState } from './AudioState.ts'
import type { Capabilities } from './Capabilities.ts'
import { ComposedPlayheadPositionState } from './ComposedPlayheadPositionState.ts'
import type { CycleState } from './CycleState.ts'
import type { DeviceDescription } from './DeviceDescription.ts'
import type { LiveAudioBindingsState } from './LiveAudioBindingsState.ts'
import type { MetronomeState } from './MetronomeState.ts'
import type { RecordingState } from './RecordingState.ts'
import type { TransportState } from './TransportState.ts'

/** These replace one part of the audio state each. */
export class UpdateCapabilities extends ValueCommand<Capabilities> {}
export class UpdateTransportState extends ValueCommand<TransportState> {}
export class UpdateLiveAudioBindingsState extends ValueCommand<LiveAudioBindingsState> {}
export class SetCycleState extends ValueCommand<CycleState> {}
export class UpdateRecordingState extends ValueCommand<RecordingState> {}
export class SetMetronomeState extends ValueCommand<MetronomeState> {}
export class UpdateOutputDevices extends ValueCommand<readonly DeviceDescription[]> {}
export class GetTransportState extends Command<TransportState> {}

/**
 * The state is read when the command is performed, not when it is built, so a constant such as
 * showPlaying can be performed again and again.
 */
const changeTransport = (change: (state: TransportState) => TransportState): Command =>
  new GetTransportState().bind((state) => new UpdateTransportState(change(state)))

/** What the screens see between a request to the engine and the engine's report. */
export const showPlaying = changeTransport((state) => state.copy({ playing: true, buffering: true }))
/** The playhead stays where it is, which is further on than its last report. */
export const showPaused = new GetRootState().bind((root) => {
  const playhead = ComposedPlayheadPositionState.of(root)
  // The position is worked out while the transport still counts as playing. Reported at 4 and
  // paused half a second later, it is stored as 4.5 with a new timestamp.
  const transport = playhead.transport.setPosition(playhead.getCurrentPosition())
  return new UpdateTransportState(transport.copy({ playing: false }))
})
export const showPosition = (seconds: number): Command =>
  changeTransport((state) => state.setPosition(seconds))

/**
 * Leaves the data fields of AudioState, without the two methods that come with a value class.
 */
type Field = Exclude<keyof AudioState, 'copy' | 'equals'>

/** The command that replaces each part. */
const replacements: {
  /**
   * The -? demands an entry even for an optional part, so a field added to AudioState does not
   * compile until it has its command here.
   */
  [Name in Field]-?: new (
    value: NonNullable<AudioState[Name]>,
  ) => ValueCommand<unknown>
} = {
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
for (const [name, command] of Object.entries(replacements)) {
  // The computed key replaces just the named part; copy keeps the others.
  audioInterpreter.on(command, ({ value }, run) => run.modifySlice((state) => state.copy({ [name]: value })))
}
