/*
 * Adds a track for an instrument, a voice or an imported file and brings it into view. For the
 * first two, the id of the open project is noted, the preset is awaited, and one command that adds
 * the track, selects it and pushes its editor is performed through `onlyIn` with that id. Without
 * a resulting track the run ends there and logs nothing. An instrument then gets a cycle, judged
 * by the project as it was before the track came. An import leaves the adding to its service, and
 * only shows and logs the track.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { CycleState } from '@quavella/acp/audio/state/CycleState'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { AddTrack } from '@quavella/acp/project_management/commands/AddTrack'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { AddNoteRegion } from '@quavella/acp/project_management/commands/regionCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { Command } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { INumRange } from '@quavella/qparam/INumRange'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import { NoteData } from '@quavella/qproject/content/NoteData'
import type { Preset } from '@quavella/qproject/presets/Preset'
import type { Project } from '@quavella/qproject/project/Project'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { filter, firstValueFrom, map, timeout } from 'rxjs'
import type { ExperimentationService } from '../../app/experimentation/ExperimentationService.ts'
import type { TrackingService } from '../../app/tracking/TrackingService.ts'
import { t } from '../../i18n/strings.ts'
import { newTrackColor } from '../../song/edit/newTrackColor.ts'
import { onlyIn } from '../../song/edit/onlyIn.ts'
import type { FileImportService } from '../../song/import/FileImportService.ts'
import { SetNoteScale, SetSequencerTemplate } from '../../song/note_entry/NoteState.ts'
import { detectScale } from '../../song/note_entry/note_scale.ts'
import {
  eightSequencerTemplate,
  sixteenthSequencerTemplate,
} from '../../song/note_entry/sequencer_template.ts'
import type { TransportService } from '../../song/transport/TransportService.ts'
import { selectTrack, setSelectedTrackAndRegion } from '../../song/workspace/composition_area_commands.ts'
import { type InstrumentEditor, PushStudioEditor } from '../../song/workspace/StudioState.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import type { Timeline } from '../arranger/timeline/Timeline.ts'
import { type Instrument, instruments, vocals } from './instruments.ts'
import type { MicrophoneAccess } from './MicrophoneAccess.tsx'

/**
 * Several services are narrowed to the methods that are called here, so a substitute needs no more
 * than those.
 */
interface Needs {
  readonly store: BaseStore
  readonly audioController: Pick<AudioController, 'play' | 'setCycleState'>
  readonly experimentationService: Pick<ExperimentationService, 'getBool'>
  readonly fileImportService: FileImportService
  readonly microphoneAccess: MicrophoneAccess
  readonly snackBarService: Pick<SnackBarService, 'showSnackBarAndReportError'>
  readonly timeline: Pick<Timeline, 'showTrack'>
  readonly trackingService: Pick<TrackingService, 'logEvent'>
  readonly transportService: TransportService
}

/** For how long a tap waits for the sounds, in milliseconds. */
const soundsTimeout = 5_000

/** The bars that are played again and again where there is no cycle yet. */
const [barsOfFirstSong, barsOfJam] = [2, 4]
/** Of one that somebody begins in the sequencer. */
const barsOfPattern = 1

/** Adds tracks with a sound that one can play at once, each in the editor that suits it. */
export class TrackCreationService {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  async openInstrument(
    instrument: Instrument,
    { editor }: { editor?: InstrumentEditor } = {},
  ): Promise<void> {
    const { store, trackingService } = this.needs
    const { type, baseName, presetId, undoName } = instruments[instrument]
    // Read before the first wait: another song may be opened while the sounds load, and the edit
    // belongs to the one in which the tap was made.
    const { projectId } = this
    const preset = await this.findPreset(presetId)
    if (!preset) return
    const project = await store.perform(new GetProject())
    // An editor that the caller names wins. Otherwise drums begin in the sequencer, and the rest
    // in the jam where that is offered.
    const chosen = editor ?? (this.prefersJam(instrument) ? 'jam' : 'sequencer')
    // Made here because the commands that select and fill the track are built before the track
    // exists.
    const trackId = createUuid()
    const open = chosen === 'jam' ? openJam(project, trackId, type) : this.openPattern(project, trackId, type)
    const added = this.addTrack(baseName, preset, type, trackId)
    // The editor opens after the track is there, and `replace` keeps the created track as the
    // result, whose name is logged below.
    const edit = added.bind((created) => open.replace(created))
    const track = await store.perform(onlyIn(projectId, edit), 'persist', undoName())
    // Without a track there is nothing to log, and the cycle of whatever song is open now stays as
    // it is.
    if (!track) return
    trackingService.logEvent('Add track', {
      action: type === TrackType.drums ? 'Drum' : 'Keyboard',
      label: track.name,
    })
    // `project` was read before the edit, so its track count still tells whether this is the first
    // track.
    await this.startCycle(project, chosen)
  }

  /** Adds nothing that one couldn't sing into. */
  async openVoice(): Promise<void> {
    const { store, trackingService, microphoneAccess } = this.needs
    // Noted before the question, which can stay open while another song is loaded.
    const { projectId } = this
    // Comes before any lookup or edit, so a refusal leaves the song as it was.
    if (!(await microphoneAccess.ask())) return
    const { baseName, presetId, type, undoName } = vocals
    const preset = await this.findPreset(presetId)
    if (!preset) return
    const trackId = createUuid()
    // Selection and editor go into the same edit as the new track, under one undo name.
    const open = selectTrack(trackId).andThen(new PushStudioEditor('vocalEditor'))
    const edit = this.addTrack(baseName, preset, type, trackId).bind((added) => open.replace(added))
    const track = await store.perform(onlyIn(projectId, edit), 'persist', undoName())
    if (track) trackingService.logEvent('Add track', { action: 'Vocals', label: track.name })
  }

