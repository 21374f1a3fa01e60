import { LoadProject, SetProjectTitle } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { migrateProject } from '@quavella/acp/project_management/stored/migrateProject'
import { ResourceController } from '@quavella/acp/resources/ResourceSlice'
import { SyncController } from '@quavella/acp/sync/SyncSlice'
import { UserState } from '@quavella/acp/user/UserState'
import { CombinedMarshaller } from '@quavella/freedux/CombinedMarshaller'
import { JournalEntry, Originator } from '@quavella/freedux/JournalEntry'
import { Project } from '@quavella/qproject/project/Project'
import type { JsonObject } from '@quavella/qutils/json'
import { ignored } from '@quavella/qutils/promises'
import { Sequencer } from '@quavella/qutils/Sequencer'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import type { DefaultJournalApi } from '@quavella/qv_api_client/journals/DefaultJournalApi'
import type { DefaultSnapshotApi } from '@quavella/qv_api_client/journals/DefaultSnapshotApi'
import { JournalEntrySerializer } from '@quavella/qv_api_client/journals/JournalEntrySerializer'
import type { FoldersApi } from '@quavella/qv_api_client/projects/FoldersApi'
import type { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'
import { t } from '../../i18n/strings.ts'
import type { AudioEngineService } from '../audio_engine/AudioEngineService.ts'
import type { TakeKeeper } from '../recording/TakeKeeper.ts'
import { AppProjectDataDeserializer } from './AppProjectDataDeserializer.ts'
import { AddProject, FoldersState, SetFolderSearchSkeletons } from './FoldersState.ts'
import type { ProjectClient } from './ProjectClient.ts'
import type { SongPictureService } from './SongPictureService.ts'

/** What the row of a project shows besides its title. */
export interface ProjectListItemData {
  readonly coverPhotoIconUrl: string | undefined
  /** In seconds. */
  readonly mixDuration: number | undefined
  readonly mixStatus: string
  /** There is something to hear, but a newer mix is on its way. */
  readonly isMixOutdated?: boolean | undefined
  readonly project: Project
  /** The number of the last edit in it; none while the service still has to take in later ones. */
  readonly version?: number | undefined
}

/** Whether the service has mixed the song as it is, so that asking again tells nothing new. */
export const isMixed = ({ mixStatus, isMixOutdated = false }: ProjectListItemData): boolean =>
  !isMixOutdated && (mixStatus === 'ready' || mixStatus === 'archived')

const titles = new JournalEntrySerializer(new CombinedMarshaller([SetProjectTitle.marshaller]))

/** In milliseconds, for the first list. */
const firstListTimeout = 500

interface Needs {
  readonly audioEngineService: Pick<AudioEngineService, 'store' | 'getController'>
  readonly defaultJournalApi: Pick<DefaultJournalApi, 'getMaxSequenceNumber' | 'saveJournalEntries'>
  readonly defaultSnapshotApi: Pick<
    DefaultSnapshotApi,
    'getLatestSnapshotData' | 'saveSnapshotInfoForLatestVersion'
  >
  readonly foldersApi: Pick<FoldersApi, 'getFolderSearchSkeleton1' | 'moveProject1'>
  readonly projectApi: Pick<ProjectApi, 'getProject1'>
  readonly projectClient: ProjectClient
  readonly songPictureService: Pick<SongPictureService, 'keepOnly'>
  readonly takeKeeper: Pick<TakeKeeper, 'recover'>
}

type Folders = ReturnType<FoldersApi['getFolderSearchSkeleton1']>

/** The user's projects as lists show them. */
export class ProjectListService {
  private readonly needs: Needs
  /** As of the last refresh. What was asked for before it belongs to another map. */
  private items = new Map<string, ProjectListItemData>()
  /** One after the other, so that the latest list comes last. */
  private readonly refreshes = new Sequencer()

  constructor(needs: Needs) {
    this.needs = needs
  }

  /** What is known of the project already. */
  getKnownItemData(projectId: string): ProjectListItemData | undefined {
    return this.items.get(projectId)
  }

  async fetchProjectListItemData(projectId: string): Promise<ProjectListItemData> {
    const { items } = this
    const known = items.get(projectId)
    if (known && isMixed(known)) return known
    const { defaultJournalApi, defaultSnapshotApi, projectApi } = this.needs
    const newest = (await defaultJournalApi.getMaxSequenceNumber(projectId)) ?? 1
    const [snapshot, answer] = await Promise.all([
      defaultSnapshotApi.getLatestSnapshotData(projectId, newest),
      projectApi.getProject1(projectId, 'my'),
    ])
    const { title = '', coverPhotoIconUrl, mixDuration, mixStatus = '', isMixOutdated } = answer
    const project = readProject(Project.empty.copy({ id: projectId, title }), snapshot?.data)
    const version = snapshot?.sequenceNo === newest ? newest : undefined
    const item = { coverPhotoIconUrl, mixDuration, mixStatus, isMixOutdated, project, version }
    items.set(projectId, item)
    return item
  }

  /** Done when there is a list to show, or when it takes long. The service may have been asked for it already. */
  async awaitList(asked?: Folders): Promise<void> {
    const { store } = this.needs.audioEngineService
    if (store.get(FoldersState).isLoaded) return
    const isLate = new Promise((resolve) => setTimeout(resolve, firstListTimeout))
    await Promise.race([ignored(this.refreshFolderSearchSkeletons(asked)), isLate])
  }

  /** Asks the service anew, also for what rows show. */
  refreshFolderSearchSkeletons(asked?: Folders): Promise<void> {
    this.items = new Map()
    return this.refreshes.run(async () => {
      const { audioEngineService, foldersApi, songPictureService } = this.needs
      const folders = await (asked ?? foldersApi.getFolderSearchSkeleton1())
      await audioEngineService.store.perform(new SetFolderSearchSkeletons(folders))
      const projectIds = folders.flatMap(({ projects }) => projects.map(({ id }) => id))
      songPictureService.keepOnly(projectIds)
      void ignored(audioEngineService.getController(ResourceController).keepFilesOf(projectIds))
    })
  }

  /** Lists have it at once: when somebody comes back to them, the service may be out of reach. */
  async createProject(title = t.organizer.untitledProject, folderId?: number): Promise<string> {
    const { audioEngineService, foldersApi, projectClient } = this.needs
    const id = await projectClient.createLiveCollaborationProject1(title)
    if (folderId !== undefined) await foldersApi.moveProject1(id, String(folderId))
    const project = { id, title, lastUpdated: new Date() }
    // A list that is on its way may not have it yet.
    void this.refreshes.run(() => audioEngineService.store.perform(new AddProject({ project, folderId })))
    return id
  }

  renameProject(projectId: string, title: string): Promise<void> {
    return this.needs.projectClient.renameProject1(projectId, title)
  }

  /** For a song that isn't open here. Others may have it open, and it keeps the title that it was given there last. */
  async renameFromOutside(projectId: string, title: string): Promise<void> {
    const { audioEngineService, defaultJournalApi, defaultSnapshotApi } = this.needs
    await this.renameProject(projectId, title)
    const entry = new JournalEntry({
      id: createUuid(),
      originator: new Originator({
        userId: audioEngineService.store.get(UserState).user?.id,
        name: undefined,
      }),
      name: undefined,
      ops: [new SetProjectTitle({ title })],
      sequenceNumber: undefined,
      locallyCreated: new Date(),
    })
    await defaultJournalApi.saveJournalEntries(projectId, '', [titles.toDto(projectId, entry)], true)
    defaultSnapshotApi.saveSnapshotInfoForLatestVersion(projectId)
  }

  /** The song that was open last still listens to its service, and would take its end for the deed of others. */
  async deleteProject(projectId: string): Promise<void> {
    const { audioEngineService, projectClient, takeKeeper } = this.needs
    const { store } = audioEngineService
    if (store.get(ProjectState).project.id === projectId) {
      await store.perform(new LoadProject(''), 'persist')
    }
    await audioEngineService.getController(SyncController).settle(projectId)
    await projectClient.deleteProject1(projectId)
    // What they have sung there was in it, unless its page ended in the midst of it.
    void ignored(takeKeeper.recover(projectId, (_, kept) => (kept.isInSong ? kept.forget() : kept.leave())))
  }
}

/** A picture of the song is worth no failure. */
function readProject(project: Project, stored: JsonObject | undefined): Project {
  if (!stored || Object.keys(stored).length === 0) return project
  try {
    return AppProjectDataDeserializer.fromProjectData(project, migrateProject(stored))
  } catch {
    return project
  }
}
