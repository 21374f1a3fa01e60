import type { JsonObject } from '@quavella/qutils/json'
import type { Command } from './Command.ts'
import type { CommandType } from './Interpreter.ts'

/** The journal form of one type of command. */
export interface Marshaller {
  readonly command: CommandType<unknown>
  readonly type: string
  marshal(command: never): JsonObject
  unmarshal(form: JsonObject): Command<unknown>
}

/** The form is the writer's keys, followed by "type" with the type's name. */
export const marshaller = <Journaled extends Command<unknown>>(
  command: CommandType<Journaled>,
  type: string,
  toMap: (command: Journaled) => JsonObject,
  fromMap: (form: JsonObject) => Journaled,
): Marshaller => ({
  command,
  type,
  marshal: (journaled: Journaled) => ({ ...toMap(journaled), type }),
  unmarshal: fromMap,
})
