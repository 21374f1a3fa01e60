/*
 * Measures how smoothly the loop browser draws 5,000 loops while nothing happens, while it scrolls
 * and while somebody searches. The page runs as a script of its own in a browser tab and hangs a
 * few functions on its window, which the benchmark calls through the tab. Each run puts the list
 * back to its start, times the frames during one activity, and reports a frame's length in place
 * of the run's.
 */
import { afterAll, test } from 'vitest'
import { openBenchPage } from '../../testing/benchPage.ts'

/**
 * This is text for the tab, so the type checker does not look into it. Strings in it are joined
 * with plus signs, because a placeholder would already be filled in here.
 */
const page = `
  import '../../ui/themes/appStyles.ts'
  import { createElement, useState } from 'react'
  import { createRoot } from 'react-dom/client'
  import { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
  import { filterByTags } from '../../song/loops/loopTags.ts'
  import { filterListByString } from '../../ui/lists/filterListByString.ts'
  import { LoopBrowser } from './LoopBrowser.tsx'
  import { LoopItem } from './LoopItem.tsx'

  const tags = ['drums', 'bass', 'piano', 'hip hop', 'pop']
  const loops = Array.from({ length: 5000 }, (_, index) => {
    const type = index % 3 ? 'audio' : 'midi'
    return new Loop1({ id: 'l' + index, name: 'Street ' + index, type, tags: [tags[index % 5], tags[index % 4]] })
  })
  const nothing = () => {}
  const actions = { search: nothing, togglePreview: nothing, add: nothing, toggleFavourite: nothing, toggleTag: nothing }
  const renderLoop = (loop, rowKey) =>
    createElement(LoopItem, { loop, rowKey, preview: 'notPlaying', isTablet: false, selectedTagNames: [], actions })
  const find = (query) =>
    filterByTags(filterListByString(loops, query, ({ name, tags }) => [name, ...tags].join(' ')), [], new Set())

  function Browser() {
    const [lists, setLists] = useState({ results: loops, recommendations: [] })
    window.search = (query) => setLists({ results: find(query), recommendations: [] })
    return createElement(LoopBrowser, {
      lists,
      isLoaded: true,
      searchQuery: '',
      selectedTagNames: [],
      isTablet: false,
      onSearch: nothing,
      onToggleTag: nothing,
      onLookAt: nothing,
      renderLoop,
    })
  }
  const frame = createElement('div', { style: { height: 700 } }, createElement(Browser))
  createRoot(document.getElementById('root')).render(frame)

  let lengths = []
  let last
  let request
  const noteFrame = (now) => {
    if (last) lengths.push(now - last)
    last = now
    request = requestAnimationFrame(noteFrame)
  }
  window.beginTiming = () => {
    lengths = []
    last = undefined
    request = requestAnimationFrame(noteFrame)
  }
  /** 95 of 100 frames took no longer than this. */
  window.endTiming = () => {
    cancelAnimationFrame(request)
    return lengths.sort((a, b) => a - b)[Math.floor(lengths.length * 0.95)]
  }
  window.showAll = () => {
    search('')
    document.querySelector('ul').parentElement.scrollTo(0, 0)
  }
  await new Promise(requestAnimationFrame)
  window.isReady = true
`

/**
 * The first frame only sets the starting point; lengths count from the second on. Needs endTiming
 * before it is called again, or two loops would write into one list.
 */
declare const beginTiming: () => void
/**
 * In milliseconds. Of 88 sorted lengths it takes the one at index 83, as 88 × 0.95 is 83.6.
 */
declare const endTiming: () => number
declare const showAll: () => void
declare const search: (query: string) => void

const { tab, close } = await openBenchPage(import.meta.dirname, page)
/**
 * Real scroll gestures need the DevTools protocol, so the tab has to be a Chromium one.
 */
const protocol = await tab.context().newCDPSession(tab)
await tab.waitForFunction('window.isReady')
afterAll(close)

/** As the browser scrolls for a user: its own thread goes ahead, and the page follows. */
const scroll = (speed: number) =>
  protocol.send('Input.synthesizeScrollGesture', {
    x: 200,
    y: 500,
    yDistance: -1.5 * speed,
    speed,
    gestureSourceType: 'mouse',
  })

/**
 * Ten steps of 150 ms last about as long as the other activities, which take 1.5 seconds each.
 */
async function searchOften() {
  for (let step = 0; step < 10; step++) {
    // The query goes along as an argument because the function runs in the tab, where step is
    // unknown.
    await tab.evaluate((query) => search(query), `street ${step}`)
    await tab.waitForTimeout(150)
  }
}

test('a frame, 5,000 loops', { timeout: 300_000 }, async ({ bench }) => {
  const measure = (name: string, happen: () => Promise<unknown>) =>
    bench(name, async () => {
      await tab.evaluate(() => showAll())
      // Lets the reset settle, so that its frames are not counted.
      await tab.waitForTimeout(500)
      await tab.evaluate(() => beginTiming())
      await happen()
      // The benchmark takes this number as the duration of the run.
      return { overriddenDuration: await tab.evaluate(() => endTiming()) }
    })
  await bench.compare(
    measure('nothing', () => tab.waitForTimeout(1500)),
    measure('scrolling', () => scroll(1200)),
    measure('flinging', () => scroll(3000)),
    measure('searching', searchOften),
    { time: 0, iterations: 12, warmupTime: 0, warmupIterations: 2 },
  )
})
