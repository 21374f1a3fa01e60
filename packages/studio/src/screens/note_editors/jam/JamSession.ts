import type { NotePlaybackController } from '@quavella/acp/audio/notes/NotePlaybackController'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { ComposedPlayheadPositionState } from '@quavella/acp/audio/state/ComposedPlayheadPositionState'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { RemoveNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { INumRange } from '@quavella/qparam/INumRange'
import type { Pitch } from '@quavella/qpitch/Pitch'
import type { Project } from '@quavella/qproject/project/Project'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { roundToPrecision } from '@quavella/qutils/numbers'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { BehaviorSubject, distinctUntilChanged, filter, map, pairwise } from 'rxjs'
import { t } from '../../../i18n/strings.ts'
import { findRemoval } from '../../../song/collaboration/removals.ts'
import { addTrackByExample } from '../../../song/edit/track_copies.ts'
import { isUnusedTrack, takeBackLastEdit } from '../../../song/edit/unusedTrack.ts'
import { findJam, keepJam, saveJam } from '../../../song/note_entry/saveJam.ts'
import { touchVelocity } from '../../../song/note_entry/touchVelocity.ts'
import { enterCycle } from '../../../song/transport/enterCycle.ts'
import type { TransportService } from '../../../song/transport/TransportService.ts'
import { CompositionAreaState, SetSelectedRegion } from '../../../song/workspace/CompositionAreaState.ts'
import {
  cleanupJamGhostRegion,
  selectTrack,
  setSelectedTrackAndRegion,
} from '../../../song/workspace/composition_area_commands.ts'
import { PushStudioEditor } from '../../../song/workspace/StudioState.ts'
import { selectedRegion, selectedTrack } from '../../../song/workspace/selection.ts'
import { restoreInspectorForSelection } from '../../../song/workspace/studio_commands.ts'
import type { SnackBarService } from '../../../ui/snack_bar/SnackBarService.tsx'
import { JamPasses, type StruckNote } from './JamPasses.ts'
import { addNoteToJam, createGhostRegion } from './jam_commands.ts'
import { type JamStage, jamStageOf } from './jamStage.ts'
import type { Touch } from './PlayingFingers.ts'

const silenceBeforeNudge = 3000

interface Parts {
  readonly store: BaseStore
  readonly audioController: Pick<AudioController, 'play' | 'setMetronomeState' | 'setTimelinePosition'>
  readonly notePlaybackController: Pick<NotePlaybackController, 'startNote' | 'stopNote'>
  readonly snackBarService: Pick<SnackBarService, 'showSnackBarWithUndo'>
  readonly transportService: Pick<TransportService, 'currentWholeBarInBeats'>
}

interface Confirmed {
  readonly regionId: string
  readonly nextTrackId: string
}

interface HeldNote extends StruckNote {
  readonly noteId: number
  /** Where it sounds. By its end the song may have gone on to another track. */
  readonly trackId: string
}

/**
 * Playing live while the song runs. A note sounds at once, and once it has ended it lies in a silent region that only
 * this device has, until that is saved.
 */
export class JamSession {
  readonly heldPitches = new BehaviorSubject<ReadonlySet<Pitch>>(new Set())
  /** Whoever played seems to be done, and may not know how to go on. */
  readonly isSilent = new BehaviorSubject(false)
  private readonly parts: Parts
  private readonly heldNotes = new Map<Pitch, HeldNote>()
  /** What happens to the song, in the order in which it was asked for. */
  private readonly edits = new Sequencer()
  private readonly passes = new JamPasses()
  private silence: ReturnType<typeof setTimeout> | undefined
  /** What was confirmed last, and the track to go on with, on which nothing was played yet. */
  private confirmed: Confirmed | undefined

  constructor(parts: Parts) {
    this.parts = parts
  }

  /** Answers how to end the session, which saves what was played. */
  connect(): () => void {
    const { store } = this.parts
    const transports = store.stateStream(AudioState).pipe(
      map(({ transportState }) => transportState),
      distinctUntilChanged(),
    )
    const subscription = transports.subscribe((transport) =>
      this.passes.follow(transport, this.project.tempo),
    )
    const starts = transports.pipe(
      map(({ playing }) => playing),
      distinctUntilChanged(),
      filter(Boolean),
    )
    subscription.add(starts.subscribe(() => void this.startMetronome()))
    subscription.add(
      store.rootStateStream.pipe(pairwise()).subscribe((change) => this.followRemoval(...change)),
    )
    void enterCycle(this.parts)
    return () => {
      subscription.unsubscribe()
      for (const { trackId, noteId } of this.heldNotes.values()) {
        this.parts.notePlaybackController.stopNote(trackId, noteId)
      }
      this.heldNotes.clear()
      void this.save()
        .then(() => this.dropNextTrack())
        .then(() => store.perform(restoreInspectorForSelection))
    }
  }

  startNote(pitch: Pitch, { fromDrag = false, time = Date.now() }: Touch = {}): void {
    const { audioController, notePlaybackController } = this.parts
    const { selectedTrackId: trackId } = this.area
    if (trackId === undefined) return
    void this.stopNote(pitch)
    const noteId = notePlaybackController.startNote(trackId, pitch.midiPitch, touchVelocity)
    const struck = this.passes.strike({ startBeat: this.beatAt(time), startTime: time, fromDrag })
    this.heldNotes.set(pitch, { ...struck, noteId, trackId })
    this.confirmed = undefined
    this.showHeldNotes()
    this.breakSilence()
    if (!this.audio.transportState.playing) void audioController.play()
    // What was saved stays as it is, and this is the first note of something new.
    if (this.stage === 'saved') void this.edits.run(() => this.leaveSaved())
  }

  /** Done when the note lies in the song. */
  async stopNote(pitch: Pitch): Promise<void> {
    const note = this.heldNotes.get(pitch)
    if (!note) return
    const seconds = (Date.now() - note.startTime) / 1000
    this.heldNotes.delete(pitch)
    this.showHeldNotes()
    this.parts.notePlaybackController.stopNote(note.trackId, note.noteId)
    await this.edits.run(() => this.addNote(pitch, note, seconds))
  }

  save(): Promise<void> {
    const { store, snackBarService } = this.parts
    return this.conclude(async () => {
      const replacesMusic = this.coversMusic()
      await saveJam(store)
      if (replacesMusic) await snackBarService.showSnackBarWithUndo(t.contributor.saveJam)
    })
  }

  /** Saves what was played, and plays it from its start, unless the song comes round to it by itself. */
  async listen(): Promise<void> {
    await this.save()
    const { audioController } = this.parts
    const { cycleState, transportState } = this.audio
    const region = selectedRegion(this.area, this.project)
    if (!region) return
    const { enabled, rangeBeats } = cycleState
    if (transportState.playing && enabled && isWithin(region.startBeat, rangeBeats)) return
    const start = this.project.tempo.beatToPosition(region.startBeat)
    await audioController.setTimelinePosition(start, { ignoreIfOutsideCycle: false })
    await audioController.play()
  }

  /** Goes on on a new track that sounds the same. */
  confirm(): Promise<void> {
    return this.conclude(async () => {
      const { selectedRegionId: regionId } = this.area
      await this.leaveSaved()
      const { selectedTrackId: nextTrackId } = this.area
      if (regionId !== undefined && nextTrackId !== undefined) this.confirmed = { regionId, nextTrackId }
    })
  }

  /** Drops what was played, or the region that it was saved as. */
  delete(): Promise<void> {
    const { store } = this.parts
    return this.conclude(async () => {
      const { jamRegionId, selectedRegionId } = this.area
      this.passes.begin()
      if (this.stage === 'jamming' && jamRegionId !== undefined) {
        await store.perform(cleanupJamGhostRegion(jamRegionId), 'local')
      } else if (selectedRegionId !== undefined) {
        const remove = new RemoveNoteRegion({ regionId: selectedRegionId })
        const deselect = new SetSelectedRegion(undefined)
        await store.perform(remove.andThen(deselect), 'persist', t.contributor.deleteJam)
      }
    })
  }

  /** Opens what was played in the step sequencer, or the place where one would play. */
  edit(): Promise<void> {
    const { store } = this.parts
    return this.conclude(async () => {
      if (this.stage === 'idle') await this.selectPlace()
      await saveJam(store, { keepsEmpty: true })
      await store.perform(new PushStudioEditor('sequencer'))
    })
  }

  /** Whoever only tried something out may not notice what it replaced. */
  private coversMusic(): boolean {
    const track = this.project.trackForRegion(this.area.jamRegionId ?? '')
    const jam = track && findJam(this.root, track)
    const covers = ({ id, startBeat, endBeat }: Region) =>
      jam !== undefined && id !== jam.id && startBeat < jam.endBeat && endBeat > jam.startBeat
    return track?.regions.some(covers) ?? false
  }

  /** Notes that are still held belong to what was played so far. */
  private async conclude(edit: () => Promise<void>): Promise<void> {
    for (const pitch of this.heldNotes.keys()) void this.stopNote(pitch)
    await this.edits.run(edit)
    this.breakSilence()
  }

  /**
   * Selects what was just confirmed, else what the track has over the cycle, or over the bar at the playhead, else an
   * empty region there.
   */
  private async selectPlace(): Promise<void> {
    const { tempo } = this.project
    const track = selectedTrack(this.area, this.project)
    if (!track) return
    const { confirmed } = this
    const confirmedTrack = this.project.trackForRegion(confirmed?.regionId ?? '')
    if (confirmed && confirmedTrack && track.id === confirmed.nextTrackId) {
      await this.dropNextTrack()
      await this.parts.store.perform(setSelectedTrackAndRegion(confirmedTrack.id, confirmed.regionId))
      return
    }
    const { enabled, rangeBeats, lengthBeats } = this.audio.cycleState
    const { store, transportService } = this.parts
    const startBeat = enabled ? rangeBeats.start : transportService.currentWholeBarInBeats(tempo)
    const length = enabled ? lengthBeats : tempo.timeSignature.beatsPerBar
    const notes = track.regions.filter((region) => region instanceof NoteRegion)
    const present = notes.find(
      (region) => region.startBeat < startBeat + length && region.endBeat > startBeat,
    )
    const place = { trackId: track.id, regionId: createUuid() }
    await store.perform(
      present ? new SetSelectedRegion(present.id) : createGhostRegion(place, startBeat, length),
      'local',
    )
  }

  private async leaveSaved(): Promise<void> {
    const { store } = this.parts
    const track = selectedTrack(this.area, this.project)
    if (this.stage !== 'saved' || !track) return
    const presets = store.get(PresetsState)
    const add = addTrackByExample(presets, track).bind(({ id }) => selectTrack(id))
    await store.perform(add, 'persist', t.contributor.confirmJam)
    this.passes.begin()
  }

  /** Takes back the track to go on with, when nothing has come of it. */
  private async dropNextTrack(): Promise<void> {
    const { confirmed } = this
    this.confirmed = undefined
    if (!confirmed || !isUnusedTrack(this.root, confirmed.nextTrackId)) return
    const { store } = this.parts
    await store.perform(selectTrack(this.project.trackForRegion(confirmed.regionId)?.id))
    await takeBackLastEdit(store)
  }

  private async addNote(pitch: Pitch, held: HeldNote, seconds: number): Promise<void> {
    const { tempo } = this.project
    const { selectedTrackId: trackId } = this.area
    if (trackId === undefined) return
    const length = roundToPrecision(seconds * tempo.beatsPerSecond)
    const [note, pass] = this.passes.place(pitch, held, length, this.audio.cycleState)
    await this.parts.store.perform(addNoteToJam(trackId, note, pass), 'local')
    this.awaitSilence()
  }

  /** Somebody else may remove the track on which the user plays. */
  private followRemoval(before: RootState, after: RootState): void {
    const removal = findRemoval(before, after)
    const jam = removal && !removal.region ? findJam(before, removal.track) : undefined
    if (removal && jam) void this.edits.run(() => keepJam(this.parts.store, jam, removal.track))
  }

  /** Without any music there is nothing to play along with. */
  private async startMetronome(): Promise<void> {
    const { metronomeState } = this.audio
    const hasMusic = this.project.tracks.values.some(({ regions }) => regions.length > 0)
    if (hasMusic || metronomeState.enabled) return
    await this.parts.audioController.setMetronomeState(metronomeState.toggleEnabled())
  }

  private awaitSilence(): void {
    this.breakSilence()
    this.silence = setTimeout(() => this.isSilent.next(true), silenceBeforeNudge)
  }

  private breakSilence(): void {
    clearTimeout(this.silence)
    if (this.isSilent.value) this.isSilent.next(false)
  }

  private showHeldNotes(): void {
    this.heldPitches.next(new Set(this.heldNotes.keys()))
  }

  private get stage(): JamStage {
    return jamStageOf(this.root)
  }

  /** What was heard at that moment. Right after the start the moment may lie before it. */
  private beatAt(time: number): number {
    return Math.max(0, ComposedPlayheadPositionState.of(this.root).getCurrentPositionBeats(time))
  }

  private get root(): RootState {
    return this.parts.store.rootStateStream.value
  }

  private get area(): CompositionAreaState {
    return this.root.get(CompositionAreaState)
  }

  private get audio(): AudioState {
    return this.root.get(AudioState)
  }

  private get project(): Project {
    return this.root.get(ProjectState).project
  }
}

const isWithin = (beat: number, { start, end }: INumRange) => beat >= start && beat < end
