/*
 * Runs the readout on the page's own clock, 20 times a second, against a total of 12:34.
 */
import { TransportPosition as Readout } from './TransportPosition.tsx'

const playing = {
  subscribe(listener: (seconds: number) => void) {
    const timer = setInterval(() => listener(performance.now() / 1000), 50)
    return { unsubscribe: () => clearInterval(timer) }
  },
}

export const TransportPosition = () => <Readout positions={playing} duration={754} />
