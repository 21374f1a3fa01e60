/*
 * Turns the cues of the onboarding's state machine into hints on an overlay, and for one of them
 * into a modal sheet. Each cue replaces the hint of the one before. A cue is reported back as
 * shown when its hint is dismissed, its time runs out or, for the first loop, the user starts to
 * scroll. The celebration is reported once its sheet has closed. Nothing happens until connect is
 * called, and what it returns undoes it.
 */
import { UserState } from '@quavella/acp/user/UserState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { TrackingService } from '../../app/tracking/TrackingService.ts'
import { CollaboratorState } from '../../song/collaboration/CollaboratorState.ts'
import type {
  LoopOnboardingCue,
  LoopOnboardingStateMachine,
} from '../../song/loop_onboarding/LoopOnboardingStateMachine.ts'
import { DynamicSizeSheet } from '../../ui/modal/Modal.ts'
import { showModal } from '../../ui/modal/showModal.ts'
import { TutorialOverlayEngine } from '../../ui/tutorial_overlay/TutorialOverlayEngine.ts'
import type { Timeline } from '../arranger/timeline/Timeline.ts'
import type { TrackCreationService } from '../studio_session/TrackCreationService.ts'
import { FirstSongCelebrationSheet } from './FirstSongCelebrationSheet.tsx'
import { LoopOnboardingSteps } from './LoopOnboardingSteps.ts'

interface Needs {
  readonly store: BaseStore
  readonly loopOnboardingStateMachine: LoopOnboardingStateMachine
  readonly trackCreation: Pick<TrackCreationService, 'openInstrument' | 'openVoice'>
  readonly trackingService: Pick<TrackingService, 'logEvent'>
  readonly timeline: Pick<Timeline, 'horizontal' | 'tracks'>
  readonly openInvite: () => Promise<void>
}

/** Shows what the onboarding asks for, and tells it what has been seen. */
export class OnboardingHints {
  /**
   * Public because OnboardingOverlay renders it.
   */
  readonly engine = new TutorialOverlayEngine()
  private readonly needs: Needs
  private timer: ReturnType<typeof setTimeout> | undefined
  private isCelebrating = false

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** Answers how to stop. */
  connect(): () => void {
    const { loopOnboardingStateMachine, timeline } = this.needs
    const cues = loopOnboardingStateMachine.cueStream.subscribe((cue) => this.show(cue))
    // The browser takes a finger over that scrolls one of its lists; the timeline scrolls by itself.
    addEventListener('pointercancel', this.endFirstLoop)
    // Only scrolling by hand counts. A start that isn't a drag leaves the hint where it is.
    const stops = [timeline.horizontal, timeline.tracks.scroller].map((scroller) =>
      scroller.onStart(({ isDrag }) => isDrag && this.endFirstLoop()),
    )
    return () => {
      removeEventListener('pointercancel', this.endFirstLoop)
      for (const stop of stops) stop()
      cues.unsubscribe()
      clearTimeout(this.timer)
      this.engine.dismiss()
    }
  }

  /** Whoever goes on looking has seen it. */
  private readonly endFirstLoop = () => this.markShown('firstLoop')

  /** Unless something else is shown by now. */
  private markShown(cue: LoopOnboardingCue): void {
    const { loopOnboardingStateMachine: machine } = this.needs
    // A timer, a dismissal or a scroll can come in after the cue has changed, and must not mark
    // the new one. Scrolling during 'secondLoop', for instance, does nothing here.
    if (machine.cueStream.value === cue) machine.markCueShown(cue)
  }

  private show(cue: LoopOnboardingCue): void {
    // Otherwise a timer from an earlier showing could cut short the same cue when it comes again.
    clearTimeout(this.timer)
    const step = LoopOnboardingSteps[cue]?.()
    const end = () => this.markShown(cue)
    if (step) {
      this.engine.show({ ...step, onTapBarrier: end, onDismiss: end })
      if (step.duration !== undefined) this.timer = setTimeout(end, step.duration)
    } else this.engine.dismiss()
    if (cue === 'celebration') void this.celebrate()
  }

  private async celebrate(): Promise<void> {
    // The cue may come again while the sheet is still open, and must not open a second one.
    if (this.isCelebrating) return
    this.isCelebrating = true
    const { store, trackCreation, openInvite } = this.needs
    // Read once, so the sheet keeps offering the same first button for as long as it is open.
    const root = store.rootStateStream.value
    // Remains so when the sheet closes without one of the shortcuts.
    let chosen = 'dismissed'
    // The sheet calls onDismiss just before this, in the same press. What follows the await below
    // runs only after that press is handled, so the label is set by the time it is logged.
    const choice = (label: string, act: () => Promise<unknown>) => () => {
      chosen = label
      void act()
    }
    await showModal(
      new DynamicSizeSheet((close) => (
        <FirstSongCelebrationSheet
          canInvite={root.get(CollaboratorState).canUserInvite(root.get(UserState).user)}
          onInvite={choice('invite', openInvite)}
          onAddDrums={choice('drums', () => trackCreation.openInstrument('drums'))}
          onAddSynth={choice('synth', () => trackCreation.openInstrument('synth'))}
          onRecordVocals={choice('vocals', () => trackCreation.openVoice())}
          onDismiss={() => close()}
        />
      )),
    )
    this.needs.trackingService.logEvent('Loop onboarding', { action: 'celebration action', label: chosen })
    this.isCelebrating = false
    this.needs.loopOnboardingStateMachine.markCueShown('celebration')
  }
}
