import type { FxDefinition } from '@quavella/acp/fx_registry/FxDefinition'
import { memo } from 'react'
import { t } from '../../i18n/strings.ts'
import { RoundIconButton } from '../../ui/controls/RoundIconButton.tsx'
import { ListRow } from '../../ui/lists/ListRow.tsx'
import styles from './EffectBrowser.module.css'
import { EffectPicture } from './pictures/EffectPicture.tsx'

interface Props {
  definition: FxDefinition
  /** The track sounds through it. */
  isPreviewing: boolean
  onPreview: (definition: FxDefinition | undefined) => void
  onAdd: (definition: FxDefinition) => void
}

/** An effect to try, and then to add. */
export const EffectItem = memo(({ definition, isPreviewing, onPreview, onAdd }: Props) => (
  <ListRow
    className={`${styles.item}`}
    data-testid={`effect_item_${definition.id}`}
    title={definition.name}
    selected={isPreviewing}
    onPress={() => onPreview(isPreviewing ? undefined : definition)}
    start={<EffectPicture className={styles.itemPicture} effectId={definition.id} />}
    end={
      isPreviewing && (
        <RoundIconButton
          icon="add"
          aria-label={t.audioProducer.addEffect({ name: definition.name })}
          data-testid={`add-fx-${definition.id}-button`}
          data-theme-set="primary"
          themeSet="primary"
          decoration={{ borderRadius: 22 }}
          background={['var(--background-base)', 'var(--background-press)']}
          onPress={() => onAdd(definition)}
        />
      )
    }
  />
))
