import type { FxDefinition } from '@quavella/acp/fx_registry/FxDefinition'
import type { FxDefinitionsState } from '@quavella/acp/fx_registry/FxDefinitionsState'
import type { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { collect } from '@quavella/qutils/iterables'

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

/** An effect of a track, and what there is to know of its kind. */
export interface ShownEffect {
  readonly entry: FxInfo
  readonly definition: FxDefinition
}

/** The effects of a chain that one can work on. The others sound all the same. */
export const shownEffects = (
  chain: readonly FxInfo[],
  { definitions }: FxDefinitionsState,
): readonly ShownEffect[] =>
  collect(chain, (entry) => {
    const definition = definitions.get(entry.name)
    const isShown = entry.id !== previewedEffectId && definition && isOffered(definition)
    return isShown ? { entry, definition } : undefined
  })

/** Of the entry through which the track sounds while somebody tries an effect. */
export const previewedEffectId = 'previewing-effect-id'
