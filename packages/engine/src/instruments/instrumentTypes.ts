import { bass808 } from './bass808.ts'
import { sampler1 } from './sampler1.ts'
import { synth78 } from './synth78.ts'
import { synth84 } from './synth84.ts'
import type { ControlledInstrumentType } from './VoicedInstrument.ts'

const types: readonly ControlledInstrumentType[] = [bass808, sampler1, synth78, synth84]

/** By engine name. A track whose engine is not listed is silent. */
export const instrumentTypes: ReadonlyMap<string, ControlledInstrumentType> = new Map(
  types.map((type) => [type.name, type]),
)
