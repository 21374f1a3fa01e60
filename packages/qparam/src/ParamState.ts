import { data } from '@quavella/qutils/data'
import type { ParamFactory } from './ParamFactory.ts'
import type { ParamPath } from './ParamPath.ts'

/** The current value of one parameter. States with the same path and value are equal, whatever their definition. */
export class ParamState extends data<{ path: ParamPath; factory: ParamFactory; value: number }>() {
  get name(): string {
    return this.path.paramName
  }

  equals(other: unknown): boolean {
    return (
      this === other ||
      (other instanceof ParamState && this.value === other.value && this.path.equals(other.path))
    )
  }

  override toString(): string {
    return `${this.name}: ${this.value}`
  }
}
