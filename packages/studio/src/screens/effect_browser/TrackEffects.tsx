/*
 * Draws the chain as a horizontally scrolling row of buttons, with a button for adding more at its
 * end. It holds no state: selection and movement come in as ids, and presses go out through the
 * callbacks. EffectStrip works on the rendered elements from outside, through the ref and the
 * aria-pressed attribute, so both are part of the contract with it.
 */
import type { Ref } from 'react'
import { t } from '../../i18n/strings.ts'
import { DottedRoundIconButton } from '../../ui/controls/DottedRoundIconButton.tsx'
import { ScrollIndicator } from '../../ui/controls/ScrollIndicator.tsx'
import styles from './EffectBrowser.module.css'
import type { ShownEffect } from './offeredEffects.ts'
import { EffectPicture } from './pictures/EffectPicture.tsx'

interface Props {
  /** The strip's scrolling element. */
  ref: Ref<HTMLDivElement>
  effects: readonly ShownEffect[]
  /**
   * Marks its button with aria-pressed="true", which centerSelected queries to scroll the entry to
   * the middle; marked in another way, it would not be found.
   */
  selectedId: string | undefined
  /** The one that comes or goes. */
  movingId: string | undefined
  onSelect: (id: string) => void
  /**
   * Adds nothing by itself: the container passes browse, which clears the selection and scrolls
   * the page down to the library.
   */
  onAdd: () => void
}

/** What the track's sound goes through, in its order. */
export const TrackEffects = ({ ref, effects, selectedId, movingId, onSelect, onAdd }: Props) => (
  <ScrollIndicator
    ref={ref}
    axis="horizontal"
    color="var(--background-elevated-base)"
    fadeLength={40}
    className={styles.strip as string}
  >
    <div className={styles.chain}>
      {effects.map(({ entry: { id }, definition }) => (
        <div key={id} className={styles.slot} data-moving={id === movingId || undefined}>
          <button
            type="button"
            className={styles.entry}
            data-testid={`track-effect-${id}`}
            aria-pressed={id === selectedId}
            onClick={() => onSelect(id)}
          >
            <EffectPicture className={styles.entryPicture} effectId={definition.id} />
            <span className={styles.entryName} data-theme-set={id === selectedId ? 'inverted' : undefined}>
              {definition.name}
            </span>
          </button>
        </div>
      ))}
      <div className={styles.more}>
        <DottedRoundIconButton aria-label={t.audioProducer.addMoreEffects} onPress={onAdd} />
      </div>
    </div>
  </ScrollIndicator>
)
