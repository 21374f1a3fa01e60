/*
 * Measures in a real page how smoothly and how soon a sheet opens. The page script puts
 * `openSheet` on `window`; the timing functions run in that page through `tab.evaluate` and report
 * their own durations. Each closes its sheet before returning, so that the next round starts
 * without one.
 */
import { afterAll, test } from 'vitest'
import { openBenchPage } from '../../testing/benchPage.ts'

const page = `
  import '../themes/appStyles.ts'
  import { createElement } from 'react'
  import { createRoot } from 'react-dom/client'
  import { ItemScrollWheels } from '../scroll_wheel/ScrollWheels.demo.tsx'
  import { DynamicSizeSheet } from './Modal.ts'
  import { Modals } from './Overlays.demo.tsx'
  import { openModal } from './showModal.ts'

  createRoot(document.getElementById('root')).render(createElement(Modals))

  const sheet = () => document.querySelector('[role=dialog]')
  const until = async (isSo) => { while (!isSo()) await new Promise(requestAnimationFrame) }
  /** Done when the sheet begins to move. */
  window.openSheet = async () => {
    const { close } = openModal(new DynamicSizeSheet(() => createElement(ItemScrollWheels)))
    await until(() => sheet() && !sheet().getAnimations().some((motion) => motion.pending))
    return async () => {
      close()
      await until(() => !sheet())
    }
  }
`

/**
 * Exists in the page, not in this module; the declaration is for the type checker.
 */
declare const openSheet: () => Promise<() => Promise<void>>

/**
 * Runs in the page, so it can use its argument and the page's globals but no variable of this
 * module. That is why `nextFrame` is defined inside.
 */
const timeFrames = async (withSheet: boolean) => {
  const nextFrame = () => new Promise<number>(requestAnimationFrame)
  const close = withSheet ? await openSheet() : undefined
  const start = await nextFrame()
  let end = start
  // Fourteen steps after `start` span fourteen frame intervals, about 233 ms at 60 frames a
  // second. Dropped frames make it longer.
  for (let frame = 0; frame < 14; frame++) end = await nextFrame()
  await close?.()
  // Takes the place of the time measured around the call, which would include opening and closing
  // the sheet.
  return { overriddenDuration: end - start }
}

const timeStart = async () => {
  const start = performance.now()
  const close = await openSheet()
  const end = performance.now()
  await close()
  return { overriddenDuration: end - start }
}

const { tab, close } = await openBenchPage(import.meta.dirname, page)
afterAll(close)

test('a sheet on a processor slowed four times', { timeout: 120_000 }, async ({ bench }) => {
  // With `time` at 0 the counts decide: 5 warm-up rounds, then 20 measured ones.
  await bench.compare(
    bench('14 frames in which nothing moves', () => tab.evaluate(timeFrames, false)),
    bench('14 frames in which it slides in', () => tab.evaluate(timeFrames, true)),
    bench('from the call to its first movement', () => tab.evaluate(timeStart)),
    { time: 0, iterations: 20, warmupTime: 0, warmupIterations: 5 },
  )
})
