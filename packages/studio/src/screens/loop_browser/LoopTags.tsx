/*
 * Draws a horizontally scrolling row with a pill for each of loopTags, in the order of that list.
 * The selection comes in from outside, and a press just hands the tag's key to onToggle.
 */
import type { Ref } from 'react'
import { favouritesTag, loopTags } from '../../song/loops/loopTags.ts'
import { Pill, PillHeart, PillText } from '../../ui/controls/Pill.tsx'
import { ScrollIndicator } from '../../ui/controls/ScrollIndicator.tsx'
import { OnboardingKeys } from '../loop_onboarding/OnboardingKeys.ts'
import styles from './LoopBrowser.module.css'

/** In pixels. */
export const fadeLength = 50

interface Props {
  selectedTagNames: readonly string[]
  onToggle: (key: string) => void
  /**
   * Goes to the scroller; the outer element has the onboarding's ref.
   */
  ref: Ref<HTMLDivElement>
}

/**
 * The favourites tag is told by identity, so favouritesTag must be the very object that is in
 * loopTags. It shows a heart, with its label left to aria-label.
 */
export const LoopTags = ({ selectedTagNames, onToggle, ref }: Props) => (
  <div ref={OnboardingKeys.tagRow} className={styles.tags}>
    <ScrollIndicator
      axis="horizontal"
      fadeLength={fadeLength}
      color="var(--background-elevated-base)"
      className={styles.tagScroller}
      ref={ref}
    >
      <div className={styles.pills}>
        {loopTags.map((tag) => (
          <Pill
            key={tag.key}
            selected={selectedTagNames.includes(tag.key)}
            aria-label={tag.label}
            data-testid={`loop-tag-${tag.key}`}
            onPress={() => onToggle(tag.key)}
          >
            {tag === favouritesTag ? <PillHeart /> : <PillText>{tag.label}</PillText>}
          </Pill>
        ))}
      </div>
    </ScrollIndicator>
  </div>
)
