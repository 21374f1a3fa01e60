/*
 * Builds the parts of the studio around one store, one audio controller and one timeline, and runs
 * them between `connect` and the function it returns. The constructor wires them in order of need,
 * as later parts take earlier ones. `connect` starts at once what has to follow the song and the
 * editors; recovering takes, peaks, collaboration and onboarding come afterwards, one by one with
 * a pause before each. Both groups put their stop functions into the same list, which is worked
 * through on closing before the screens are reset.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { SyncController } from '@quavella/acp/sync/SyncSlice'
import type { Command } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { breathe } from '@quavella/qutils/breathe'
import type { Named } from '../../services/Services.ts'
import { ResetLoopBrowserState } from '../../song/loops/LoopBrowserState.ts'
import { ClearPeakData } from '../../song/peaks/PeakDataState.ts'
import { ResetPresetBrowserState } from '../../song/presets/PresetBrowserState.ts'
import { recoverTakes } from '../../song/recording/bringHome.ts'
import { followRedoneTakes } from '../../song/recording/settleTake.ts'
import { PopStudioEditor, StudioState } from '../../song/workspace/StudioState.ts'
import { hasLostSelection } from '../../song/workspace/selection.ts'
import { restoreInspectorForSelection } from '../../song/workspace/studio_commands.ts'
import { snapIntervalInPixels } from '../../song/workspace/viewport.ts'
import { AnimationValue } from '../../ui/motion/AnimationValue.ts'
import { gridSnap } from '../../ui/scrolling/gridSnap.ts'
import type { SnapTarget } from '../../ui/scrolling/Scroller.ts'
import { contentOf } from '../arranger/timeline/contentOf.ts'
import { Timeline } from '../arranger/timeline/Timeline.ts'
import { TimelineActions } from '../arranger/timeline/TimelineActions.ts'
import { SheetTools } from '../arranger/tools/SheetTools.ts'
import { TransportActions } from '../arranger/transport/TransportActions.ts'
import { CollaborationActions } from '../collaboration/CollaborationActions.tsx'
import { CopyPasteService } from './CopyPasteService.ts'
import { closeWithSelection } from './closeWithSelection.ts'
import { EditorAnimations } from './EditorAnimations.ts'
import { EngineDevice } from './EngineDevice.ts'
import { MicrophoneAccess } from './MicrophoneAccess.tsx'
import { ProjectActions } from './ProjectActions.tsx'
import { RegionActions } from './RegionActions.ts'
import { StudioTransport } from './StudioTransport.ts'
import type { studioNeeds } from './studioNeeds.ts'
import { TrackActions } from './TrackActions.tsx'
import { TrackCreationService } from './TrackCreationService.ts'

/**
 * Taken from the entries of `studioNeeds`, so a service that is added to that list becomes
 * available here without a second declaration.
 */
export type StudioNeeds = Named<(typeof studioNeeds)[number]>

/** In decibels: it is to be heard over the song. */
const metronomeVolume = -2

