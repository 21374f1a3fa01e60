import type { Service } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { Pitch } from '@quavella/qpitch/Pitch'
import { filter, map, merge, type Observable, Subject, type Subscription } from 'rxjs'
import { ProjectState } from '../../project_management/ProjectState.ts'
import { anticipation, cutNoteTake, type PlayedNote } from '../notes/cutNoteTake.ts'
import type { NotePlaybackController } from '../notes/NotePlaybackController.ts'
import type { KeyEvent, NoteSource } from '../notes/NoteSource.ts'
import { TrackRoutingState } from '../routing/TrackRoutingState.ts'
import { ComposedPlayheadPositionState } from '../state/ComposedPlayheadPositionState.ts'
import type { RecordingEvent } from './RecordingEvent.ts'
import type { NoteRecordResult, RecordResult } from './RecordResult.ts'

interface Key extends PlayedNote {
  /** Milliseconds since the epoch. */
  readonly pressedAt: number
  start: number
  duration?: number
  /** The notes that it sounds, by track id. */
  readonly sounding: ReadonlyMap<string, number>
}

/** Records what is played on the armed note tracks, and tells what each take left. Audio is the engine's to record. */
export class RecorderService implements Service {
  readonly recordResults: Observable<readonly RecordResult[]>
  private readonly noteResults = new Subject<readonly NoteRecordResult[]>()
  private readonly sources: readonly NoteSource[]
  private readonly playback: NotePlaybackController
  private readonly heldKeys = new Map<number, Key>()
  /** What was played in the take; while none runs, what the next one may still begin with. */
  private played: Key[] = []
  /** Second of the project; none while no take runs. */
  private takeStart: number | undefined
  private store!: BaseStore
  private subscription: Subscription | undefined

  constructor(
    recordingEvents: Observable<RecordingEvent>,
    sources: readonly NoteSource[],
    playback: NotePlaybackController,
  ) {
    const audioResults = recordingEvents.pipe(
      filter((event) => event.type === 'RecordingCompletedEvent'),
      map((event) => [event]),
    )
    this.recordResults = merge(audioResults, this.noteResults)
    this.sources = sources
    this.playback = playback
  }

  async init(store: BaseStore): Promise<void> {
    this.store = store
    const keyEvents = merge(...this.sources.map((source) => source.keyEventStream))
    this.subscription = keyEvents.subscribe((event) => {
      this.release(event.midiPitch)
      if (event.velocity > 0) this.press(event)
    })
  }

  async dispose(): Promise<void> {
    this.subscription?.unsubscribe()
    this.noteResults.complete()
  }

  /** Called once the transport runs, with the second at which it began. */
  startRecording(position: number): void {
    this.takeStart = position
    // The transport stood still when these were pressed: now they lie as far before the take as they came.
    for (const key of this.played) key.start = this.getPosition(key.pressedAt)
  }

  /** Ends the take at this second of the project, if one runs. */
  stopRecording(position: number): void {
    const { takeStart, played } = this
    if (takeStart === undefined) return
    this.takeStart = undefined
    this.played = []
    const trackIds = this.getNoteTracks('record')
    for (const trackId of trackIds) this.playback.stopAllNotes(trackId)
    if (position <= takeStart || trackIds.length === 0) return
    const { tempo } = this.store.get(ProjectState).project
    this.noteResults.next(
      trackIds.map((trackId) => ({
        type: 'NoteRecordResult',
        trackId,
        ...cutNoteTake(played, takeStart, position, tempo),
      })),
    )
  }

  private press({ midiPitch, velocity }: KeyEvent): void {
    const pressedAt = Date.now()
    const trackIds = this.getNoteTracks('monitored')
    const key: Key = {
      pitch: Pitch.fromMidi(midiPitch),
      velocity,
      pressedAt,
      start: this.getPosition(pressedAt),
      sounding: new Map(trackIds.map((id) => [id, this.playback.startNote(id, midiPitch, velocity)])),
    }
    this.heldKeys.set(midiPitch, key)
    if (this.takeStart === undefined) {
      this.played = this.played.filter((earlier) => pressedAt - earlier.pressedAt <= anticipation * 1000)
    }
    this.played.push(key)
  }

  private release(midiPitch: number): void {
    const key = this.heldKeys.get(midiPitch)
    if (!key) return
    this.heldKeys.delete(midiPitch)
    key.duration = (Date.now() - key.pressedAt) / 1000
    for (const [trackId, noteId] of key.sounding) this.playback.stopNote(trackId, noteId)
  }

  private getNoteTracks(use: 'record' | 'monitored'): readonly string[] {
    const root = this.store.rootStateStream.value
    const { tracks } = root.get(ProjectState).project
    return root
      .get(TrackRoutingState)
      .getArmedTracks(use)
      .filter((trackId) => tracks.get(trackId)?.isNote)
  }

  private getPosition(time: number): number {
    return ComposedPlayheadPositionState.of(this.store.rootStateStream.value).getCurrentPosition(time)
  }
}
