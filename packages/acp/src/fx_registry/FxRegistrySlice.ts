import { Command } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import type { PluginFxDefinition } from './FxDefinition.ts'
import { FxDefinitionsState } from './FxDefinitionsState.ts'

/** Brings in the effect plug-ins that the latest scan of the device found. */
export class SetPluginFxDefinitionsCommand extends Command {
  readonly definitions: readonly PluginFxDefinition[]

  constructor(definitions: readonly PluginFxDefinition[]) {
    super()
    this.definitions = definitions
  }
}

export class FxRegistrySlice extends Slice {
  override readonly subStates = [FxDefinitionsState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(FxDefinitionsState)).on(
      SetPluginFxDefinitionsCommand,
      ({ definitions }, run) => run.modifySlice((state) => state.setPluginDefinitions(definitions)),
    ),
  ]
}
