import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { type Command, pure } from '@quavella/freedux/Command'

/**
 * An edit that had to wait for something. It yields nothing and does nothing when the user has opened another project
 * meanwhile.
 */
export const onlyIn = <Value>(projectId: string, edit: Command<Value>): Command<Value | undefined> =>
  new GetProject().bind(({ id }): Command<Value | undefined> => (id === projectId ? edit : pure(undefined)))
