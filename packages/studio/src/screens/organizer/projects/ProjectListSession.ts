import type { FolderSortMode } from '@quavella/qv_api_client/contract/projects'
import type { FolderDto } from '@quavella/qv_api_client/projects/FoldersApi'
import { BehaviorSubject, combineLatest } from 'rxjs'
import { t } from '../../../i18n/strings.ts'
import type { Invite } from '../../../song/collaboration/InviteService.ts'
import {
  type FolderSearchSkeleton,
  FoldersState,
  type ProjectSearchSkeleton,
} from '../../../song/projects/FoldersState.ts'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { ListPlayback } from '../../player/ListPlayback.ts'
import type { QuickRecordingNeeds } from '../../quick_recording/QuickRecordingSession.ts'
import type { ListPlayerNeeds } from './ListPlayer.tsx'
import { type ListPlace, type ProjectListActionNeeds, ProjectListActions } from './ProjectListActions.ts'
import { byLastUpdate, groupProjectsByAge, inOrderOf, type ProjectGroup, sortModeOf } from './projectOrder.ts'

export type ProjectListNeeds = ProjectListActionNeeds & ListPlayerNeeds & QuickRecordingNeeds

interface ProjectList {
  /** In lower case; empty when nobody searches. */
  readonly query: string
  /** Those that show in the list; a notification leads to all of them. */
  readonly invites: readonly Invite[]
  /** None for the user's own folder, or until the service has told of another one. */
  readonly folder: FolderDto | undefined
  /** How often the list was asked for anew. */
  readonly refreshes: number
  /** Of the latest try. */
  readonly failure: unknown
}

interface Found {
  readonly folders: readonly FolderSearchSkeleton[]
  readonly groups: readonly ProjectGroup[]
}

const mostInvites = 5
/** In pixels, from the bottom of the screen: a message stands clear of the buttons over the list, and of the bar below. */
const aboveButtons = 144

/** The projects of one folder: as a list that can be searched, ordered, and listened to. */
export class ProjectListSession {
  readonly list = new BehaviorSubject<ProjectList>({
    query: '',
    invites: [],
    folder: undefined,
    refreshes: 0,
    failure: undefined,
  })
  readonly actions: ProjectListActions
  readonly playback: ListPlayback
  private readonly services: ProjectListNeeds
  private readonly folderId: number | undefined

  constructor(services: ProjectListNeeds, place: Omit<ListPlace, 'refresh'>) {
    this.services = services
    this.folderId = place.folderId
    this.actions = new ProjectListActions(services, { ...place, refresh: this.refresh })
    this.playback = new ListPlayback(services, services.audioEngineService.store)
  }

  /** Answers how to stop. */
  connect(): () => void {
    const folders = this.services.audioEngineService.store.stateStream(FoldersState)
    const stopPlayback = this.playback.connect()
    const contents = combineLatest([folders, this.list]).subscribe(([state, list]) => {
      if (state.isLoaded) this.playback.show(this.projectsIn(state, list).map(({ id }) => id))
    })
    void this.refresh()
    return () => {
      contents.unsubscribe()
      stopPlayback()
    }
  }

  /** Tells the user when that fails. */
  readonly refresh = async (): Promise<void> => {
    const { audioEngineService, errorReportingService, snackBarService } = this.services
    await this.load()
    const { failure } = this.list.value
    // Where there is no list yet, the page that stands for it tells.
    if (!failure || !audioEngineService.store.get(FoldersState).isLoaded) return
    errorReportingService.reportException(failure, "Couldn't fetch projects")
    const message = { bottomMargin: aboveButtons, duration: 3000 }
    void snackBarService.showSnackBar(t.organizer.fetchProjectsError, message)
  }

  readonly load = async (): Promise<void> => {
    const { inviteService, projectListService } = this.services
    try {
      const [invites] = await Promise.all([
        this.isHome ? inviteService.getInvites() : [],
        projectListService.refreshFolderSearchSkeletons(),
        this.refreshFolder(),
      ])
      const refreshes = this.list.value.refreshes + 1
      this.change({ invites: invites.slice(0, mostInvites), refreshes, failure: undefined })
    } catch (failure) {
      this.change({ failure })
    }
  }

  search(query = ''): void {
    this.change({ query })
  }

  async sort(sortMode: FolderSortMode): Promise<void> {
    const { foldersApi, projectListService, snackBarService } = this.services
    const { folderId } = this
    if (folderId === undefined) return
    await tellFailure(snackBarService, async () => {
      this.change({ folder: await foldersApi.updateFolder1(folderId, { sortMode }) })
      await projectListService.refreshFolderSearchSkeletons()
    })
  }

  /** What the user searches, or all that there is. */
  find(state: FoldersState, list: ProjectList): Found {
    const matches = (text: string) => text.toLowerCase().includes(list.query)
    const folders = this.isHome ? state.foldersExceptDefault.filter(({ name }) => matches(name)) : []
    const projects = this.projectsIn(state, list).filter(({ title }) => matches(title))
    // Other orders have nothing to do with age.
    const hasAges = this.isHome || ['newest', 'oldest'].includes(sortModeOf(list.folder))
    const groups = hasAges ? groupProjectsByAge(projects) : [{ label: '', projects }]
    return {
      folders: folders.toReversed(),
      groups: groups.filter((group) => group.projects.length > 0),
    }
  }

  private get isHome(): boolean {
    return this.folderId === undefined
  }

  /** All of the folder, in its order. Whoever searches at home looks into all folders. */
  private projectsIn(state: FoldersState, { folder, query }: ProjectList): readonly ProjectSearchSkeleton[] {
    if (this.isHome && query) return byLastUpdate(state.folders.flatMap(({ projects }) => projects))
    const projects = state.getFolder(this.folderId)?.projects ?? []
    return this.isHome ? byLastUpdate(projects) : inOrderOf(folder?.projectIds ?? [], projects)
  }

  private async refreshFolder(): Promise<void> {
    const { folderId, services } = this
    if (folderId !== undefined) this.change({ folder: await services.foldersApi.getFolder1(folderId) })
  }

  private change(changes: Partial<ProjectList>): void {
    this.list.next({ ...this.list.value, ...changes })
  }
}
