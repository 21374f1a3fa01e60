import { Project } from '@quavella/qproject/project/Project'
import type { ComponentProps } from 'react'
import { expect, onTestFinished, test } from 'vitest'
import { cdp } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { AnimationValue } from '../../../ui/motion/AnimationValue.ts'
import { keptHeight } from '../../../ui/split_view/splitHeights.ts'
import { BottomNavigation } from '../navigation/BottomNavigation.tsx'
import { Studio } from './Studio.tsx'

const ignore = () => {}

function studio(width: number, props: Partial<ComponentProps<typeof Studio>> = {}) {
  return (
    <div style={{ position: 'fixed', inset: '0 auto auto 0', width, height: 700 }}>
      <Studio
        project={Project.empty}
        splitView={new AnimationValue()}
        onBack={ignore}
        bottomNavigation={
          <BottomNavigation onLoops={ignore} onInstrument={ignore} onVoice={ignore} onImport={ignore} />
        }
        isEmpty
        {...props}
      />
    </div>
  )
}

async function renderStudio(...[width, props]: Parameters<typeof studio>) {
  const screen = await render(studio(width, props))
  return { screen, item: (name: string) => screen.getByRole('button', { name, includeHidden: true }) }
}

test.each([390, 1024])(
  'what one can add stands in the middle of %d px, and the prompt begins with it',
  async (width) => {
    const { screen, item } = await renderStudio(width)
    const boxOf = (name: string) => item(name).element().getBoundingClientRect()
    const [{ left }, { right }] = [boxOf('Loops'), boxOf('Keys')]
    expect(left).toBeCloseTo(Math.max(16, (width - (right - left)) / 2), 0)
    const prompt = document.createRange()
    prompt.selectNodeContents(screen.getByTestId('start-creating-prompt').element())
    expect(prompt.getBoundingClientRect().left).toBeCloseTo(left, 0)
  },
)

test('what one can add stays out of sight and reach below an open editor', async () => {
  const splitView = new AnimationValue()
  const { item } = await renderStudio(390, { splitView })
  const loops = item('Loops').element() as HTMLElement
  const { top } = loops.getBoundingClientRect()
  splitView.set(1)
  loops.focus()
  loops.scrollIntoView({ block: 'end' })
  await expect.element(item('Loops')).not.toBeVisible()
  expect(document.activeElement).toBe(document.body)
  splitView.set(0)
  await expect.element(item('Loops')).toBeVisible()
  expect(loops.getBoundingClientRect().top).toBe(top)
})

test('nothing below an open inspector takes the focus', async () => {
  const { item } = await renderStudio(390, { openSheet: 'trackInspector' })
  const loops = item('Loops').element() as HTMLElement
  loops.focus()
  expect(document.activeElement).toBe(document.body)
})

test('what one tool asks for goes when another one asks, and when that closes', async () => {
  const { screen } = await renderStudio(390, { contextualTitle: 'Move region' })
  const asked = () =>
    screen
      .getByRole('status')
      .elements()
      .map((pill) => pill.textContent)
  await screen.rerender(studio(390, { contextualTitle: 'Trim start' }))
  await expect.poll(asked).toEqual(['Trim start'])
  await screen.rerender(studio(390))
  await expect.poll(asked).toEqual([])
})

test('an editor that slides over the timeline lays out nothing until it has arrived', async () => {
  const splitView = new AnimationValue()
  const { screen } = await renderStudio(390, {
    splitView,
    timeline: <div data-testid="timeline" style={{ height: '100%' }} />,
    editors: <div data-testid="editors" style={{ height: '100%' }} />,
    isEmpty: false,
  })
  const boxOf = (name: string) => screen.getByTestId(name).element().getBoundingClientRect()
  const { top: barHeight, height } = boxOf('timeline')
  const editorHeight = 700 - keptHeight
  for (const value of [0.25, 0.75]) {
    splitView.set(value)
    expect(boxOf('timeline')).toMatchObject({ top: barHeight * (1 - value), height })
    expect(boxOf('editors')).toMatchObject({
      top: Math.round(700 - editorHeight * value),
      height: editorHeight,
    })
  }
  splitView.set(1)
  expect(boxOf('timeline')).toMatchObject({ top: 0, height: keptHeight })
  expect(boxOf('editors')).toMatchObject({ top: keptHeight, height: editorHeight })
})

test('below a notch, all of it stays on the screen', async () => {
  const insets = { top: 47, bottom: 34 }
  await cdp().send('Emulation.setSafeAreaInsetsOverride', { insets })
  onTestFinished(async () => void (await cdp().send('Emulation.setSafeAreaInsetsOverride', { insets: {} })))
  const { screen, item } = await renderStudio(390)
  expect(
    screen.getByRole('button', { name: 'Go back' }).element().getBoundingClientRect().top,
  ).toBeGreaterThan(insets.top)
  expect(item('Loops').element().getBoundingClientRect().bottom).toBeLessThan(700 - insets.bottom)
})