/**
 * One command for the whole reset, performed after the listeners have been stopped.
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
  private readonly engineDevice: EngineDevice
  readonly timeline: Timeline
  readonly transport: StudioTransport
  readonly editors = new EditorAnimations()
  readonly addLoop = new AnimationValue({ expandDuration: 500 })
  readonly tools: SheetTools
  readonly timelineActions: TimelineActions
  readonly transportActions: TransportActions
  readonly projectActions: ProjectActions
  readonly collaboration: CollaborationActions
  readonly regionActions: RegionActions
  readonly trackActions: TrackActions
  readonly trackCreation: TrackCreationService

  constructor(needs: StudioNeeds) {
    const { store } = needs.audioEngineService
    const audioController = needs.audioEngineService.getController(AudioController)
    this.needs = needs
    this.store = store
    this.audioController = audioController
    this.engineDevice = new EngineDevice({ ...needs, audioController })
    // Field initialisers run before the body of the constructor, so both exist already.
    const { addLoop, editors } = this
    const timeline = new Timeline(contentOf(store.rootStateStream.value), {
      editor: editors.splitView,
      addLoop,
    })
    // The callback reads `this.timeline`, which is assigned on the next line, so it must not be
    // called before the constructor has got that far.
    timeline.horizontal.snapTarget = (...movement) => this.restOnGrid(...movement)
    this.timeline = timeline
    // The spread comes first, so the store, controller and timeline named here win over needs of
    // the same name.
    const parts = { ...needs, store, audioController, timeline }
    this.transport = new StudioTransport(parts)
    this.tools = new SheetTools(parts)
    // Gets two functions instead of the transport and the tools themselves. They look up the
    // fields when called.
    const timelineActions = new TimelineActions({
      store,
      haltAt: (seconds) => this.transport.haltAt(seconds),
      endTool: () => this.tools.end(),
    })
    this.timelineActions = timelineActions
    this.transportActions = new TransportActions({
      ...parts,
      showMessage: (message) => void needs.snackBarService.showSnackBar(message),
      position: () => needs.transportService.transportPositionStream.value,
      moveTo: (seconds) => this.transport.moveTo(seconds),
    })
    this.projectActions = new ProjectActions(parts)
    this.collaboration = new CollaborationActions(parts)
    // One instance serves both the track actions and the creation of tracks.
    const microphoneAccess = new MicrophoneAccess(needs)
    const copyPasteService = new CopyPasteService(parts)
    // Needs the copy and paste service and the timeline actions, and so has to come after both.
    this.regionActions = new RegionActions({ ...parts, copyPasteService, timelineActions })
    this.trackActions = new TrackActions({ ...parts, microphoneAccess })
    this.trackCreation = new TrackCreationService({ ...parts, microphoneAccess })
  }

  /** Answers how to close the studio. */
  connect(): () => void {
    const { metronomeState } = this.store.get(AudioState)
    // Changes the volume in a copy of the state, so the other metronome settings stay as they
    // were.
    void this.audioController.setMetronomeState(metronomeState.copy({ volume: metronomeVolume }))
    // Each entry is started as the list is built, from top to bottom, and leaves behind the
    // function that ends it.
    const stops = [
      this.engineDevice.connect(),
      this.transport.connect(),
      this.tools.connect(),
      this.editors.onCollapsed(() => void this.store.perform(this.leavingEditor)),
      closeWithSelection(this.store, this.editors),
      followRedoneTakes(this.store),
      this.needs.audioEngineService.getController(SyncController).enter(),
    ]
    const closing = new AbortController()
    // Gets the list itself and not a copy: what starts later adds its stop function where closing
    // will find it.
    void this.beginRest(stops, closing.signal)
    return () => {
      // Has to precede the loop over the stops. `beginRest` checks the signal after each pause and
      // then starts and registers a part without another wait, so nothing can be added once the
      // list has been worked through.
      closing.abort()
      this.needs.exportService.cancelExport()
      // It may offer to undo something that is out of sight.
      this.needs.snackBarService.hideCurrentSnackBar()
      for (const stop of stops) stop()
      void this.store.perform(resetScreens)
    }
  }

  /** Behind the last editor, the inspector of what is selected stands there already. */
  private get leavingEditor(): Command<unknown> {
    // As a getter it judges the selection when an editor has collapsed, not when `connect` ran.
    // With a lost selection there is no inspector to restore, so the editor is just popped.
    const leaving = new PopStudioEditor()
    return hasLostSelection(this.store.rootStateStream.value)
      ? leaving
      : leaving.andThen(restoreInspectorForSelection)
  }

  /** What nobody waits for comes after the first touches. */
  private async beginRest(stops: (() => void)[], closing: AbortSignal): Promise<void> {
    const rest = [
      () => this.recoverTakes(),
      () => this.showPeaks(),
      () => this.collaboration.connect(),
      () => this.guideNewcomers(),
    ]
    for (const begin of rest) {
      // Also before the first entry, so `connect` has returned before any of these begin.
      await breathe()
      if (closing.aborted) return
      const stop = begin()
      // A part may return nothing, and then there is nothing to stop.
      if (stop) stops.push(stop)
    }
  }

  private showPeaks(): () => void {
    const projects = this.store
      .stateStream(ProjectState)
      .subscribe(({ project }) => this.needs.peakDataService.generatePeakDataForProject(project))
    // Ends further requests; one that has already been made is not cancelled here.
    return () => projects.unsubscribe()
  }

  private guideNewcomers(): () => void {
    const { loopOnboardingStateMachine } = this.needs
    void loopOnboardingStateMachine.start()
    return () => loopOnboardingStateMachine.stop()
  }

  /** Also when the page comes back into sight: the one before it may have ended in the midst of a take. */
  private recoverTakes(): () => void {
    const { store, needs } = this
    const report = (error: unknown) => needs.errorReportingService.reportException(error)
    // The call inside is the imported function, not this method. The event also fires when the
    // page is hidden, and then the left side ends the expression without a search. Nobody awaits
    // the result, so failures go to the error report.
    const look = () => document.hidden || recoverTakes({ ...needs, store }).catch(report)
    void look()
    document.addEventListener('visibilitychange', look)
    return () => document.removeEventListener('visibilitychange', look)
  }

  private restOnGrid(...[end, velocity, start]: Parameters<SnapTarget>): number {
    // With snapping off, the scroll ends where it would have anyway.
    if (!this.store.get(StudioState).sheetSnapToGrid) return end
    const { viewport, shown } = this.timeline
    // Worked out anew for each scroll, because the viewport and the tempo may have changed since
    // the last one.
    const interval = snapIntervalInPixels(viewport, shown.project.tempo)
    return gridSnap(interval)(end, velocity, start)
  }
}
