/*
 * Renders one library row whose press toggles the preview: it asks for its definition, or for
 * undefined when that one already sounds. The add button exists only while the row is previewing,
 * so an effect is tried before it can be added. The row keeps no state and relies on isPreviewing
 * from its parent.
 */
import type { FxDefinition } from '@quavella/acp/fx_registry/FxDefinition'
import { memo } from 'react'
import { t } from '../../i18n/strings.ts'
import { ListRow } from '../../ui/lists/ListRow.tsx'
import { RowAction } from '../studio_session/RowAction.tsx'
import styles from './EffectBrowser.module.css'
import { EffectPicture } from './pictures/EffectPicture.tsx'

interface Props {
  definition: FxDefinition
  /** The track sounds through it. */
  isPreviewing: boolean
  /**
   * With undefined the preview ends and its temporary entry leaves the chain.
   */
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
        <RowAction
          icon="add"
          aria-label={t.audioProducer.addEffect({ name: definition.name })}
          data-testid={`add-fx-${definition.id}-button`}
          onPress={() => onAdd(definition)}
        />
      )
    }
  />
))
