import { valueData } from '@quavella/qutils/data'
import { Engine } from './Engine.ts'

/**
 * The instrument that a track or preset plays. Its patch text is one of: the address of a sampled
 * instrument, the name of a local one, the name of a synth patch; each with the engine's suffix behind a dot.
 */
export type InstrumentProfile = SampledInstrumentProfile | SynthInstrumentProfile

export class SampledInstrumentProfile extends valueData<{
  engine: Engine
  /** Without the engine's suffix; local instruments have none. */
  patchUrl?: string | undefined
  instrumentId: string
}>() {
  get patchText(): string {
    return `${this.patchUrl ?? this.instrumentId}.${this.engine.suffix}`
  }
}

export class SynthInstrumentProfile extends valueData<{ engine: Engine; name?: string | undefined }>() {
  get patchText(): string {
    return `${this.name ?? ''}.${this.engine.suffix}`
  }
}

/** None when the text names no instrument. An unknown ending belongs to the sampler. */
export function parsePatchText(text: string): InstrumentProfile | undefined {
  if (!text) return undefined
  const known = Engine.all.find(({ suffix }) => text.endsWith(`.${suffix}`))
  const engine = known ?? Engine.sampler1
  const patch = known ? (text.split(`.${known.suffix}`, 1)[0] as string) : text
  if (!engine.isSampled) return new SynthInstrumentProfile({ engine, name: patch || undefined })
  if (isLocal(text)) return new SampledInstrumentProfile({ engine, instrumentId: patch })

  const instrumentId = text.split('/').at(-2)
  if (instrumentId === undefined) return undefined
  return new SampledInstrumentProfile({
    engine,
    patchUrl: (known && patch) || undefined,
    instrumentId,
  })
}

const isLocal = (text: string) => !text.includes('/') && text.includes('.') && !text.startsWith('.')
