/*
 * Measures what the feed costs when a project is sent whole, after a region has moved and after a
 * mere renaming. The engine behind it is a stub that confirms each command on a later microtask,
 * as EngineInvoker would otherwise wait for ever.
 */
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { Subject } from 'rxjs'
import { test } from 'vitest'
import type { EngineLink } from '../EngineHost.ts'
import { EngineInvoker } from '../EngineInvoker.ts'
import { impulses, projectOf, regionOf } from '../testing/EngineStudio.ts'
import { AudioLibrary } from './AudioLibrary.ts'
import { ProjectAudioStreamAdapter } from './ProjectAudioStreamAdapter.ts'

/** An engine that says yes to everything, so that only the feed is measured. */
function patientEngine(): EngineLink {
  const events = new Subject<FlatEvent>()
  const send = ({ transaction }: FlatCommand) =>
    queueMicrotask(() => events.next({ type: 'CommandResult', transaction }))
  return { events, send, lend: async () => {}, hurry() {}, takeBack() {}, close() {} }
}

const blob = impulses(48_000)
const tracks = Array.from({ length: 50 }, (_, track) =>
  Array.from({ length: 40 }, (_, place) => regionOf(blob, { id: `${track} ${place}`, startBeat: place * 4 })),
)
const project = projectOf(...tracks)

const openFeed = () => {
  const engine = patientEngine()
  return new ProjectAudioStreamAdapter(1, new EngineInvoker(engine), new AudioLibrary(engine))
}

test('50 tracks, 2,000 regions', async ({ bench }) => {
  // This feed has sent the project once before the clock starts, so the two edits are measured as
  // differences.
  const feed = openFeed()
  await feed.send(project)
  let edited = project
  let next = 0
  await bench.compare(
    bench('load the whole project (reference)', () => openFeed().send(project)),
    bench('move a region', () => {
      // The second number is read after the increment: counting from 0, the regions are '0 1', '1
      // 2' and so on, and the pairs repeat after 200 counts.
      const region = edited.getRegion(`${next++ % 50} ${next % 40}`)
      if (region) edited = edited.modifyRegion(region.copy({ startBeat: region.startBeat + 1 }))
      return feed.send(edited)
    }),
    bench('rename the project', () => feed.send(edited.copy({ title: `${next++}` }))),
    { time: 500 },
  )
})
