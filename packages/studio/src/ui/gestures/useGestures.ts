import { type RefCallback, useCallback, useLayoutEffect, useState } from 'react'
import { connectGestures } from './connectGestures.ts'
import { type DragAxis, type GestureHandlers, Gestures } from './Gestures.ts'

/** Tells the handlers what a finger, pen or mouse does on the element that gets this ref. */
export function useGestures(handlers: GestureHandlers, axis: DragAxis = 'both'): RefCallback<HTMLElement> {
  const [gestures] = useState(() => new Gestures(handlers, axis))
  useLayoutEffect(() => {
    gestures.handlers = handlers
  })
  return useCallback((element) => (element ? connectGestures(element, gestures) : undefined), [gestures])
}
