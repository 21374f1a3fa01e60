/*
 * Puts the open project into the store: its empty starting state, the interpreters that carry out
 * the commands on it, and a handler for what a new state can't express. An interpreter may raise a
 * side effect while it runs a command, and the handler here turns one such effect into a log
 * entry.
 */
import { SideEffectHandler } from '@quavella/freedux/SideEffectHandler'
import { Slice } from '@quavella/freedux/Slice'
import { Logger } from '@quavella/qlogger/Logger'
import { channelInterpreter, MissingFxDefinitionSideEffect } from './commands/channelCommands.ts'
import { groupAndPartInterpreter } from './commands/groupAndPartCommands.ts'
import { projectInterpreter } from './commands/projectCommands.ts'
import { regionInterpreter } from './commands/regionCommands.ts'
import { projectDataInterpreter } from './commands/SetProjectData.ts'
import { selectionInterpreter } from './commands/selectionCommands.ts'
import { soundInterpreter } from './commands/soundCommands.ts'
import { trackInterpreter } from './commands/trackCommands.ts'
import { ProjectState } from './ProjectState.ts'

const logger = new Logger('MissingFxDefinitionSideEffectHandler', { scope: 'ACP' })

/** The open project and every command that edits it. */
export class ProjectManagementSlice extends Slice {
  override readonly subStates = [ProjectState.empty]
  override readonly interpreters = [
    channelInterpreter,
    groupAndPartInterpreter,
    projectInterpreter,
    projectDataInterpreter,
    regionInterpreter,
    selectionInterpreter,
    soundInterpreter,
    trackInterpreter,
  ]
  /**
   * This only reports: AddChannelFx2 has put the effect into the chain by the time it raises the
   * side effect.
   */
  override readonly sideEffectHandlers = [
    new SideEffectHandler().on(MissingFxDefinitionSideEffect, ({ fxName }) =>
      logger.error(`Adding builtin FX '${fxName}' but no FxDefinition is registered for it`),
    ),
  ]
}
