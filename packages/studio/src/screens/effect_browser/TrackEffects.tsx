import type { FxDefinition } from '@quavella/acp/fx_registry/FxDefinition'
import type { FxInfo } from '@quavella/qproject/channels/FxInfo'
import type { Ref } from 'react'
import { t } from '../../i18n/strings.ts'
import { DottedRoundIconButton } from '../../ui/controls/DottedRoundIconButton.tsx'
import { ScrollIndicator } from '../../ui/controls/ScrollIndicator.tsx'
import styles from './EffectBrowser.module.css'
import { EffectPicture } from './pictures/EffectPicture.tsx'

interface Props {
  /** The strip's scrolling element. */
  ref: Ref<HTMLDivElement>
  effects: readonly FxInfo[]
  definitionOf: (effect: FxInfo) => FxDefinition | undefined
  selectedId: string | undefined
  /** The one that comes or goes. */
  movingId: string | undefined
  onSelect: (effect: FxInfo, index: number) => void
  onAdd: () => void
}

export const nameOf = (effect: FxInfo | undefined, definition: FxDefinition | undefined): string =>
  definition?.name ?? effect?.displayName ?? effect?.name ?? ''

/** What the track's sound goes through, in its order. */
export const TrackEffects = ({
  ref,
  effects,
  definitionOf,
  selectedId,
  movingId,
  onSelect,
  onAdd,
}: Props) => (
  <ScrollIndicator
    ref={ref}
    axis="horizontal"
    color="var(--background-elevated-base)"
    fadeLength={40}
    className={styles.strip as string}
  >
    <div className={styles.chain}>
      {effects.map((effect, index) => (
        <div key={effect.id} className={styles.slot} data-moving={effect.id === movingId || undefined}>
          <button
            type="button"
            className={styles.entry}
            data-testid={`track-effect-${effect.id}`}
            aria-pressed={effect.id === selectedId}
            onClick={() => onSelect(effect, index)}
          >
            <EffectPicture className={styles.entryPicture} effectId={effect.name} />
            <span
              className={styles.entryName}
              data-theme-set={effect.id === selectedId ? 'inverted' : undefined}
            >
              {nameOf(effect, definitionOf(effect))}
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
