import type { Preset } from '@quavella/qproject/presets/Preset'
import { clamp } from '@quavella/qutils/numbers'
import { type UIEvent, useEffect, useEffectEvent, useRef } from 'react'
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
  /** Somebody's finger or wheel moves the strip, or did last. */
  const isTurned = useRef(false)
  const place = presets.findIndex(({ id }) => id === activeId)
  /** Not to where the tile is: it and the last one are still changing their sizes. */
  function moveTo(tile: number) {
    isTurned.current = false
    strip.current?.scrollTo({ left: tile * tileDistance, behavior: hasMoved.current ? 'smooth' : 'instant' })
    hasMoved.current = true
  }
  const follow = useEffectEvent(moveTo)
  useEffect(() => {
    if (place >= 0) follow(place)
  }, [place])

  const take = () => {
    isTurned.current = true
  }
  /** A strip that was turned rests on a sound, and that one is chosen. */
  function settle({ currentTarget }: UIEvent) {
    if (!isTurned.current) return
    const tile = clamp(Math.round(currentTarget.scrollLeft / tileDistance), 0, presets.length - 1)
    const preset = presets[tile]
    moveTo(tile)
    if (preset && preset.id !== activeId) onApply(preset)
  }

  return (
    <div
      ref={strip}
      className={styles.carousel}
      data-testid="vocal-preset-carousel"
      onPointerDown={take}
      onWheel={take}
      onScrollEnd={settle}
    >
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
