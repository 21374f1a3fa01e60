/*
 * Builds the objects behind an open studio screen and runs them from opening to closing. The
 * constructor does the wiring: it takes the store and the audio controller from the engine
 * service, makes one timeline, and hands the same parts to the tools, actions and services, so
 * that they work on the same state. `connect` then starts what goes on over time and returns the
 * function that ends it. A session is therefore constructed first, connected next, and closed
 * through that function.
 */
import { AudioState } from '@quavella/acp/audio/AudioState'
import { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { StorageManagerFactory } from '@quavella/acp/resources/StorageManager'
import type { BaseStore } from '@quavella/freedux/Store'
import type { DeviceService } from '../../applications/device/DeviceService.ts'
import type { PermissionService } from '../../applications/device/PermissionService.ts'
import type { ShareService } from '../../applications/device/ShareService.ts'
import type { WakelockService } from '../../applications/device/WakelockService.ts'
import type { ErrorReportingService } from '../../applications/error_reporting/ErrorReportingService.ts'
import type { ExperimentationService } from '../../applications/experimentation/ExperimentationService.ts'
import type { TrackingService } from '../../applications/tracking/TrackingService.ts'
import type { UserService } from '../../applications/user/UserService.ts'
import type { AudioEngineService } from '../../creator/audio_engine/AudioEngineService.ts'
import type { CollaboratorService } from '../../creator/collaboration/CollaboratorService.ts'
import type { InviteService } from '../../creator/collaboration/InviteService.ts'
import type { FileImportService } from '../../creator/import/FileImportService.ts'
import type { FavouriteLoopsService } from '../../creator/loops/FavouriteLoopsService.ts'
import { ResetLoopBrowserState } from '../../creator/loops/LoopBrowserState.ts'
import type { LoopRecommendationService } from '../../creator/loops/LoopRecommendationService.ts'
import type { LoopSearchService } from '../../creator/loops/LoopSearchService.ts'
import type { PeakDataService } from '../../creator/peaks/PeakDataService.ts'
import { ClearPeakData } from '../../creator/peaks/PeakDataState.ts'
import type { DecodeToBlobService } from '../../creator/previews/DecodeToBlobService.ts'
import type { ProjectListService } from '../../creator/projects/ProjectListService.ts'
import { commitTake } from '../../creator/recording/commitTake.ts'
import type { TakeKeeper } from '../../creator/recording/TakeKeeper.ts'
import type { TimestretchService } from '../../creator/timestretch/TimestretchService.ts'
import type { TransportService } from '../../creator/transport/TransportService.ts'
import { AnimationValue } from '../../mechanisms/motion/AnimationValue.ts'
import { gridSnap } from '../../mechanisms/scrolling/gridSnap.ts'
import type { SnapTarget } from '../../mechanisms/scrolling/Scroller.ts'
import type { SnackBarService } from '../../mechanisms/snack_bar/SnackBarService.tsx'
import { snapIntervalInPixels } from '../arranger/state/scale.ts'
import { contentOf } from '../arranger/timeline/contentOf.ts'
import { Timeline } from '../arranger/timeline/Timeline.ts'
import { TimelineActions } from '../arranger/timeline/TimelineActions.ts'
import { SheetTools } from '../arranger/tools/SheetTools.ts'
import { TransportActions } from '../arranger/transport/TransportActions.ts'
import { CollaborationActions } from '../collaboration/CollaborationActions.tsx'
import type { ExportService } from '../export/ExportService.tsx'
import type { LoopOnboardingStateMachine } from '../loop_onboarding/LoopOnboardingStateMachine.ts'
import { ResetPresetBrowserState } from '../preset_browser/PresetBrowserState.ts'
import { CopyPasteService } from './clipboard/CopyPasteService.ts'
import { MicrophoneAccess } from './creation/MicrophoneAccess.tsx'
import { TrackCreationService } from './creation/TrackCreationService.ts'
import { EditorAnimations } from './editors/EditorAnimations.ts'
import { ProjectActions } from './page/ProjectActions.tsx'
import { RegionActions } from './sheets/RegionActions.ts'
import { TrackActions } from './sheets/TrackActions.tsx'
import { closeWithSelection } from './state/closeWithSelection.ts'
import { PopStudioEditor, StudioState } from './state/StudioState.ts'
import { EngineDevice } from './transport/EngineDevice.ts'
import { StudioTransport } from './transport/StudioTransport.ts'

/**
 * Services that come from outside and aren't the session's own. They are spread whole into most of
 * the parts that the constructor builds, so a part can ask for one more of them without a change
 * to the wiring there.
 */
export interface StudioNeeds {
  readonly audioEngineService: AudioEngineService
  readonly collaboratorService: CollaboratorService
  readonly decodeToBlobService: DecodeToBlobService
  readonly deviceService: DeviceService
  readonly errorReportingService: ErrorReportingService
  readonly experimentationService: ExperimentationService
  readonly exportService: ExportService
  readonly favouriteLoopsService: FavouriteLoopsService
  readonly fileImportService: FileImportService
  readonly inviteService: InviteService
  readonly loopOnboardingStateMachine: LoopOnboardingStateMachine
  readonly loopRecommendationService: LoopRecommendationService
  readonly loopSearchService: LoopSearchService
  readonly peakDataService: PeakDataService
  readonly permissionService: PermissionService
  readonly projectListService: ProjectListService
  readonly shareService: ShareService
  readonly snackBarService: SnackBarService
  readonly storageManagerFactory: StorageManagerFactory
  readonly takeKeeper: TakeKeeper
  readonly timestretchService: TimestretchService
  readonly trackingService: TrackingService
  readonly transportService: TransportService
  readonly userService: UserService
  readonly wakelockService: WakelockService
}

/** In decibels: it is to be heard over the song. */
const metronomeVolume = -2

/**
 * Chained into one command that holds no data of a project, so it is made once and performed at
 * each close. Without it, the next opening would find the peaks, browser states and open editor of
 * the last one.
 */
const resetScreens = new ClearPeakData()
  .andThen(new ResetPresetBrowserState())
  .andThen(new ResetLoopBrowserState({ keepsSearch: false }))
  .andThen(new PopStudioEditor())

/** What works together while the studio screen is open, outside of all rendering. */
export class StudioSession {
  readonly needs: StudioNeeds
  readonly store: BaseStore
  readonly audioController: AudioController
  readonly timeline: Timeline
  readonly transport: StudioTransport
  /**
   * Field initializers run before the constructor's body, which needs `splitView` and `addLoop` to
   * build the timeline.
   */
  readonly editors = new EditorAnimations()
  /**
   * The timeline gets this very object, so whoever animates it here moves the timeline along with
   * it.
   */
  readonly addLoop = new AnimationValue({ expandDuration: 500 })
  readonly tools: SheetTools
  readonly timelineActions: TimelineActions
  readonly transportActions: TransportActions
  readonly projectActions: ProjectActions
  readonly collaboration: CollaborationActions
  readonly regionActions: RegionActions
  readonly trackActions: TrackActions
  readonly trackCreation: TrackCreationService

  /**
   * The order matters: the timeline has to exist before `parts`, and `parts` before whatever is
   * built from it.
   */
  constructor(needs: StudioNeeds) {
    // The store is the engine's own. A second one would leave the screen and the sound with
    // different ideas of the project.
    const { store } = needs.audioEngineService
    const audioController = needs.audioEngineService.getController(AudioController)
    this.needs = needs
    this.store = store
    this.audioController = audioController
    const { addLoop, editors } = this
    // One reading of the state as it is now: later changes of the project don't come through this
    // argument.
    const timeline = new Timeline(contentOf(store.rootStateStream.value), {
      editor: editors.splitView,
      addLoop,
    })
    // The arrow keeps `this`, which a bare reference to the method would lose. `restOnGrid` reads
    // `this.timeline`, assigned just below, so it can't be called before that.
    timeline.horizontal.snapTarget = (...movement) => this.restOnGrid(...movement)
    this.timeline = timeline
    // The session's own three come after the spread, so they win over anything of the same name in
    // `needs`.
    const parts = { ...needs, store, audioController, timeline }
    this.transport = new StudioTransport(parts)
    this.tools = new SheetTools(parts)
    // Looks up `tools` when it is called, so the timeline's actions can end a tool without holding
    // the tools themselves.
    this.timelineActions = new TimelineActions({ ...parts, endTool: () => this.tools.end() })
    this.transportActions = new TransportActions({
      ...parts,
      // Nobody waits for the message, so the action that shows it goes on at once.
      showMessage: (message) => void needs.snackBarService.showSnackBar(message),
      // Read at each call: an action gets the position of that moment, not the one from when the
      // session was built.
      position: () => needs.transportService.transportPositionStream.value,
    })
    this.projectActions = new ProjectActions(parts)
    this.collaboration = new CollaborationActions(parts)
    // Shared by the track actions and the track creation, so that both ask in the same way and
    // answer a refusal with the same message.
    const microphoneAccess = new MicrophoneAccess(needs)
    const copyPasteService = new CopyPasteService(parts)
    this.regionActions = new RegionActions({ ...parts, copyPasteService })
    this.trackActions = new TrackActions({ ...parts, microphoneAccess })
    this.trackCreation = new TrackCreationService({ ...parts, microphoneAccess })
  }

  /** Answers how to close the studio. */
  connect(): () => void {
    // The new state is a copy of the present one with another volume, so that whether the
    // metronome is on stays as it was.
    const { metronomeState } = this.store.rootStateStream.value.get(AudioState)
    void this.audioController.setMetronomeState(metronomeState.copy({ volume: metronomeVolume }))
    // Building this list is what starts its entries, from top to bottom; what remains in it are
    // the functions that stop them again.
    const stops = [
      new EngineDevice({ ...this.needs, audioController: this.audioController }).connect(),
      this.transport.connect(),
      this.tools.connect(),
      this.collaboration.connect(),
      this.editors.onCollapsed(() => void this.store.perform(new PopStudioEditor())),
      closeWithSelection(this.store, this.editors),
    ]
    // The service gets the whole project with each change of the project state, not just what
    // changed. This is kept apart from `stops` because it ends through `unsubscribe` rather than
    // by a call.
    const projects = this.store
      .stateStream(ProjectState)
      .subscribe(({ project }) => this.needs.peakDataService.generatePeakDataForProject(project))
    // Opening doesn't wait for this. The promise can be dropped because the method catches and
    // reports a failed recovery itself.
    void this.recoverTakes()
    const { loopOnboardingStateMachine } = this.needs
    void loopOnboardingStateMachine.start()
    // First ends what runs or shows by itself, then what follows the store, and the reset comes
    // last. By then the stops have run, so the session's own listeners don't react to the editor
    // being popped.
    return () => {
      loopOnboardingStateMachine.stop()
      // The export service isn't made here and doesn't go away with the session, so an export has
      // to be cancelled explicitly.
      this.needs.exportService.cancelExport()
      // It may offer to undo something that is out of sight.
      this.needs.snackBarService.hideCurrentSnackBar()
      // Comes before the reset, which clears the peaks: a project change after that must not ask
      // for new ones.
      projects.unsubscribe()
      for (const stop of stops) stop()
      void this.store.perform(resetScreens)
    }
  }

  /** What was sung before the page ended in the midst of it belongs to the song. */
  private async recoverTakes(): Promise<void> {
    // The id is read once, before any waiting. Takes are looked up and committed under this same
    // id, even if another project is in the store by the time they arrive.
    const { store, needs } = this
    const { id } = store.rootStateStream.value.get(ProjectState).project
    try {
      await needs.takeKeeper.recover(id, (take) => commitTake(take, id, { ...needs, store }))
    } catch (error) {
      // A take that can't be recovered is reported, and the studio stays usable.
      needs.errorReportingService.reportException(error)
    }
  }

  /**
   * Decides where a scroll comes to rest. The tuple takes its types from `SnapTarget`, so a change
   * of that signature shows up here as a type error.
   */
  private restOnGrid(...[end, velocity, start]: Parameters<SnapTarget>): number {
    // Read at each scroll, so switching the grid on or off counts from the next one. When it is
    // off, the scroll ends where it would have ended anyway.
    if (!this.store.rootStateStream.value.get(StudioState).sheetSnapToGrid) return end
    // The distance between grid lines depends on the visible area, the width in pixels and the
    // tempo. It is worked out anew each time, since a value kept from earlier would be wrong after
    // zooming, resizing or a change of tempo.
    const { area, project } = this.timeline.shown
    const interval = snapIntervalInPixels({ ...area, viewportInPixels: this.timeline.width }, project.tempo)
    return gridSnap(interval)(end, velocity, start)
  }
}
