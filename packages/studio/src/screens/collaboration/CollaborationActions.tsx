/*
 * Carries out what is done with the people of a song: finding out who they are, inviting them,
 * sharing a link, and opening the sheets for this. State is read from the store at the moment of
 * use, and the work itself goes to the services in `Needs`. What a user starts runs inside
 * `tellFailure`, so that its failure reaches the snack bar, whereas a failed refresh goes to error
 * reporting. `connect` has to be called for the people to be looked up by themselves, and its
 * answer ends that.
 */
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { SyncState } from '@quavella/acp/sync/SyncState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { User1 } from '@quavella/qv_api_client/users/User1'
import type { ShareService } from '../../app/device/ShareService.ts'
import { t } from '../../i18n/strings.ts'
import type { CollaboratorService } from '../../song/collaboration/CollaboratorService.ts'
import { CollaboratorState, keyOf } from '../../song/collaboration/CollaboratorState.ts'
import type { InviteService } from '../../song/collaboration/InviteService.ts'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'
import { DynamicSizeSheet } from '../../ui/modal/Modal.ts'
import { showModal } from '../../ui/modal/showModal.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import { StoreContext } from '../../ui/store/useSubState.ts'
import { AvatarList } from './AvatarList.tsx'
import { InviteLink } from './InviteLink.tsx'
import { InviteUsers } from './InviteUsers.tsx'

interface Needs {
  readonly store: BaseStore
  readonly collaboratorService: CollaboratorService
  readonly errorReportingService: { reportException(error: unknown): void }
  readonly inviteService: InviteService
  readonly shareService: ShareService
  readonly snackBarService: SnackBarService
}

/** What one does with the people of the open project. */
export class CollaborationActions {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** Finds out who they are, unless the studio has while it opened, and when somebody new comes in. Answers how to stop. */
  connect(): () => void {
    const { store } = this.needs
    // Seeded with those who were loaded already. If there are none, the set is empty, and the
    // first state that comes in causes a refresh whoever is present.
    const known = new Set(store.get(CollaboratorState).collaborators.map(keyOf))
    const present = store.stateStream(SyncState).subscribe(({ presentUserIds }) => {
      if (known.size > 0 && [...presentUserIds].every((id) => known.has(id))) return
      // The ids are noted before the refresh, so each newcomer causes one refresh, even if it
      // fails. With 1 and 2 known, the arrival of 5 refreshes once, and later states with 1, 2 and
      // 5 do nothing. The empty string keeps the set from staying empty where nobody is present,
      // which would refresh on every state.
      for (const id of ['', ...presentUserIds]) known.add(id)
      void this.refresh()
    })
    // Ends the listening only; a refresh that is under way runs to its end.
    return () => present.unsubscribe()
  }

  readonly openInvite = (): Promise<void> =>
    this.show((close) => <InviteUsers onClose={close} onInvite={this.invite} onShareLink={this.shareLink} />)

  readonly openCollaborators = (): Promise<void> => this.show((close) => <AvatarList onClose={close} />)

  private readonly invite = (user: User1): Promise<boolean> =>
    tellFailure(this.needs.snackBarService, async () => {
      await this.needs.inviteService.inviteUser(this.project.id, user)
      // `refresh` catches its own errors, so an invite that went out is not told as failed when
      // merely the new list could not be had.
      await this.refresh()
    })

  private readonly shareLink = (): Promise<boolean> =>
    tellFailure(this.needs.snackBarService, async () => {
      const { inviteService, shareService, snackBarService } = this.needs
      const link = await inviteService.publicInvite(this.project.id)
      if (!link) return
      const sharing = await shareService.shareUri(link)
      // Not awaited, so the press on the row is over while the sheet with the link is still open.
      // An answer other than 'refused' or 'copied' needs no further word.
      if (sharing === 'refused') void this.show((close) => <InviteLink link={link} onClose={close} />)
      if (sharing === 'copied')
        // Below the people whom one can invite besides.
        await snackBarService.showSnackBar(t.collaborator.linkCopied, {
          duration: 4000,
          bottomMargin: 12,
        })
    })

  /**
   * Read anew at each use, so an action concerns the project that is open at that moment.
   */
  private get project() {
    return this.needs.store.get(ProjectState).project
  }

  private async refresh(): Promise<void> {
    const { collaboratorService, errorReportingService } = this.needs
    try {
      await collaboratorService.refreshCollaborators(this.project)
    } catch (error) {
      errorReportingService.reportException(error)
    }
  }

  /**
   * `ModalHost` draws the sheets and may stand outside the studio's `StoreContext`, so the store
   * is handed to each sheet here. Without it, `useSubState` in the lists would lack the store of
   * this song.
   */
  private show(content: ConstructorParameters<typeof DynamicSizeSheet<void>>[0]): Promise<void> {
    const { store } = this.needs
    return showModal(
      new DynamicSizeSheet<void>((close) => <StoreContext value={store}>{content(close)}</StoreContext>),
    )
  }
}
