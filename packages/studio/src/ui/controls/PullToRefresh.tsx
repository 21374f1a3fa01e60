/*
 * Connects touch gestures on the frame to a refresh. connectPull gets two callbacks: show moves
 * the indicator and the list, refresh runs the owner's promise and marks the frame as busy
 * meanwhile.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { connectPull } from './connectPull.ts'
import { InfiniteRotation } from './InfiniteRotation.tsx'
import styles from './PullToRefresh.module.css'

interface Props {
  onRefresh: () => Promise<unknown>
  /** The scrolling list. */
  children: ReactNode
}

/** Refreshes the list in it when a finger pulls that down beyond its beginning. */
export function PullToRefresh({ onRefresh, children }: Props) {
  const frame = useRef<HTMLDivElement>(null)
  const [isRefreshing, setRefreshing] = useState(false)

  // Writes to the elements directly, so following a finger needs no render.
  const show = useEffectEvent((progress: number, duration: number) => {
    for (const { style } of (frame.current?.children ?? []) as HTMLCollectionOf<HTMLElement>) {
      style.setProperty('--progress', String(progress))
      style.transitionDuration = `${duration}ms`
    }
  })

  // The busy state ends also when onRefresh fails; the error still goes on to whoever called.
  const refresh = useEffectEvent(async () => {
    setRefreshing(true)
    try {
      await onRefresh()
    } finally {
      setRefreshing(false)
    }
  })

  // Connects once and hands the returned cleanup to React. Effect events see the latest props, so
  // a new onRefresh needs no new connection.
  useEffect(() => {
    if (frame.current) return connectPull(frame.current, show, refresh)
  }, [])

  return (
    <div ref={frame} className={styles.frame} aria-busy={isRefreshing}>
      <div className={styles.indicator}>
        <InfiniteRotation paused={!isRefreshing} />
      </div>
      <div className={styles.list}>{children}</div>
    </div>
  )
}
