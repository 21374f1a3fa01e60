import type { LoopOnboardingCue } from './LoopOnboardingStateMachine.ts'
import type { OnboardingSnapshot } from './OnboardingSnapshot.ts'

/** In milliseconds: how long somebody listens before they are told how to add, and rests before the next loop. */
const [dwell, rest] = [2500, 2000]
/** Whoever hears more loops than that and adds none gets another hint. */
const loopsBeforeHint = 2

interface Cues {
  readonly currentCue: () => LoopOnboardingCue
  /** Does nothing for a cue that has been shown before. */
  readonly show: (cue: LoopOnboardingCue) => void
  readonly markShown: (cue: LoopOnboardingCue) => void
}

/** Gives hints to whoever looks for their first loops, by what changes from one look at the song to the next. */
export class LoopHints {
  private readonly cues: Cues
  private before: OnboardingSnapshot | undefined
  private dwellTimer: ReturnType<typeof setTimeout> | undefined
  private secondLoopTimer: ReturnType<typeof setTimeout> | undefined
  private lastPreviewedId: string | undefined
  /** Since the last loop was added. */
  private readonly previewedIds = new Set<string>()
  /** Since the browser was opened. */
  private loopsAdded = 0
  private hasAddedLoops = false

  constructor(cues: Cues) {
    this.cues = cues
  }

  follow(now: OnboardingSnapshot): void {
    const { before = now, cues } = this
    this.before = now
    if (now.isLoopBrowserOpen && cues.currentCue() === 'start') cues.markShown('start')
    const hasClosed = before.isLoopBrowserOpen && !now.isLoopBrowserOpen
    if (cues.currentCue() === 'fallback' && (now.hasSelectedTags || hasClosed)) cues.markShown('fallback')
    this.followPreview(now.previewingLoopId)
    for (const id of now.trackIds) {
      if (before.trackIds.includes(id)) continue
      if (now.isLoopBrowserOpen) this.countLoop()
      else this.forgetLoops()
    }
    if (now.isLoopBrowserOpen && !before.isLoopBrowserOpen) this.forgetLoops()
    if (hasClosed && this.loopsAdded > 1 && now.trackIds.length > 1) {
      clearTimeout(this.secondLoopTimer)
      cues.show('celebration')
    }
  }

  dispose(): void {
    clearTimeout(this.dwellTimer)
    clearTimeout(this.secondLoopTimer)
  }

  private followPreview(id: string | undefined): void {
    if (id !== this.lastPreviewedId) clearTimeout(this.dwellTimer)
    if (id === undefined) return
    if (id !== this.lastPreviewedId) {
      this.lastPreviewedId = id
      this.dwellTimer = setTimeout(() => {
        if (!this.hasAddedLoops) this.cues.show('firstLoop')
      }, dwell)
    }
    if (this.previewedIds.has(id)) return
    this.previewedIds.add(id)
    if (this.previewedIds.size > loopsBeforeHint) this.cues.show('fallback')
  }

  private countLoop(): void {
    const { cues } = this
    this.previewedIds.clear()
    this.hasAddedLoops = true
    const cue = cues.currentCue()
    if (cue === 'firstLoop' || cue === 'fallback') cues.markShown(cue)
    clearTimeout(this.secondLoopTimer)
    this.loopsAdded++
    if (this.loopsAdded === 1) this.secondLoopTimer = setTimeout(() => cues.show('secondLoop'), rest)
  }

  private forgetLoops(): void {
    clearTimeout(this.secondLoopTimer)
    this.loopsAdded = 0
  }
}
