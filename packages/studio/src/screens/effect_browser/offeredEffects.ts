import type { FxDefinition } from '@quavella/acp/fx_registry/FxDefinition'
import type { FxDefinitionsState } from '@quavella/acp/fx_registry/FxDefinitionsState'
import type { FxInfo } from '@quavella/qproject/channels/FxInfo'

/** Presets come with the one, and the vocal editor looks after the other. */
const withoutControls = new Set(['compressortwo', 'vocaltunerfx'])

const isOffered = ({ id, lifecycle, category, excludedFromBrowser, releaseDate }: FxDefinition): boolean =>
  lifecycle === 'public' &&
  category !== 'hidden' &&
  !excludedFromBrowser &&
  !withoutControls.has(id) &&
  (!releaseDate || releaseDate.getTime() < Date.now())

export const offeredEffects = ({ definitions }: FxDefinitionsState): readonly FxDefinition[] =>
  definitions.values.filter(isOffered)

/** The effects of a chain that one can work on. The others sound all the same. */
export const shownEffects = (chain: readonly FxInfo[], { definitions }: FxDefinitionsState) =>
  chain.filter(({ id, name }) => {
    const definition = definitions.get(name)
    return id !== previewedEffectId && definition && isOffered(definition)
  })

/** Of the entry through which the track sounds while somebody tries an effect. */
export const previewedEffectId = 'previewing-effect-id'
