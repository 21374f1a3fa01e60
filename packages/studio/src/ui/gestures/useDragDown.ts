import type { RefCallback, RefObject } from 'react'
import type { AnimationValue } from '../motion/AnimationValue.ts'
import { useGestures } from './useGestures.ts'

/** Pixels per second from which a drag down closes the panel wherever it stands. */
const closingVelocity = 700
const flingVelocity = 20

/** Lets a finger drag down a panel that stands up at 1 and is gone at 0. Not held down far enough, it springs back. */
export const useDragDown = (
  animation: AnimationValue,
  panel: RefObject<HTMLElement | null>,
  isEnabled = true,
): RefCallback<HTMLElement> =>
  useGestures(
    isEnabled
      ? {
          onDrag({ y }) {
            animation.set(animation.value - y / (panel.current?.clientHeight ?? 1))
          },
          onDragEnd({ y }) {
            const closes = y > closingVelocity || animation.value < 0.5
            void animation.fling(closes ? -flingVelocity : flingVelocity)
          },
        }
      : {},
    'y',
  )
