import { ParamFactory } from '@quavella/qparam/ParamFactory'
import { data } from '@quavella/qutils/data'
import { type ParamRows, toParams } from './paramRows.ts'

type FxCategory = 'amp' | 'distortion' | 'eq' | 'hidden' | 'modulation' | 'reverb' | 'utility'
type ReleaseLifecycle = 'alpha' | 'public'

interface Defaulted {
  lifecycle: ReleaseLifecycle
  /** The local midnight from which on users are offered the effect. */
  releaseDate?: Date | undefined
  excludedFromBrowser: boolean
}

interface Required {
  /** What the entries of effect chains bear as their name, and the sound engine knows the effect by. */
  id: string
  name: string
  category: FxCategory
  params: readonly ParamFactory[]
}

/** One kind of effect. Definitions with the same id are equal. */
export class FxDefinition extends data<Required & Defaulted>() {
  constructor(fields: Required & Partial<Defaulted>) {
    super({ lifecycle: 'public', excludedFromBrowser: false, ...fields })
  }

  getParamFactory(name: string): ParamFactory | undefined {
    return this.params.find((param) => param.name === name)
  }

  equals(other: unknown): boolean {
    return other instanceof FxDefinition && other.id === this.id
  }
}

/** An effect plug-in of this device. Only the plug-in itself knows its parameters. */
export class PluginFxDefinition extends FxDefinition {
  static of({
    identifier,
    name,
  }: {
    readonly identifier: string
    readonly name: string
  }): PluginFxDefinition {
    return new PluginFxDefinition({ id: identifier, name, category: 'utility', params: [] })
  }
}

interface Options {
  lifecycle?: ReleaseLifecycle
  /** Such as "2026-04-20". */
  releaseDate?: string
  excludedFromBrowser?: boolean
}

/** A built-in effect; its switch "on" comes before the given parameters. */
export function fx(
  id: string,
  name: string,
  category: FxCategory,
  params: ParamRows,
  { releaseDate, ...options }: Options = {},
): FxDefinition {
  return new FxDefinition({
    id,
    name,
    category,
    params: [ParamFactory.paramOnFactory, ...toParams(params)],
    // With a time but no zone the text means local time, without one UTC.
    releaseDate: releaseDate === undefined ? undefined : new Date(`${releaseDate}T00:00`),
    ...options,
  })
}
