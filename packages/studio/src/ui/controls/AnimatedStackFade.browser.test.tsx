/*
 * Checks which children are mounted before, during and after a fade, in a real browser because the
 * component waits for the browser's own animations.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { AnimatedStackFade } from './AnimatedStackFade.tsx'

test('only what can be seen is on the page', async () => {
  const stack = (state: 'showFirst' | 'showSecond') => (
    <AnimatedStackFade state={state} first="First" second="Second" />
  )
  const screen = await render(stack('showSecond'))
  const texts = () =>
    [...(screen.container.firstElementChild?.children ?? [])].map((child) => child.textContent)
  expect(texts()).toEqual(['Second'])
  await screen.rerender(stack('showFirst'))
  // Read without polling: both have to be there as soon as the state has changed.
  expect(texts()).toEqual(['First', 'Second'])
  await screen.rerender(stack('showSecond'))
  await expect.poll(texts).toEqual(['Second'])
  await screen.rerender(stack('showFirst'))
  // The second child leaves when its fade is over, hence the wait.
  await expect.poll(texts).toEqual(['First'])
})