  /** A song of another app, or a recording, on a track of its own. */
  async importFile(): Promise<void> {
    const { fileImportService, timeline, trackingService } = this.needs
    const track = await fileImportService.importAudioToTrack()
    if (!track) return
    timeline.showTrack(track.id)
    trackingService.logEvent('Add track', { action: 'Import', label: track.name })
  }

  /**
   * Read afresh at each access, which is why callers copy it before they wait.
   */
  private get projectId(): string {
    return this.needs.store.get(ProjectState).project.id
  }

  /**
   * Drums are left out even where the jam is offered; a caller can still ask for it through
   * `editor`.
   */
  private prefersJam(instrument: Instrument): boolean {
    const isOffered = this.needs.experimentationService.getBool('mobile-studio-jam-feature.enabled')
    return isOffered && instrument !== 'drums'
  }

  /** The catalogue may still be on its way. None, and a word to the user, when it doesn't come. */
  private async findPreset(id: string): Promise<Preset | undefined> {
    const { store, snackBarService } = this.needs
    // States without the preset are skipped, and the first hit ends the wait. As `timeout` stands
    // after the filter, states that lack the preset don't extend the five seconds.
    const found = store.stateStream(PresetsState).pipe(
      map((presets) => presets.getPresetById(id)),
      filter((preset) => preset !== undefined),
      timeout(soundsTimeout),
    )
    try {
      // The `await` is needed: with a bare return, a rejection after the timeout would pass by the
      // catch below.
      return await firstValueFrom(found)
    } catch (error) {
      // The error ends here. Callers get undefined and stop before they touch the song.
      snackBarService.showSnackBarAndReportError(t.common.errorLoading, error)
      return undefined
    }
  }

  private addTrack(name: string, preset: Preset, type: TrackType, trackId: string): Command<Track> {
    const color = newTrackColor(type)
    return new AddTrack(name, preset, type, { trackId, color, autogenerateName: true })
  }

  /** At the playhead: empty, or a beat to begin with. */
  private openPattern(project: Project, trackId: string, type: TrackType): Command {
    const { beatsPerBar } = project.timeSignature
    // In beats: 1 bar of 4/4 is 1 × 4 = 4.
    const length = barsOfPattern * beatsPerBar
    // Only the first drum track of a song is given a beat; further ones, and keyboards, begin
    // empty.
    const isFirstBeat =
      type === TrackType.drums && !project.tracks.values.some((track) => track.type === type)
    // With 4 beats to the bar this gives C1, D1, C1, D1 on beats 0 to 3, each a quarter of a beat
    // long. With 3 it ends on C1.
    const notes = isFirstBeat ? firstBeat(beatsPerBar) : []
    const regionId = createUuid()
    // The region has to exist before it can be selected, and it is selected together with its
    // track because it can't be selected alone. The scale is detected from the same notes that the
    // region holds.
    return new AddNoteRegion({
      ...plainRegion,
      trackId,
      regionId,
      noteData: NoteData.create(createUuid(), undefined, notes),
      dataStartBeat: 0,
      dataEndBeat: length,
      startBeat: this.needs.transportService.currentWholeBarInBeats(project.tempo),
      length,
    })
      .andThen(setSelectedTrackAndRegion(trackId, regionId))
      .andThen(new PushStudioEditor('sequencer'))
      .andThen(new SetNoteScale(detectScale(project.key, notes, { type })))
      .andThen(
        new SetSequencerTemplate(
          type === TrackType.drums ? sixteenthSequencerTemplate : eightSequencerTemplate,
        ),
      )
  }

  /**
   * A jam leaves a cycle that is already enabled alone. The sequencer sets one, and starts
   * playing, only in a song that had no tracks.
   */
  private async startCycle(project: Project, editor: InstrumentEditor): Promise<void> {
    const { store, audioController, transportService } = this.needs
    const { beatsPerBar } = project.timeSignature
    if (editor === 'jam') {
      if (store.get(AudioState).cycleState.enabled) return
      const length = barsOfJam * beatsPerBar
      // Rounds the playhead down to a multiple of the length. In 4/4 the length is 4 × 4 = 16, so
      // beat 37 gives 2 × 16 = 32, and the cycle runs from 32 to 48.
      const start = Math.trunc(transportService.currentBeat(project.tempo) / length) * length
      return audioController.setCycleState(cycleOver(start, length))
    }
    if (project.tracks.size > 0) return
    // Set before playing starts, so the first pass already turns back at the end: beat 8 in 4/4.
    await audioController.setCycleState(cycleOver(0, barsOfFirstSong * beatsPerBar))
    await audioController.play()
  }
}

/**
 * Takes a length where the range wants an end: 32 and 16 become 32 to 48.
 */
const cycleOver = (start: number, length: number) =>
  new CycleState({ enabled: true, rangeBeats: new INumRange(start, start + length) })

/**
 * Unlike `openPattern` it makes no region, so the scale is detected from the key with no notes.
 */
const openJam = ({ key }: Project, trackId: string, type: TrackType): Command =>
  selectTrack(trackId)
    .andThen(new PushStudioEditor('jam'))
    .andThen(new SetNoteScale(detectScale(key, [], { type })))

/** Bass drum and snare in turn. */
const firstBeat = (beats: number): readonly Note[] =>
  Array.from(
    { length: beats },
    (_, beat) => new Note({ beat, pitch: beat % 2 === 0 ? Pitch.C1 : Pitch.D1, velocity: 1, length: 0.25 }),
  )
