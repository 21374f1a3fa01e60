import type { Marshaller } from '@quavella/freedux/Marshaller'
import { SideEffectHandler } from '@quavella/freedux/SideEffectHandler'
import { Slice } from '@quavella/freedux/Slice'
import { Logger } from '@quavella/qlogger/Logger'
import * as channelCommands from './commands/channelCommands.ts'
import * as groupAndPartCommands from './commands/groupAndPartCommands.ts'
import * as projectCommands from './commands/projectCommands.ts'
import * as regionCommands from './commands/regionCommands.ts'
import * as projectData from './commands/SetProjectData.ts'
import * as selectionCommands from './commands/selectionCommands.ts'
import * as soundCommands from './commands/soundCommands.ts'
import * as trackCommands from './commands/trackCommands.ts'
import { ProjectState } from './ProjectState.ts'

const logger = new Logger('MissingFxDefinitionSideEffectHandler', { scope: 'ACP' })

const commandFiles = [
  channelCommands,
  groupAndPartCommands,
  projectCommands,
  projectData,
  regionCommands,
  selectionCommands,
  soundCommands,
  trackCommands,
]

/** The journal forms of all commands that the files export. */
const marshallers = commandFiles
  .flatMap((file) => Object.values<unknown>(file))
  .filter((exported) => typeof exported === 'function' && 'marshaller' in exported)
  .map((command) => (command as { marshaller: Marshaller }).marshaller)

/** The open project and every command that edits it. */
export class ProjectManagementSlice extends Slice {
  override readonly subStates = [ProjectState.empty]
  override readonly interpreters = [
    channelCommands.channelInterpreter,
    groupAndPartCommands.groupAndPartInterpreter,
    projectCommands.projectInterpreter,
    projectData.projectDataInterpreter,
    regionCommands.regionInterpreter,
    selectionCommands.selectionInterpreter,
    soundCommands.soundInterpreter,
    trackCommands.trackInterpreter,
  ]
  override readonly marshallers = marshallers
  override readonly sideEffectHandlers = [
    new SideEffectHandler().on(channelCommands.MissingFxDefinitionSideEffect, ({ fxName }) =>
      logger.error(`Adding builtin FX '${fxName}' but no FxDefinition is registered for it`),
    ),
  ]
}
