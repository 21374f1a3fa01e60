import { Command } from '@quavella/freedux/Command'

/** The base of commands that carry one value and have no journal form. */
export abstract class ValueCommand<Value> extends Command {
  readonly value: Value

  constructor(value: Value) {
    super()
    this.value = value
  }
}
