/*
 * Measures how smoothly the loop browser draws 5,000 loops in a real browser page, by the longest
 * gap between two frames. The page text mounts the list and puts search and timeFrames on its
 * window. The tests call timeFrames once per sample, and it goes back to the top with an empty
 * query before it counts. It answers with overriddenDuration, which the benchmark takes as the
 * sample in place of the time the call took.
 */
import { afterAll, test } from 'vitest'
import { openBenchPage } from '../../testing/benchPage.ts'

/**
 * Built and run in the browser, so nothing of the test's own scope is within reach. Strings are
 * joined with + in it, as a placeholder would already be filled in here. A search comes at every
 * tenth step: 9 in 90 frames, for street 0, 3, 6, 2, 5, 1, 4, 0 and 3.
 */
const page = `
  import '../../mechanisms/themes/tokens.css'
  import '../../mechanisms/themes/type.css'
  import '../../mechanisms/themes/page.css'
  import { createElement, useState } from 'react'
  import { createRoot } from 'react-dom/client'
  import { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
  import { filterByTags } from '../../creator/loops/loopTags.ts'
  import { filterListByString } from '../../mechanisms/search/filterListByString.ts'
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
    createElement(LoopItem, { loop, rowKey, preview: 'notPlaying', isTablet: true, selectedTagNames: [], actions })
  const find = (query) =>
    filterByTags(filterListByString(loops, query, ({ name, tags }) => [name, ...tags].join(' ')), [], new Set())

  function Browser() {
    const [lists, setLists] = useState({ results: loops, recommendations: [] })
    window.search = (query) => setLists({ results: find(query), recommendations: [] })
    return createElement(LoopBrowser, {
      lists,
      searchQuery: '',
      selectedTagNames: [],
      isTablet: true,
      onSearch: nothing,
      onToggleTag: nothing,
      onLookAt: nothing,
      renderLoop,
    })
  }
  const frame = createElement('div', { style: { height: 700 } }, createElement(Browser))
  createRoot(document.getElementById('root')).render(frame)

  const nextFrame = () => new Promise(requestAnimationFrame)
  /** The longest of 90 frames in which something happens. */
  window.timeFrames = async (name) => {
    const list = document.querySelector('ul').parentElement
    const happenings = {
      nothing,
      scrolling: () => list.scrollBy(0, 20),
      flinging: () => list.scrollBy(0, 100),
      searching: (step) => step % 10 === 0 && search('street ' + (step % 7)),
    }
    list.scrollTo(0, 0)
    search('')
    await nextFrame()
    let last = await nextFrame()
    let longest = 0
    for (let step = 0; step < 90; step++) {
      happenings[name](step)
      const now = await nextFrame()
      longest = Math.max(longest, now - last)
      last = now
    }
    return { overriddenDuration: longest }
  }
  await nextFrame()
  window.isReady = true
`

declare const timeFrames: (name: string) => Promise<{ overriddenDuration: number }>

const { tab, close } = await openBenchPage(import.meta.dirname, page)
// The page sets this one frame after it has asked React to render, when timeFrames is defined too.
await tab.waitForFunction('window.isReady')
afterAll(close)

test('the longest of 90 frames, 5,000 loops', { timeout: 300_000 }, async ({ bench }) => {
  // The name travels as an argument because the inner function runs in the page, where this
  // variable doesn't exist.
  const measure = (name: string) =>
    bench(name, () => tab.evaluate((happening) => timeFrames(happening), name))
  // With no time to fill, the count alone decides: one warm-up and 8 samples for each of four
  // cases. That is 36 runs of 90 frames, or 54 seconds at 60 frames a second, hence the long
  // timeout.
  await bench.compare(measure('nothing'), measure('scrolling'), measure('flinging'), measure('searching'), {
    time: 0,
    iterations: 8,
    warmupTime: 0,
    warmupIterations: 1,
  })
})
