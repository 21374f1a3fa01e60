import { useEffect, useState } from 'react'
import styles from './TransportPosition.module.css'
import { formatTime } from './time.ts'

/** As much of a stream as the readout needs. */
interface Positions {
  subscribe(listener: (seconds: number) => void): { unsubscribe(): void }
}

interface Props {
  /** In seconds. */
  positions: Positions
  duration: number
}

/** The "position / duration" readout of a player. It renders once a second, however often the position comes. */
export function TransportPosition({ positions, duration }: Props) {
  const [position, setPosition] = useState(0)
  useEffect(() => {
    const subscription = positions.subscribe((seconds) => setPosition(Math.trunc(seconds)))
    return () => subscription.unsubscribe()
  }, [positions])
  const total = formatTime(Math.trunc(duration))
  return (
    <span className={styles.readout}>
      <span className={styles.position} data-longest={total}>
        {formatTime(position)}
      </span>
      /<span className={styles.duration}>{total}</span>
    </span>
  )
}
