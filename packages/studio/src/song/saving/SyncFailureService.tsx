import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { isLeft, type SaveFailure, SetSaveFailure, SyncState } from '@quavella/acp/sync/SyncState'
import { UserState } from '@quavella/acp/user/UserState'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import { Sequencer } from '@quavella/qutils/Sequencer'
import type { ReactNode } from 'react'
import {
  BehaviorSubject,
  debounce,
  debounceTime,
  distinctUntilChanged,
  filter,
  first,
  map,
  NEVER,
  type Observable,
  pairwise,
  take,
  takeUntil,
  timer,
} from 'rxjs'
import type { SessionCookies } from '../../app/client/SessionCookies.ts'
import { t } from '../../i18n/strings.ts'
import { AsyncTextButton } from '../../ui/controls/AsyncTextButton.tsx'
import { Button } from '../../ui/controls/Button.tsx'
import { CtaDialog } from '../../ui/modal/Modal.ts'
import { afterModals, showModal } from '../../ui/modal/showModal.ts'
import type { Router } from '../../ui/router/Router.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import { findRemoval, isBack } from '../collaboration/removals.ts'
import { tellOfReturn } from '../collaboration/returns.ts'
import type { TakeKeeper } from '../recording/TakeKeeper.ts'
import type { LifecycleService } from './LifecycleService.ts'

interface Needs {
  readonly sessionCookies: SessionCookies
  readonly lifecycleService: Pick<LifecycleService, 'isAnythingAtRisk'>
  readonly store: BaseStore
  readonly router: Pick<Router, 'go'>
  readonly snackBarService: Pick<SnackBarService, 'hideCurrentSnackBar' | 'showSnackBar'>
  readonly takeKeeper: Pick<TakeKeeper, 'hasTakes'>
}

/** In milliseconds. A short break in the connection is nobody's concern. */
const unnoticedBreak = 3000
/** How long a message stays, in milliseconds. */
const duration = 5000
/** In pixels, from the bottom of the screen: clear of the controls that an editor leaves free when it goes. */
const aboveControls = 136

/** Tells the user, wherever they are, that edits are not saved, or that others have taken away what they were at. */
export class SyncFailureService {
  private readonly needs: Needs
  /** One after the other, each until the user has read it. */
  private readonly notices = new Sequencer()
  /** Whether the user has heard that edits wait, and hasn't lost any of them to others since. */
  private isWaitingTold = false
  /** How many messages the user has still to read of others who have changed what they were at. */
  private readonly unread = new BehaviorSubject(0)

  constructor(needs: Needs) {
    this.needs = needs
  }

  start(): void {
    const { store } = this.needs
    store.stateStream(SyncState).subscribe(() => void this.notices.run(() => this.tell()))
    this.followSaving()
    this.followConnection()
    store.rootStateStream.pipe(pairwise()).subscribe((change) => {
      this.tellOfRemoval(...change)
      const message = tellOfReturn(...change)
      if (message) void this.mentionOthers(message)
    })
  }

  private followSaving(): void {
    const states = this.needs.store.stateStream(SyncState)
    states
      .pipe(
        map(({ saveFailure }) => saveFailure?.edits),
        distinctUntilChanged(),
        debounce((edits) => timer(edits === undefined || edits === 'waiting' ? unnoticedBreak : 0)),
        distinctUntilChanged(),
      )
      .subscribe((edits) => {
        const isStill = () => states.value.saveFailure?.edits === edits
        if (edits === 'waiting') return this.whenRead(() => isStill() && this.tellOfWaiting())
        if (!edits && this.isWaitingTold)
          this.whenRead(() => isStill() && this.mention(t.common.changesSaved))
        this.isWaitingTold = false
      })
  }

  /** Who works alone misses nothing. */
  private followConnection(): void {
    const states = this.needs.store.stateStream(SyncState)
    states
      .pipe(
        map(({ isCutOff, presentUserIds }) => isCutOff && this.hasOthers(presentUserIds)),
        distinctUntilChanged(),
        debounceTime(unnoticedBreak),
        filter((isMissed) => isMissed),
      )
      .subscribe(() => this.whenRead(() => states.value.isCutOff && this.mention(t.collaborator.cutOff)))
  }

