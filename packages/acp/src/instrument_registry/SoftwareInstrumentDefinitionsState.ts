/*
 * Keeps the instrument definitions in the store under their engine ids, and hands each update of
 * instrument data to the definition of the profile's engine. The map is built from the list once,
 * when the class is loaded, so an engine has to be in that list to be found.
 */
import { SubState } from '@quavella/freedux/SubState'
import { Logger } from '@quavella/qlogger/Logger'
import type { Engine } from '@quavella/qproject/instruments/Engine'
import { data } from '@quavella/qutils/data'
import { SortedMap } from '@quavella/qutils/SortedMap'
import type { SoftwareInstrumentDefinition, UpdateInstrumentData } from './SoftwareInstrumentDefinition.ts'
import { Bass808Definition, Sampler1Definition } from './sampledInstruments.ts'
import { Synth78Definition, Synth84Definition } from './synthesizers.ts'

const logger = new Logger('SoftwareInstrumentDefinitionsState', { scope: 'ACP' })

export const allSoftwareInstrumentDefinitions: readonly SoftwareInstrumentDefinition[] = [
  Bass808Definition,
  Sampler1Definition,
  Synth78Definition,
  Synth84Definition,
]

/** The instrument engines that this device has, by id. */
export class SoftwareInstrumentDefinitionsState extends data<{
  definitions: SortedMap<SoftwareInstrumentDefinition>
}>(SubState) {
  /**
   * Not empty in spite of its name: a store starts with all the definitions of the list.
   */
  static readonly empty = new SoftwareInstrumentDefinitionsState({
    definitions: SortedMap.by(allSoftwareInstrumentDefinitions, ({ engine }) => engine.id),
  })

  get(engine: Engine): SoftwareInstrumentDefinition | undefined {
    return this.definitions.get(engine.id)
  }

  getUpdatedInstrumentData(...update: Parameters<UpdateInstrumentData>): ReturnType<UpdateInstrumentData> {
    const [, incoming, { engine }] = update
    const definition = this.get(engine)
    // An undefined answer is passed on as it is. Only a missing definition falls back to the
    // incoming data.
    if (definition) return definition.getUpdatedInstrumentData(...update)
    logger.warn(`Unknown instrument engine: ${engine}`)
    return incoming
  }
}
