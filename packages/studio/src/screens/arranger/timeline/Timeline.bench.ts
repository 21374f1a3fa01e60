import { afterAll, test } from 'vitest'
import { openBenchPage } from '../../../testing/benchPage.ts'

const page = `
  import '../../../ui/themes/appStyles.ts'
  import { createElement } from 'react'
  import { createRoot } from 'react-dom/client'
  import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
  import { Project } from '@quavella/qproject/project/Project'
  import { TrackType } from '@quavella/qproject/TrackType'
  import { PeakData } from '../../../song/peaks/PeakData.ts'
  import { SetPeakData } from '../../../song/peaks/PeakDataState.ts'
  import { StoreContext } from '../../../ui/store/useSubState.ts'
  import { notes, openSong, recording } from '../../../testing/studioStore.ts'
  import { CompositionAreaContainer } from './CompositionAreaContainer.tsx'
  import { contentOf } from './contentOf.ts'
  import { Timeline } from './Timeline.ts'
  import { TimelineActions } from './TimelineActions.ts'

  const { store } = await openSong()
  let project = Project.empty.copy({ id: 'big', version: 1 })
  const samples = Float32Array.from({ length: 8000 * 60 }, (_, frame) => Math.sin(frame / 9) * Math.random())
  const peaks = PeakData.create().append([samples], 0, 8000)
  for (let index = 0; index < 50; index++) {
    const isAudio = index % 2 === 0
    project = project.addTrack('t' + index, isAudio ? TrackType.loop : TrackType.keyboard, 'Track ' + index, {
      color: 'predefined:' + (index % 10),
    })
    const track = project.getTrack('t' + index)
    const regions = Array.from({ length: 40 }, (_, place) =>
      (isAudio ? recording : notes)({ startBeat: place * 8, length: 7, fadeInBeats: 0.5 }),
    )
    project = project.modifyTrack(track.updateRegions(regions))
    if (isAudio) for (const { data } of regions) await store.perform(new SetPeakData(data.id, peaks))
  }
  await store.perform(new SetProject(project), 'local')
  const timeline = new Timeline(contentOf(store.rootStateStream.value))
  const actions = new TimelineActions({ store, haltAt: async () => {}, endTool: async () => {} })
  const view = createElement(CompositionAreaContainer, {
    timeline,
    actions,
    iconOf: () => 'music',
    onTapOutside: () => {},
  })
  const frame = createElement('div', { style: { height: 600 } }, view)
  createRoot(document.getElementById('root')).render(createElement(StoreContext, { value: store }, frame))

  const nextFrame = () => new Promise(requestAnimationFrame)
  /** The longest of 90 frames in which something moves. */
  window.timeFrames = async (name) => {
    const movements = {
      nothing: () => {},
      playing: (step) => timeline.horizontal.jumpTo(2000 + step * 1.3),
      flinging: (step) => {
        timeline.horizontal.jumpTo(2000 + step * 37)
        timeline.tracks.scroller.jumpTo(step * 20)
      },
      pinching: (step) => void actions.zoom(10 * 1.04 ** (step % 60)),
    }
    let last = await nextFrame()
    let longest = 0
    for (let step = 0; step < 90; step++) {
      movements[name](step)
      const now = await nextFrame()
      longest = Math.max(longest, now - last)
      last = now
    }
    return { overriddenDuration: longest }
  }
  window.isReady = true
`

declare const timeFrames: (name: string) => Promise<{ overriddenDuration: number }>

const { tab, close } = await openBenchPage(import.meta.dirname, page)
await tab.waitForFunction('window.isReady')
afterAll(close)

test('the longest of 90 frames, 50 tracks with 2,000 regions', { timeout: 300_000 }, async ({ bench }) => {
  const measure = (name: string) => bench(name, () => tab.evaluate((movement) => timeFrames(movement), name))
  await bench.compare(measure('nothing'), measure('playing'), measure('flinging'), measure('pinching'), {
    time: 0,
    iterations: 8,
    warmupTime: 0,
    warmupIterations: 1,
  })
})
