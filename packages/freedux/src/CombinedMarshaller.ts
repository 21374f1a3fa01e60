/*
 * Finds the marshaller for each command or form and leaves the conversion to it. Writing looks it
 * up by the command's constructor, reading by the `type` name in the form.
 */
import { encodeJson, type JsonObject } from '@quavella/qutils/json'
import type { Command } from './Command.ts'
import type { Marshaller } from './Marshaller.ts'

/** The journal forms of all slices' commands. Only commands that have one are journaled. */
export class CombinedMarshaller {
  private readonly byName: ReadonlyMap<string, Marshaller>
  private readonly byCommand: ReadonlyMap<unknown, Marshaller>

  constructor(marshallers: readonly Marshaller[]) {
    // Of two marshallers with the same name, the later one is kept.
    this.byName = new Map(marshallers.map((marshaller) => [marshaller.type, marshaller]))
    this.byCommand = new Map(marshallers.map((marshaller) => [marshaller.command, marshaller]))
  }

  isMarshallable(command: Command<unknown>): boolean {
    // A subclass of a journaled command does not count. Ask this first, as `marshal` throws at the
    // first command without a marshaller.
    return this.byCommand.has(command.constructor)
  }

  marshal(commands: readonly Command<unknown>[]): readonly JsonObject[] {
    return commands.map((command) =>
      known(this.byCommand.get(command.constructor), command.constructor.name).marshal(command as never),
    )
  }

  unmarshal(forms: readonly JsonObject[]): readonly Command<unknown>[] {
    return forms.map((form) => {
      // A form without a `type` is looked up as "null", which then also appears in the error.
      const name = String(form.type ?? null)
      return known(this.byName.get(name), name).unmarshal(form)
    })
  }

  /** Fails for commands that nobody could read from a journal. */
  proofread(commands: readonly Command<unknown>[]): void {
    // Goes through real JSON text, so values that change or vanish there are read as a journal
    // would give them. The commands read are dropped; only a failure matters.
    this.unmarshal(JSON.parse(encodeJson(this.marshal(commands))))
  }
}

function known(marshaller: Marshaller | undefined, name: string): Marshaller {
  if (!marshaller) throw new Error(`No marshaller for ${name}`)
  return marshaller
}
