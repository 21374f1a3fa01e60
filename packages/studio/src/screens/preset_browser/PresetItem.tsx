/*
 * Draws one row in a list of presets and holds no state of its own. Whether the preset is applied
 * and how its preview stands come in as props; presses go back out through `actions` and `onDone`.
 * The row itself applies the preset, the control at its start toggles the preview, and an applied
 * row gets one more action at its end.
 */
import type { Preset } from '@quavella/qproject/presets/Preset'
import { memo } from 'react'
import { t } from '../../i18n/strings.ts'
import type { PreviewState } from '../../song/previews/Previews.ts'
import { LoadIndicator } from '../../ui/controls/LoadIndicator.tsx'
import { Pressable } from '../../ui/controls/Pressable.tsx'
import { ListRow } from '../../ui/lists/ListRow.tsx'
import { TamaroIcon } from '../../ui/themes/TamaroIcon.tsx'
import { RowAction } from '../studio_session/RowAction.tsx'
import styles from './PresetBrowser.module.css'

export interface PresetActions {
  apply(preset: Preset): void
  togglePreview(preset: Preset): void
}

interface Props {
  preset: Preset
  /** The track has it. */
  isApplied: boolean
  previewState: PreviewState
  /**
   * `memo` compares props by identity, so a caller has to pass the same object, and the same
   * `onDone`, from render to render. A fresh one each time would render every row again.
   */
  actions: PresetActions
  onDone: (() => void) | undefined
}

/** A sound to hear and to take. Rendered again only for what concerns it: the list is long. */
export const PresetItem = memo(({ preset, isApplied, previewState, actions, onDone }: Props) => {
  // A preset without `meta` counts as one without a preview: its control stays in place, but with
  // a subdued icon and no handler.
  const canPreview = preset.meta?.previewUrl !== undefined
  return (
    <ListRow
      className={styles.preset as string}
      data-testid={`preset_${preset.id}`}
      title={preset.displayName}
      selected={isApplied}
      onPress={() => actions.apply(preset)}
      start={
        <Pressable
          className={styles.preview}
          aria-label={`${previewState === 'playing' ? t.studio.pause : t.studio.play}, ${preset.displayName}`}
          onPress={canPreview ? () => actions.togglePreview(preset) : undefined}
        >
          {previewState === 'loading' ? (
            <span className={styles.loading}>
              <LoadIndicator strokeWidth={3} color="var(--text-base)" backgroundColor="transparent" />
            </span>
          ) : (
            <TamaroIcon
              icon={previewState === 'playing' ? 'pause' : 'play'}
              width={16}
              token={canPreview ? 'textBase' : 'textSubdued'}
            />
          )}
        </Pressable>
      }
      end={isApplied && <RowAction icon="ok" iconWidth={20} aria-label={t.studio.done} onPress={onDone} />}
    />
  )
})
