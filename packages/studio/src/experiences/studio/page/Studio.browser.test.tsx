/*
 * Measures in a real browser where the buttons and the prompt of an empty studio stand, at a
 * narrow and a wide size. The other slots stay undefined, so that only the bottom navigation and
 * the prompt take part.
 */
import { Project } from '@quavella/qproject/project/Project'
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { AnimationValue } from '../../../mechanisms/motion/AnimationValue.ts'
import { BottomNavigation } from '../navigation/BottomNavigation.tsx'
import { Studio } from './Studio.tsx'

test.each([390, 1024])(
  'what one can add stands in the middle of %d px, and the prompt begins with it',
  async (width) => {
    const ignore = vi.fn()
    const screen = await render(
      <div style={{ position: 'fixed', inset: '0 auto auto 0', width, height: 700 }}>
        <Studio
          project={Project.empty}
          splitView={new AnimationValue()}
          onBack={ignore}
          actions={undefined}
          contextualTitle={undefined}
          timeline={undefined}
          transportBar={undefined}
          editors={undefined}
          bottomNavigation={
            <BottomNavigation
              onPressItem={ignore}
              onLoops={ignore}
              onInstrument={ignore}
              onVoice={ignore}
              onImport={ignore}
            />
          }
          isEmpty
          isRecording={false}
        />
      </div>,
    )
    const boxOf = (name: string) => screen.getByRole('button', { name }).element().getBoundingClientRect()
    const [{ left }, { right }] = [boxOf('Loops'), boxOf('Keys')]
    // The row is centred, but never closer than 16 px to the left edge. In 390 px, a row of 300
    // would begin at (390 - 300) / 2 = 45, and one of 380 at 16 instead of 5.
    expect(left).toBeCloseTo(Math.max(16, (width - (right - left)) / 2), 0)
    // A range measures the words themselves; the element's own box may begin further left.
    const prompt = document.createRange()
    prompt.selectNodeContents(screen.getByTestId('start-creating-prompt').element())
    expect(prompt.getBoundingClientRect().left).toBeCloseTo(left, 0)
  },
)
