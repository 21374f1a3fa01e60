/*
 * Lays out a wrapping gallery with the picture of each effect whose category is not hidden and the
 * effect's name below it, so that fronts and colours can be compared side by side.
 */
import { allFxDefinitions } from '@quavella/acp/fx_registry/FxDefinitionsState'
import { EffectPicture } from './EffectPicture.tsx'

export const EffectPictures = () => (
  <div style={{ display: 'flex', flexWrap: 'wrap', gap: 16 }}>
    {allFxDefinitions
      .filter(({ category }) => category !== 'hidden')
      .map(({ id, name }) => (
        <figure key={id} style={{ width: 102, margin: 0 }}>
          <div style={{ height: 68, overflow: 'hidden', borderRadius: 8 }}>
            <EffectPicture effectId={id} />
          </div>
          {name}
        </figure>
      ))}
  </div>
)
