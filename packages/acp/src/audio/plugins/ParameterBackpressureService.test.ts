/*
 * Checks when parameter changes reported by the engine become project edits. Events are pushed
 * into the engine's stream, a fake clock is moved on, and a spy on the store collects the values
 * written. The times are set close around the service's two limits: 250 ms of quiet before a
 * write, and 10 ms for a gesture to count as a real one.
 */
import { FxParamPath } from '@quavella/qparam/ParamPath'
import { Automation } from '@quavella/qproject/automation/Automation'
import { type ChannelId, MasterChannelId, TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import { Project } from '@quavella/qproject/project/Project'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { SetAutomation, type SetParam } from '../../project_management/commands/channelCommands.ts'
import { createAudioStore } from '../../testing/audioStore.ts'

// The service waits with setTimeout and measures gestures with performance.now, so the tests
// depend on both following the fake clock.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const channel = new TrackChannelId('t')
const inserts = [new FxInfo({ id: 'echo', name: 'delayfx', params: SortedMap.of([['mix', 0]]) })]
const project = Project.empty.modifyTrack(
  new Track({
    id: 't',
    type: TrackType.vocals,
    mixerChannelState: new MixerChannelState({ id: channel, inserts }),
  }),
)

async function open() {
  const { store, api, slice } = await createAudioStore(project)
  // The spy still calls the real method, so commands take effect in the project as well as being
  // recorded.
  const perform = vi.spyOn(store, 'perform')
  const send = (type: 'Changed' | 'GestureBegin' | 'GestureEnd', value = 0, of: ChannelId = channel) =>
    api.pluginEffectEventStream.next({
      type: `Parameter${type}Event`,
      channel: of,
      effect: 'echo',
      param: 'mix',
      value,
    } as never)
  /** The values written so far, each to be shared and none to be undone. */
  const written = () =>
    perform.mock.calls.flatMap(([command, ...level]) => {
      // Commands without a value, such as the one that sets an automation, are no parameter
      // writes.
      if (!('value' in command)) return []
      expect(level).toEqual(['persist'])
      return (command as SetParam).value
    })
  return { store, slice, send, written, wait: (time: number) => vi.advanceTimersByTimeAsync(time) }
}

test('only a settled value is written', async () => {
  const { send, written, wait } = await open()
  // Changes 100 ms apart each restart the 250 ms wait. After the last one 100 + 149 = 249 ms pass
  // without a write, and one more millisecond brings 0.3 alone.
  for (const value of [0.1, 0.2, 0.3]) {
    send('Changed', value)
    await wait(100)
  }
  await wait(149)
  expect(written()).toEqual([])
  await wait(1)
  expect(written()).toEqual([0.3])
})

test('a gesture holds the value back until its end', async () => {
  const { send, written, wait } = await open()
  send('GestureBegin')
  send('Changed', 0.1)
  // Four quiet periods pass, but the parameter is still held, so no timer runs.
  await wait(1000)
  send('Changed', 0.2)
  expect(written()).toEqual([])
  send('GestureEnd')
  // The gesture lasted 1000 ms, so its end writes at once, without any wait.
  expect(written()).toEqual([0.2])
  // A gesture of 20 ms is long enough to write, but no value came since the last write, so there
  // is nothing to repeat.
  send('GestureBegin')
  await wait(20)
  send('GestureEnd')
  await wait(1000)
  expect(written()).toEqual([0.2])
})

test('the value of a short gesture is written later, also when another gesture comes first', async () => {
  const { send, written, wait } = await open()
  send('GestureBegin')
  send('Changed', 0.1)
  // 5 ms is under the limit of 10, so the end starts the 250 ms wait instead of writing.
  await wait(5)
  send('GestureEnd')
  await wait(200)
  expect(written()).toEqual([])
  // This gesture begins 200 ms into the wait and cancels the timer, but the value stays pending.
  // Its own end, 300 ms later, writes 0.1.
  send('GestureBegin')
  await wait(300)
  send('GestureEnd')
  expect(written()).toEqual([0.1])
})

test('what an automation moves is not written', async () => {
  const { store, send, written, wait } = await open()
  const path = new FxParamPath('echo', 'mix')
  // This value arrives before the automation exists and is dropped when its wait ends; 0.2 below
  // is dropped on arrival. Both checks are needed.
  send('Changed', 0.1)
  const automation = Automation.fromList(path, true, [])
  await store.perform(new SetAutomation({ trackId: 't', automation }), 'persist')
  await wait(250)
  send('Changed', 0.2)
  await wait(250)
  expect(written()).toEqual([])
  // The same effect and parameter on the master channel are a different target, which the track's
  // automation doesn't cover.
  send('Changed', 0.3, new MasterChannelId())
  await wait(250)
  expect(written()).toEqual([0.3])
})

test('nothing is written once the slice is gone', async () => {
  const { slice, send, written, wait } = await open()
  send('Changed', 0.1)
  // Disposing has to clear the timer that is waiting with 0.1 and end the subscription, so that
  // 0.2 isn't taken up.
  await slice.dispose()
  send('Changed', 0.2)
  await wait(1000)
  expect(written()).toEqual([])
})
