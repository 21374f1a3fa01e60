/*
 * Demonstrates the overlay with and without a barrier, on either side of one target button, whose
 * press dismisses the step.
 */
import { useRef, useState } from 'react'
import { Button } from '../controls/Button.tsx'
import { TutorialOverlay as Overlay } from './TutorialOverlay.tsx'
import { TutorialOverlayEngine } from './TutorialOverlayEngine.ts'

export function TutorialOverlay() {
  // The initialiser runs once, so the buttons and the overlay share one engine across renders.
  const [engine] = useState(() => new TutorialOverlayEngine())
  const target = useRef<HTMLButtonElement>(null)
  // Answers a press handler; pressing again replaces the step shown.
  const show = (placement: 'above' | 'below', showBarrier: boolean) => () =>
    engine.show({ target, message: 'Start your first song with a loop', placement, showBarrier })
  return (
    <div style={{ display: 'flex', flexWrap: 'wrap', gap: 16 }}>
      <Button ref={target} primary icon="music" onPress={() => engine.dismiss()}>
        Loops
      </Button>
      <Button onPress={show('above', true)}>With a barrier</Button>
      <Button onPress={show('below', false)}>Without</Button>
      <Overlay engine={engine} />
    </div>
  )
}
