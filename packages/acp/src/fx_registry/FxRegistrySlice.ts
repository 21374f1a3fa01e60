/*
 * Connects the command that brings the scanned plug-ins with the state of known effects. The
 * interpreter hands the list to the state, which puts it in place of the earlier plug-ins.
 */
import { ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import type { PluginFxDefinition } from './FxDefinition.ts'
import { FxDefinitionsState } from './FxDefinitionsState.ts'

/** Brings in the effect plug-ins that the latest scan of the device found. */
export class SetPluginFxDefinitionsCommand extends ValueCommand<readonly PluginFxDefinition[]> {}

export class FxRegistrySlice extends Slice {
  /**
   * The built-in effects are there from the start, so they can be looked up before any scan.
   */
  override readonly subStates = [FxDefinitionsState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(FxDefinitionsState)).on(
      SetPluginFxDefinitionsCommand,
      ({ value: definitions }, run) => run.modifySlice((state) => state.setPluginDefinitions(definitions)),
    ),
  ]
}