  private hasOthers(userIds: ReadonlySet<string>): boolean {
    const own = String(this.needs.store.get(UserState).user?.id)
    return [...userIds].some((id) => id !== own)
  }

  private tellOfRemoval(before: RootState, after: RootState): void {
    const removal = findRemoval(before, after)
    if (!removal) return
    this.isWaitingTold = false
    const isUndone = this.needs.store.stateStream(ProjectState).pipe(
      // With the user's notes it comes back a moment later, and that has to be understood.
      filter(({ project }) => !removal.keepsNotes && isBack(removal, project)),
      take(1),
    )
    // An editor stays open on a part.
    const options = removal.parts.length > 0 ? {} : { bottomMargin: aboveControls }
    void this.mentionOthers(removal.message, options, isUndone)
  }

  private async mentionOthers(...message: Parameters<SyncFailureService['mention']>): Promise<void> {
    this.unread.next(this.unread.value + 1)
    await this.mention(...message)
    this.unread.next(this.unread.value - 1)
  }

  /** The connection matters less than what others have done, and may be back when the user has read that. */
  private whenRead(tell: () => unknown): void {
    this.unread.pipe(first((count) => count === 0)).subscribe(tell)
  }

  /** Edits wait for the network, or for the user who has made them. */
  private tellOfWaiting(): void {
    this.isWaitingTold = true
    const { lifecycleService, sessionCookies, store } = this.needs
    const { changesAtRisk, changesLoggedOut, changesOfOther, changesWaiting } = t.common
    const { userId } = sessionCookies
    if (lifecycleService.isAnythingAtRisk) this.mention(changesAtRisk)
    else if (userId === undefined)
      this.mention(changesLoggedOut, { duration: 10_000, trailing: this.logInButton() })
    else if (userId !== `${store.get(UserState).user?.id}`) this.mention(changesOfOther)
    else this.mention(changesWaiting)
  }

  private logInButton(): ReactNode {
    const logIn = () => {
      this.needs.snackBarService.hideCurrentSnackBar()
      return this.needs.router.go('/')
    }
    return <AsyncTextButton onPress={logIn}>{t.user.login.logIn}</AsyncTextButton>
  }

  /**
   * Nothing of this comes from a modal, so it must not cover what the user is about to press there. It goes as soon as
   * it `isOver`. Done when it has gone.
   */
  private mention(
    message: string,
    options: Parameters<SnackBarService['showSnackBar']>[1] = {},
    isOver: Observable<unknown> = NEVER,
  ): Promise<void> {
    return new Promise((resolve) => {
      afterModals(async () => {
        const hide = await this.needs.snackBarService.showSnackBar(message, { duration, ...options })
        isOver.pipe(takeUntil(timer(duration))).subscribe({ next: hide, complete: resolve })
      })
    })
  }

  private async tell(): Promise<void> {
    const { store, router } = this.needs
    const states = store.stateStream(SyncState)
    const { saveFailure } = states.value
    if (!saveFailure || saveFailure.edits === 'waiting') return
    const isGone = saveFailure.edits === 'dropped'
    await showNotice(isGone ? await this.findLoss(saveFailure) : t.common.changeRefused)
    // It has been closed, so there is nothing left to see of it.
    if (isGone && states.value.loadFailure?.projectId === saveFailure.projectId) await router.go('/')
    // There may be a newer one.
    if (states.value.saveFailure === saveFailure) await store.perform(new SetSaveFailure(undefined))
  }

  /** What was sung there waits to become a song of its own. */
  private async findLoss(failure: SaveFailure): Promise<string> {
    const hasTakes = await this.needs.takeKeeper.hasTakes(failure.projectId).catch(() => false)
    const loss = isLeft(failure) ? t.common.projectLeft : t.common.projectDeleted
    return hasTakes ? `${loss} ${t.common.takeKept}` : loss
  }
}

/** Done when the user has read it. A page that comes on screen closes it, and then it opens anew. */
async function showNotice(message: string): Promise<void> {
  const notice = new CtaDialog<'read'>({
    title: message,
    content: () => undefined,
    actions: (close) => (
      <Button primary onPress={() => close('read')}>
        {t.organizer.ok}
      </Button>
    ),
  })
  while (!(await showModal(notice, { isPersistent: true })));
}
