/*
 * Turns the engine's stream events into recording events, gathering the sample blocks of each
 * track on the way. A start opens an entry in a map by track id, frames add to it, and a stop
 * removes it and sends the joined take. Listeners see starts and frames as they come, and a
 * completed take only if it has samples. Nothing is collected until init has subscribed to the
 * engine.
 */
import type { Controller } from '@quavella/freedux/Slice'
import { Logger } from '@quavella/qlogger/Logger'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { type Observable, Subject, type Subscription } from 'rxjs'
import type {
  AudioStreamEvent,
  AudioStreamFrameEvent,
  AudioStreamStartEvent,
} from '../state/AudioStreamEvent.ts'
import type { RecordingEvent } from './RecordingEvent.ts'

const logger = new Logger('RecordingController', { scope: 'ACP' })

/** The take of one track while it runs. */
interface RecordingData {
  readonly sampleRate: number
  /**
   * Stays 0 until the first block is stored, which sets it.
   */
  firstSamplePosition: number
  /** Joined only when the take is complete. */
  readonly blocks: BufferAudioBlob[]
}

/** Collects what the engine records of each track, and tells the screens. */
export class RecordingController implements Controller {
  private readonly engineEvents: Observable<AudioStreamEvent>
  private readonly events = new Subject<RecordingEvent>()
  /**
   * Holds a track from its start to its stop, so several can record at once.
   */
  private readonly recordings = new Map<string, RecordingData>()
  private subscription: Subscription | undefined

  constructor(engineEvents: Observable<AudioStreamEvent>) {
    this.engineEvents = engineEvents
  }

  get recordingEvents(): Observable<RecordingEvent> {
    return this.events
  }

  async init(): Promise<void> {
    this.subscription = this.engineEvents.subscribe({
      next: (event) => {
        if (event.type === 'AudioStreamStartEvent') this.start(event)
        else if (event.type === 'AudioStreamFrameEvent') this.append(event)
        else this.complete(event.id)
      },
      complete: () => {
        // Takes still running when the engine's stream completes are finished with what they have.
        // Deleting the current key while iterating over a Map is allowed.
        for (const trackId of this.recordings.keys()) this.complete(trackId)
      },
    })
  }

  async dispose(): Promise<void> {
    // Unsubscribing comes first, so takes still running are not turned into results.
    this.subscription?.unsubscribe()
    this.events.complete()
  }

  /** A take that has samples keeps them. */
  private start({ id: trackId, sampleRate }: AudioStreamStartEvent): void {
    // A take without samples is replaced, so that the newest sample rate counts; one with samples
    // also keeps its old rate.
    if (!this.recordings.get(trackId)?.blocks.length) {
      this.recordings.set(trackId, { sampleRate, firstSamplePosition: 0, blocks: [] })
    }
    this.events.next({ type: 'RecordingStartedEvent', trackId, sampleRate })
  }

  private append({ id: trackId, samplePosition, channels }: AudioStreamFrameEvent): void {
    const recording = this.recordings.get(trackId)
    if (!recording) {
      logger.warn(`No recording for trackId ${trackId}`)
      return
    }
    if (channels.length > 0) {
      // Only a frame with samples sets the start of the take: position 48000 at 48000 Hz gives
      // second 1.
      if (recording.blocks.length === 0) recording.firstSamplePosition = samplePosition
      recording.blocks.push(new BufferAudioBlob(channels, recording.sampleRate))
    }
    this.events.next({ type: 'RecordingFrameEvent', trackId, samplePosition, channels })
  }

  private complete(trackId: string): void {
    const recording = this.recordings.get(trackId)
    // Removed before the check, so that an empty take is forgotten too and a second stop finds
    // nothing.
    this.recordings.delete(trackId)
    if (!recording || recording.blocks.length === 0) {
      logger.debug(`No recording data for track ${trackId}`)
      return
    }
    const { firstSamplePosition, sampleRate, blocks } = recording
    // Blocks are joined in the order of their arrival.
    const blob = BufferAudioBlob.join(blocks)
    this.events.next({
      type: 'RecordingCompletedEvent',
      trackId,
      audioData: new AudioData({ id: createUuid(), blob }),
      startPosition: firstSamplePosition / sampleRate,
      length: blob.duration,
    })
  }
}
