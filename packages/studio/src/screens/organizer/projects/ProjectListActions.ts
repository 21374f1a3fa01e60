/*
 * Carries out what a user does with the entries of a project list, for the list described by a
 * ListPlace. Actions that change something go through change, which does the work, refreshes the
 * list and tells a failure. Those that end in the studio go through openStudio, which stops
 * playback and then looks whether the list is still shown. Deleting first makes sure that work in
 * somebody else's song has been sent.
 */
import { UserState } from '@quavella/acp/user/UserState'
import type { BaseStore } from '@quavella/freedux/Store'
import { AccessDeniedException, NotFoundException } from '@quavella/qapirequest/ApiException'
import { t } from '../../../i18n/strings.ts'
import type { Named } from '../../../services/Services.ts'
import type { Invite } from '../../../song/collaboration/InviteService.ts'
import { isNewcomer } from '../../../song/loop_onboarding/isNewcomer.ts'
import type { FolderSearchSkeleton, ProjectSearchSkeleton } from '../../../song/projects/FoldersState.ts'
import { renameFolder, renameProject } from '../../../song/projects/namePrompts.tsx'
import { sendFirst } from '../../../song/saving/sendFirst.tsx'
import { UnsentWork } from '../../../song/saving/UnsentWork.ts'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import type { Navigator } from '../../../ui/router/useRouter.ts'
import { answerInvite } from '../invites/answerInvite.ts'
import { askAboutDiscussions, askAboutInvite, confirmDelete } from './questions.tsx'

export type ProjectListActionNeeds = Named<
  | 'AudioEngineService'
  | 'DeviceService'
  | 'DiscussionService'
  | 'ErrorReportingService'
  | 'ExportService'
  | 'FoldersApi'
  | 'InviteService'
  | 'LoopOnboardingStateMachine'
  | 'PlaylistPlaybackService'
  | 'Preferences'
  | 'ProjectApi'
  | 'ProjectListService'
  | 'SnackBarService'
  | 'TrackingService'
>

/** The list from which they are done. */
export interface ListPlace {
  readonly push: Navigator['push']
  /**
   * Undefined for the list of all songs. New projects are created in this folder.
   */
  readonly folderId: number | undefined
  readonly refresh: () => Promise<void>
  /** Not once the user has gone elsewhere. */
  readonly isShown: () => boolean
}

/**
 * Turns the two errors that mean the project is out of reach into undefined and throws any other,
 * so that being offline, for instance, isn't taken for a project that is gone.
 */
function noneIfGone(error: unknown): undefined {
  if (!(error instanceof NotFoundException || error instanceof AccessDeniedException)) throw error
}

/** What one does with the projects, folders and invites of a list. Whatever changes them, the list is asked for anew. */
export class ProjectListActions {
  private readonly services: ProjectListActionNeeds
  private readonly place: ListPlace

  constructor(services: ProjectListActionNeeds, place: ListPlace) {
    this.services = services
    this.place = place
  }

  /**
   * Looks at isShown only after playback has stopped, since the user may leave in the meantime and
   * shouldn't be pulled into the studio then.
   */
  readonly openStudio = async (projectId: string): Promise<void> => {
    await this.services.playlistPlaybackService.stopPlayback()
    if (this.place.isShown()) await this.goToStudio(projectId)
  }

  /** What was paused can go on later. */
  readonly goToStudio = async (projectId: string): Promise<void> => {
    await this.place.push('/studio', { projectId })
    // Waits for the push to resolve, so the list isn't asked for anew before that.
    await this.place.refresh()
  }

  /**
   * Answers false after a failure, which has then been told already.
   */
  readonly create = (): Promise<boolean> =>
    tellFailure(this.services.snackBarService, async () => {
      const { loopOnboardingStateMachine, projectListService, trackingService } = this.services
      // Has to come before the project is created, so that isNewcomer judges the state without it.
      loopOnboardingStateMachine.registerProjectCreated(isNewcomer(this.store.rootStateStream.value))
      const id = await projectListService.createProject(undefined, this.place.folderId)
      trackingService.logEvent('New project')
      // If the user has left by now, the project exists but isn't opened, and the answer is still
      // true.
      await this.openStudio(id)
    })

