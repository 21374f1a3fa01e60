import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { SetUser, type User } from '@quavella/acp/user/UserState'
import { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loopNamed } from '../../testing/loops.ts'
import { openSong } from '../../testing/studioStore.ts'
import { SetPreviewingLoop, SetSelectedTagNames } from '../loops/LoopBrowserState.ts'
import { PopStudioEditor, PushStudioEditor } from '../workspace/StudioState.ts'
import { LoopOnboardingStateMachine } from './LoopOnboardingStateMachine.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

async function openStudio() {
  const { store } = await openSong()
  await store.perform(new SetUser({ id: 7 } as User))
  const needs = {
    audioEngineService: { store },
    experimentationService: { getBool: () => true },
    preferences: new MemoryStorage<string>(),
    trackingService: { logEvent: vi.fn() },
  }
  const machine = new LoopOnboardingStateMachine(needs)
  const cues: string[] = []
  machine.cueStream.subscribe((cue) => cue !== 'none' && cues.push(cue))
  return {
    needs,
    machine,
    /** All that have been shown so far. */
    cues,
    open: () => store.perform(new PushStudioEditor('loopBrowser')),
    close: () => store.perform(new PopStudioEditor()),
    hear: (name?: string) =>
      store.perform(new SetPreviewingLoop(name === undefined ? undefined : loopNamed(name))),
    add: () => store.perform(new AddTrack('', Preset.empty, TrackType.loop), 'persist'),
    filter: (...tags: string[]) => store.perform(new SetSelectedTagNames(tags)),
  }
}

async function openStudioForNewcomer() {
  const studio = await openStudio()
  studio.machine.registerProjectCreated(true)
  await studio.machine.start()
  return studio
}

test('a newcomer is led from the first loop to a first song, once', async () => {
  const { machine, needs, cues, open, close, hear, add } = await openStudioForNewcomer()
  expect(machine.cueStream.value).toBe('start')
  await open()
  expect(machine.cueStream.value).toBe('none')
  await hear('a')
  vi.advanceTimersByTime(2499)
  expect(cues).toEqual(['start'])
  vi.advanceTimersByTime(1)
  expect(machine.cueStream.value).toBe('firstLoop')
  await add()
  expect(machine.cueStream.value).toBe('none')
  vi.advanceTimersByTime(2000)
  expect(machine.cueStream.value).toBe('secondLoop')
  await add()
  await close()
  expect(cues).toEqual(['start', 'firstLoop', 'secondLoop', 'celebration'])

  machine.stop()
  for (const again of [machine, new LoopOnboardingStateMachine(needs)]) {
    again.registerProjectCreated(true)
    await again.start()
    expect(again.cueStream.value).toBe('none')
  }
})

test('whoever listens to many loops is told of the tags, once', async () => {
  const { machine, cues, open, hear, filter } = await openStudioForNewcomer()
  await open()
  for (const name of ['a', 'b', 'a']) await hear(name)
  expect(cues).toEqual(['start'])
  await hear('c')
  expect(machine.cueStream.value).toBe('fallback')
  await filter('drums')
  expect(machine.cueStream.value).toBe('none')
  await hear('d')
  vi.advanceTimersByTime(1000)
  await hear()
  await hear('d')
  vi.advanceTimersByTime(5000)
  expect(cues).toEqual(['start', 'fallback'])
})

test('loops of two visits and other tracks are no first song', async () => {
  const { cues, open, close, add } = await openStudioForNewcomer()
  for (let visit = 0; visit < 2; visit++) {
    await open()
    await add()
    await close()
    await add()
    vi.advanceTimersByTime(2000)
  }
  expect(cues).toEqual(['start'])
})

test('everybody else is left alone, and a visit that ends at once leaves the hints for the next one', async () => {
  const { machine, needs, cues } = await openStudio()
  await machine.start()
  machine.stop()
  machine.registerProjectCreated(true)
  const first = machine.start()
  machine.stop()
  await first
  expect([cues, await needs.preferences.listKeys()]).toEqual([[], []])
  needs.experimentationService.getBool = () => false
  await machine.start()
  machine.stop()
  needs.experimentationService.getBool = () => true
  await machine.start()
  expect(cues).toEqual(['start'])
})
