import type { Preset } from '@quavella/qproject/presets/Preset'
import { useEffect, useRef } from 'react'
import { Pressable } from '../../ui/controls/Pressable.tsx'
import styles from './VocalEditor.module.css'
import { VocalPicture } from './VocalPicture.tsx'

interface Props {
  presets: readonly Preset[]
  activeId: string | undefined
  onApply: (preset: Preset) => void
}

/** From one tile to the next, in pixels. */
const tileDistance = 60

/** The sounds for voices, the one in use in the middle. */
export function VocalPresetCarousel({ presets, activeId, onApply }: Props) {
  const strip = useRef<HTMLDivElement>(null)
  const hasMoved = useRef(false)
  const place = presets.findIndex(({ id }) => id === activeId)
  useEffect(() => {
    if (place < 0) return
    // Not where the tile is: it and the last one are still changing their sizes.
    strip.current?.scrollTo({ left: place * tileDistance, behavior: hasMoved.current ? 'smooth' : 'instant' })
    hasMoved.current = true
  }, [place])
  return (
    <div ref={strip} className={styles.carousel} data-testid="vocal-preset-carousel">
      {presets.map((preset) => (
        <Pressable
          key={preset.id}
          className={styles.tile}
          data-testid={`vocal-preset-tile-${preset.id}`}
          aria-label={preset.displayName}
          aria-pressed={preset.id === activeId}
          onPress={() => preset.id !== activeId && onApply(preset)}
        >
          <VocalPicture presetId={preset.id} />
        </Pressable>
      ))}
    </div>
  )
}