  /** Asks first if there is something in the project that the studio doesn't show. */
  readonly open = async ({ id }: ProjectSearchSkeleton): Promise<void> => {
    const hasDiscussions = await this.hasDiscussions(id)
    // The order matters: whoever has left the list must not be asked about discussions. Without
    // discussions there is no question at all.
    if (!this.place.isShown() || (hasDiscussions && !(await askAboutDiscussions()))) return
    await this.openStudio(id)
  }

  readonly export = ({ id }: ProjectSearchSkeleton): void =>
    void this.services.exportService.showExportSheet(id)

  /**
   * The prompt gets the boolean from change. On false it stays open with what was typed, so the
   * user can try again.
   */
  readonly rename = ({ id, title }: ProjectSearchSkeleton): void =>
    void renameProject(title, this.isTablet, (name) =>
      this.change(() => this.services.projectListService.renameFromOutside(id, name)),
    )

  readonly delete = ({ id, title }: ProjectSearchSkeleton): void =>
    void confirmDelete(title, () =>
      this.change(async () => {
        // A false from mayLeave isn't a failure: nothing is deleted, but change still refreshes,
        // which also removes a project that was already gone.
        if (await this.mayLeave(id)) await this.services.projectListService.deleteProject(id)
      }),
    )

  readonly renameFolder = ({ id, name }: FolderSearchSkeleton): void =>
    void renameFolder(name, this.isTablet, (next) =>
      this.change(() => this.services.foldersApi.updateFolder1(id, { name: next })),
    )

  /**
   * Both handlers are arrow functions in fields, so they keep their this when passed on bare.
   */
  readonly answer = (invite: Invite): void => void askAboutInvite(invite, this.accept, this.decline)

  private get store(): BaseStore {
    return this.services.audioEngineService.store
  }

  private get isTablet(): boolean {
    return this.services.deviceService.isTablet
  }

  /**
   * Work and refresh share one tellFailure, so the answer is true only when both went through. The
   * refresh is skipped when the work fails.
   */
  private change(work: () => Promise<unknown>): Promise<boolean> {
    return tellFailure(this.services.snackBarService, async () => {
      await work()
      await this.place.refresh()
    })
  }

  /**
   * Others keep a song that is theirs, and are to have all that the user has done in it. One that was deleted or left on
   * another device needs nothing more.
   */
  private async mayLeave(projectId: string): Promise<boolean> {
    // Used twice: here to learn who owns the project, and by sendFirst to find out whether the
    // service can be reached.
    const askForProject = () => this.services.projectApi.getProject1(projectId, 'my')
    const project = await askForProject().catch(noneIfGone)
    if (!project) return false
    // The user's own project can be deleted at once, as nobody else keeps it.
    if (project.owner?.id === this.store.get(UserState).user?.id) return true
    // For somebody else's song, the deletion depends on what sendFirst answers, and the user may
    // choose to go on anyway.
    return sendFirst(new UnsentWork(this.services, projectId), {
      reachService: askForProject,
      message: t.organizer.deleteUnsavedMessage,
      goOnAnyway: t.organizer.deleteAnyway,
    })
  }

  /**
   * A failure is reported but not told, and counts as no discussions: a question that couldn't be
   * answered shouldn't keep the song from opening.
   */
  private async hasDiscussions(projectId: string): Promise<boolean> {
    const { discussionService, errorReportingService } = this.services
    try {
      return await discussionService.projectHasRegionDiscussions(projectId)
    } catch (error) {
      errorReportingService.reportException(error)
      return false
    }
  }

  /**
   * Opens the song only after a success. The failure has been told by answerInvite, so neither
   * branch shows a message.
   */
  private readonly accept = async (invite: Invite): Promise<void> => {
    if (await answerInvite(this.services, invite, true)) await this.openStudio(invite.project.id)
    // It may have been answered on another device.
    else await this.place.refresh()
  }

  /**
   * Ignores the result, because the list needs a refresh whether the invite was declined now or
   * answered before.
   */
  private readonly decline = async (invite: Invite): Promise<void> => {
    await answerInvite(this.services, invite, false)
    await this.place.refresh()
  }
}
