import { type Codec, type Members, named } from '@quavella/qutils/codecs'
import type { Json, JsonObject } from '@quavella/qutils/json'
import { type Command, FieldsCommand } from './Command.ts'
import { type Marshaller, marshaller } from './Marshaller.ts'

// biome-ignore lint/suspicious/noExplicitAny: a codec both takes and gives its value, so only any covers all
type Codecs = Readonly<Record<string, Codec<any> | Members<any>>>

type Values<Fields extends Codecs> = {
  readonly [Name in keyof Fields]: Fields[Name] extends Codec<infer Value> | Members<infer Value>
    ? Value
    : never
}

/** Says in a type what a command yields; there is nothing to it at run time. */
interface Yields<Value> {
  readonly value?: Value
}
export const yields = <Value>(): Yields<Value> => ({})

/**
 * The base class of a journaled command: `class SetMute extends journaled('SetMute', { mute: flag }) {}`.
 * The fields stand in the journal in their order here. The type's name is written out, since a build may
 * rename classes.
 */
export const journaled = <Fields extends Codecs, Value = void>(
  type: string,
  fields: Fields,
  _yields?: Yields<Value>,
) => {
  abstract class Journaled extends FieldsCommand<Value> {
    static get marshaller(): Marshaller {
      // biome-ignore lint/complexity/noThisInStatic: `this` is the class that extends this one
      return marshallerOf(this as unknown as JournaledClass, type, fields)
    }
  }
  return Journaled as unknown as (abstract new (
    values: Values<Fields>,
  ) => Command<Value> & Values<Fields>) & { readonly marshaller: Marshaller }
}

type JournaledClass = new (values: object) => Command<unknown>

function marshallerOf(command: JournaledClass, type: string, fields: Codecs): Marshaller {
  const members = Object.entries(fields).map(
    ([name, codec]) => [name, 'toMembers' in codec ? codec : named(name, codec)] as const,
  )

  /** Says which field of which command does not fit. */
  const convert = <Result>(convertField: (name: string, codec: Members<unknown>) => Record<string, Result>) =>
    Object.assign(
      {},
      ...members.map(([name, codec]) => {
        try {
          return convertField(name, codec)
        } catch (error) {
          const reason = error instanceof Error ? error.message : error
          throw new TypeError(`${type} "${name}": ${reason}`, { cause: error })
        }
      }),
    ) as Record<string, Result>

  return marshaller(
    command,
    type,
    (performed) => convert<Json>((name, codec) => codec.toMembers(performed[name as keyof typeof performed])),
    (form: JsonObject) => new command(convert((name, codec) => ({ [name]: codec.fromMembers(form) }))),
  )
}
