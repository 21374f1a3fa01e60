import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import { SortedMap } from '@quavella/qutils/SortedMap'
import * as amps from './definitions/amps.ts'
import * as delays from './definitions/delays.ts'
import * as distortions from './definitions/distortions.ts'
import * as equalizersAndDynamics from './definitions/equalizersAndDynamics.ts'
import * as hidden from './definitions/hidden.ts'
import * as modulations from './definitions/modulations.ts'
import * as reverbs from './definitions/reverbs.ts'
import * as rhythmAndPitch from './definitions/rhythmAndPitch.ts'
import * as utilities from './definitions/utilities.ts'
import { FxDefinition, type PluginFxDefinition } from './FxDefinition.ts'

const tables = [
  amps,
  delays,
  distortions,
  equalizersAndDynamics,
  hidden,
  modulations,
  reverbs,
  rhythmAndPitch,
  utilities,
]

/** The built-in effects: all definitions that the tables export. */
export const allFxDefinitions: readonly FxDefinition[] = tables
  .flatMap((table) => Object.values<unknown>(table))
  .filter((exported) => exported instanceof FxDefinition)

const byId = (definitions: readonly FxDefinition[]) => SortedMap.by(definitions, ({ id }) => id)

/** Every effect that this device has. */
export class FxDefinitionsState extends data<{ definitions: SortedMap<FxDefinition> }>(SubState) {
  /** Without plug-ins. */
  static readonly empty = new FxDefinitionsState({ definitions: byId(allFxDefinitions) })

  get(id: string): FxDefinition | undefined {
    return this.definitions.get(id)
  }

  /** Replaces the plug-ins of earlier scans. One that bears the id of a built-in effect hides that effect. */
  setPluginDefinitions(plugins: readonly PluginFxDefinition[]): FxDefinitionsState {
    return this.copy({ definitions: byId([...allFxDefinitions, ...plugins]) })
  }
}
