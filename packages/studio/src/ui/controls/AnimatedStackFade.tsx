/*
 * Keeps both children mounted for as long as a fade lasts. `settled` trails behind `state`: while
 * they differ both are rendered, and the effect lets `settled` catch up once the animations of the
 * cover have ended.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import styles from './AnimatedStackFade.module.css'

interface Props {
  first: ReactNode
  second: ReactNode
  state: 'showFirst' | 'showSecond'
}

/** Fades the second child in over the first, and drops the one that is out of sight. */
export function AnimatedStackFade({ first, second, state }: Props) {
  const [settled, setSettled] = useState(state)
  const isFading = settled !== state
  const cover = useRef<HTMLDivElement>(null)

  useEffect(() => {
    // A state that changes again during a fade must not be settled by the older one's promise.
    let isCurrent = true
    const fades = cover.current?.getAnimations() ?? []
    // `finished` rejects when an animation is cancelled, and `allSettled` takes that as an end
    // too. Without a cover or a fade the list is empty and settles without waiting.
    Promise.allSettled(fades.map((fade) => fade.finished)).then(() => isCurrent && setSettled(state))
    return () => {
      isCurrent = false
    }
  }, [state])

  return (
    <div className={styles.stack}>
      {(state === 'showFirst' || isFading) && <div>{first}</div>}
      {(state === 'showSecond' || isFading) && (
        <div ref={cover} className={styles.cover} data-state={state} data-fading={isFading}>
          {second}
        </div>
      )}
    </div>
  )
}
