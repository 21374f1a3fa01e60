/*
 * Keeps one wheel for the life of a component, hands it the current props after each render and
 * turns keys into steps.
 */
import { type KeyboardEvent, useLayoutEffect, useState } from 'react'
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

/** A wheel that follows the owner's value, and what its frame does with keys. */
export function useWheel<Value>(value: Value, scale: WheelScale<Value>, owner: WheelOwner<Value>) {
  const [wheel] = useState(() => new Wheel(value, scale, owner))
  // Has no dependencies on purpose: callbacks and scale may be new in every render, while the
  // wheel stays the same object. It runs before the browser paints.
  useLayoutEffect(() => {
    wheel.owner = owner
    wheel.rescale(scale)
    wheel.follow(value)
  })
  const onKeyDown = (event: KeyboardEvent) => {
    const steps = stepsOfKeys[event.key]
    if (steps === undefined) return
    // Keeps the page from scrolling with the arrow keys. Keys without steps, such as Tab, have
    // returned before and work as usual.
    event.preventDefault()
    wheel.step(steps)
  }
  return { wheel, onKeyDown }
}
