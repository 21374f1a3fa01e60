import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import { UserState } from '@quavella/acp/user/UserState'
import type { BaseStore } from '@quavella/freedux/Store'
import { BehaviorSubject, distinctUntilChanged, map } from 'rxjs'
import type { ExperimentationService } from '../../app/experimentation/ExperimentationService.ts'
import type { TrackingService } from '../../app/tracking/TrackingService.ts'
import { LoopHints } from './LoopHints.ts'
import { OnboardingSnapshot } from './OnboardingSnapshot.ts'

/** What a newcomer is shown at the moment. */
export type LoopOnboardingCue = 'none' | 'start' | 'firstLoop' | 'secondLoop' | 'fallback' | 'celebration'

interface Needs {
  readonly audioEngineService: { readonly store: BaseStore }
  readonly experimentationService: Pick<ExperimentationService, 'getBool'>
  readonly preferences: StorageApi<string>
  readonly trackingService: Pick<TrackingService, 'logEvent'>
}

/** Leads somebody who makes a first song to loops, once. Whoever goes another way is left alone. */
export class LoopOnboardingStateMachine {
  readonly cueStream = new BehaviorSubject<LoopOnboardingCue>('none')
  private readonly needs: Needs
  private readonly shownCues = new Set<LoopOnboardingCue>()
  /** Who has just created a first project. */
  private newcomerId: number | undefined
  private stopFollowing: (() => void) | undefined

  constructor(needs: Needs) {
    this.needs = needs
  }

  registerProjectCreated(isFirst: boolean): void {
    this.newcomerId = isFirst ? this.userId : undefined
  }

  async start(): Promise<void> {
    if (this.stopFollowing) return
    let isStopped = false
    this.stopFollowing = () => {
      isStopped = true
    }
    if (!(await this.isOnboardingActive()) || isStopped || !(await this.markFlowStarted()) || isStopped)
      return
    this.emit('start')
    this.stopFollowing = this.follow()
  }

  stop(): void {
    this.stopFollowing?.()
    this.stopFollowing = undefined
    this.emit('none')
  }

  /** It never comes back. */
  markCueShown(cue: LoopOnboardingCue): void {
    this.recordShown(cue)
    if (cue === this.cueStream.value) this.emit('none')
  }

  private get userId(): number | undefined {
    return this.needs.audioEngineService.store.get(UserState).user?.id
  }

  private get flowStartedKey(): StorageKey {
    return new StorageKey(`loopOnboarding.${this.userId}.flowStarted`)
  }

  private async isOnboardingActive(): Promise<boolean> {
    const { experimentationService, preferences } = this.needs
    if (this.newcomerId === undefined || this.newcomerId !== this.userId) return false
    if ((await preferences.read(this.flowStartedKey)) === 'true') return false
    return experimentationService.getBool('mobile-studio-loop-onboarding.enabled')
  }

  /** Without it the hints would come with every visit. */
  private markFlowStarted(): Promise<boolean> {
    return this.needs.preferences.write(this.flowStartedKey, 'true').then(
      () => true,
      () => false,
    )
  }

  private follow(): () => void {
    const loopHints = new LoopHints({
      currentCue: () => this.cueStream.value,
      show: (cue) => {
        if (!this.shownCues.has(cue)) this.emit(cue)
      },
      markShown: (cue) => this.markCueShown(cue),
    })
    const snapshots = this.needs.audioEngineService.store.rootStateStream.pipe(
      map((root) => OnboardingSnapshot.of(root)),
      distinctUntilChanged((a, b) => a.equals(b)),
    )
    const subscription = snapshots.subscribe((snapshot) => loopHints.follow(snapshot))
    return () => {
      subscription.unsubscribe()
      loopHints.dispose()
    }
  }

  private emit(cue: LoopOnboardingCue): void {
    const current = this.cueStream.value
    if (cue === current) return
    if (cue !== 'none') this.recordShown(current)
    this.cueStream.next(cue)
    if (cue !== 'none') this.log('step started', cue)
  }

  private recordShown(cue: LoopOnboardingCue): void {
    if (cue === 'none') return
    this.log('step finished', cue)
    this.shownCues.add(cue)
  }

  private log(action: string, label: string): void {
    this.needs.trackingService.logEvent('Loop onboarding', { action, label })
  }
}
