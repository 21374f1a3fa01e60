import { integer, optional, text } from '@quavella/qutils/codecs'
import { data } from '@quavella/qutils/data'
import type { Json, JsonObject } from '@quavella/qutils/json'
import type { Command } from './Command.ts'

const userId = optional(integer)
const name = optional(text)

/** Who made a journal entry. */
export class Originator extends data<{ userId: number | undefined; name: string | undefined }>() {
  static readonly empty = new Originator({ userId: undefined, name: '' })

  static fromJson(json: JsonObject): Originator {
    return new Originator({ userId: userId.read(json.userId), name: name.read(json.name) })
  }

  /** @public For whoever keeps a journal elsewhere. */
  toJson(): { userId: Json; name: Json } {
    return { userId: userId.write(this.userId), name: name.write(this.name) }
  }
}

/** One journaled transaction. */
export class JournalEntry extends data<{
  id: string
  originator: Originator
  /** The undo name of the perform that made it. */
  name: string | undefined
  ops: readonly Command<unknown>[]
  /** Given by the service when it acknowledges the entry. */
  sequenceNumber: number | undefined
  locallyCreated: Date
}>() {
  override toString(): string {
    const { id, originator, name, ops, sequenceNumber, locallyCreated } = this
    return `JournalEntry(id: ${id}, originator: ${originator.userId} ${originator.name}, name: ${name}, ops: ${ops.join(', ')}, sequenceNumber: ${sequenceNumber}, locallyCreated: ${locallyCreated.toISOString()})`
  }
}
