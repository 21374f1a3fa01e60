/*
 * Feeds made-up engine events into a RecordingController and checks the recording events that come
 * out. Everything runs synchronously once init has subscribed, so the list is complete when the
 * last event has been sent.
 */
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Subject } from 'rxjs'
import { expect, test } from 'vitest'
import type { AudioStreamEvent } from '../state/AudioStreamEvent.ts'
import { RecordingController } from './RecordingController.ts'
import type { RecordingEvent } from './RecordingEvent.ts'

async function record(...streamed: AudioStreamEvent[]) {
  const engine = new Subject<AudioStreamEvent>()
  const controller = new RecordingController(engine)
  const events: RecordingEvent[] = []
  controller.recordingEvents.subscribe((event) => events.push(event))
  // Subscribes the controller to the engine; what a Subject sends before that is lost.
  await controller.init()
  for (const event of streamed) engine.next(event)
  return events
}

const start = (id: string, sampleRate = 48000) => ({ type: 'AudioStreamStartEvent', id, sampleRate }) as const
const stop = (id: string) => ({ type: 'AudioStreamStopEvent', id }) as const
/**
 * Each value fills one channel of 512 samples; without values the frame has no channels.
 */
const frame = (id: string, samplePosition: number, ...values: number[]) =>
  ({
    type: 'AudioStreamFrameEvent',
    id,
    samplePosition,
    channels: values.map((value) => new Float32Array(512).fill(value)),
  }) as const

// The second start of b comes before its samples, so 44100 replaces its rate. That of a comes
// after its first block, which is kept and joined with the next to 1024 samples.
test('a take is the frames of its track in a row, also when the engine starts it twice', async () => {
  const events = await record(
    start('a'),
    start('b'),
    start('b', 44100),
    frame('a', 48000, 1, 2),
    frame('b', 0, 5),
    start('a'),
    frame('a', 48512, 3, 4),
    stop('a'),
    stop('b'),
  )
  const [a, b] = events.filter((event) => event.type === 'RecordingCompletedEvent')
  expect(a).toMatchObject({ trackId: 'a', startPosition: 1, length: 1024 / 48000 })
  expect(b).toMatchObject({ trackId: 'b', length: 512 / 44100 })
  const blob = a?.audioData.blob as BufferAudioBlob
  expect(blob.channels.map((samples) => [samples.length, samples[0], samples[1023]])).toEqual([
    [1024, 1, 3],
    [1024, 2, 4],
  ])
})

// The frame of a has no channels: it is passed on but not stored. Track b was never started, so
// its frame causes no event.
test('without samples there is no take', async () => {
  const events = await record(start('a'), frame('a', 0), stop('a'), frame('b', 0, 1), stop('b'))
  expect(events.map(({ type }) => type)).toEqual(['RecordingStartedEvent', 'RecordingFrameEvent'])
})
