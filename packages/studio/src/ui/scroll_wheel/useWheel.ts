import { type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Wheel, type WheelOwner, type WheelScale } from './Wheel.ts'

const stepsOfKeys: Record<string, number> = {
  ArrowRight: 1,
  ArrowUp: 1,
  ArrowLeft: -1,
  ArrowDown: -1,
  PageUp: 10,
  PageDown: -10,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
}

/** How screen readers speak a value: its place between the slider's ends, and its text. */
type Spoken = readonly [place: number, text: string]

/**
 * A wheel that follows the owner's value, and what makes its frame a slider.
 * `show` gets each value that comes under the middle, without a render.
 */
export function useWheel<Value>(
  value: Value,
  scale: WheelScale<Value>,
  owner: WheelOwner<Value>,
  show: (value: Value) => Spoken,
) {
  const [wheel] = useState(() => new Wheel(value, scale, owner))
  const frame = useRef<HTMLDivElement>(null)

  useLayoutEffect(() => {
    wheel.owner = owner
    wheel.rescale(scale)
    wheel.follow(value)
    const speak = (now: Value) => {
      const [place, text] = show(now)
      frame.current?.setAttribute('aria-valuenow', String(place))
      frame.current?.setAttribute('aria-valuetext', text)
    }
    speak(wheel.value)
    return wheel.onValue(speak)
  })

  // Whoever goes on to something else, such as "Done", means the value that the wheel is turning to.
  useEffect(() => {
    const goOn = ({ target }: Event) => {
      if (!frame.current?.contains(target as Node)) wheel.takeDestination()
    }
    const connection = new AbortController()
    const options = { capture: true, signal: connection.signal }
    for (const type of ['pointerdown', 'keydown']) window.addEventListener(type, goOn, options)
    return () => connection.abort()
  }, [wheel])

  const onKeyDown = (event: KeyboardEvent) => {
    const steps = stepsOfKeys[event.key]
    if (steps === undefined) return
    event.preventDefault()
    wheel.step(steps)
  }
  const slider = { ref: frame, onKeyDown }
  return { wheel, slider }
}
