/*
 * Shows a split view whose lower half a button slides up over the upper one. One AnimationValue
 * drives it all: the button runs it to 1, `close` runs it back to 0, and both the split view and
 * the scaffold inside it redraw on its ticks.
 */
import { useState } from 'react'
import { Button } from '../controls/Button.tsx'
import { SplitViewCloseButton } from '../controls/SplitViewCloseButton.tsx'
import { AnimationValue } from '../motion/AnimationValue.ts'
import { easeInQuad, easeOutQuad } from '../motion/curves.ts'
import { SplitView as View } from './SplitView.tsx'
import { SplitViewBottomScaffold } from './SplitViewBottomScaffold.tsx'

export function SplitView() {
  // React keeps what the first render made, so both effects stay subscribed to one value. A new
  // one for each render would lose how far the panel is open.
  const [resizeAnimationController] = useState(() => new AnimationValue())
  const close = () => resizeAnimationController.backTo(0, easeInQuad)
  return (
    <div style={{ height: 560, maxWidth: 600 }}>
      <View
        controller={resizeAnimationController}
        top={
          <div
            style={{
              boxSizing: 'border-box',
              height: '100%',
              padding: 16,
              background: 'var(--background-tinted-base)',
            }}
          >
            <Button onPress={() => resizeAnimationController.forwardTo(1, easeOutQuad)}>
              Open the editor
            </Button>
          </div>
        }
        bottom={
          <SplitViewBottomScaffold
            editor="loops"
            editorController={{ resizeAnimationController, isTop: () => true }}
            header={<SplitViewCloseButton onPress={close} />}
            body={<p style={{ margin: 0, padding: 16 }}>Drag the header down to close it.</p>}
          />
        }
      />
    </div>
  )
}
