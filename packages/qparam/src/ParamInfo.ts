import { data } from '@quavella/qutils/data'
import type { ParamState } from './ParamState.ts'

/** A parameter as lists show it. */
export class ParamInfo extends data<{ state: ParamState; label: string }>() {
  override toString(): string {
    return this.state.path.key
  }
}
