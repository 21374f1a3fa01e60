import { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { type FxDefinition, PluginFxDefinition } from './FxDefinition.ts'

/** A new entry for an effect chain, with every parameter at its default. */
export const toFxInfo = (definition: FxDefinition, entryId: string): FxInfo =>
  new FxInfo({
    id: entryId,
    name: definition.id,
    params: SortedMap.of(definition.params.map(({ name, value }) => [name, value])),
    displayName: definition.name,
    pluginId: definition instanceof PluginFxDefinition ? definition.id : undefined,
  })
