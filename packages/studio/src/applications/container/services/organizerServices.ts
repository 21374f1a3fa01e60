/*
 * Tells the container how to make five clients for projects, folders, journals and snapshots, and
 * ProjectListService, which needs all five. That service is imported here as a type only, and its
 * code is loaded when it is first asked for; an ordinary import of the class would load it along
 * with this module.
 */
import { DefaultJournalApi } from '@quavella/qv_api_client/journals/DefaultJournalApi'
import { DefaultSnapshotApi } from '@quavella/qv_api_client/journals/DefaultSnapshotApi'
import { FoldersApi } from '@quavella/qv_api_client/projects/FoldersApi'
import { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'
import { ProjectClient } from '../../../creator/projects/ProjectClient.ts'
import type { ProjectListService } from '../../../creator/projects/ProjectListService.ts'
import { type FactoriesOf, service } from '../Services.ts'

/** Projects, folders, and people who make music together. */
export interface OrganizerServices {
  DefaultJournalApi: DefaultJournalApi
  DefaultSnapshotApi: DefaultSnapshotApi
  FoldersApi: FoldersApi
  ProjectApi: ProjectApi
  ProjectClient: ProjectClient
  ProjectListService: ProjectListService
}

/**
 * ProjectListService also names AudioEngineService from outside this group. If one of its needs
 * can't be built, it fails as well, and stays so for this container.
 */
export const organizerServices: FactoriesOf<OrganizerServices> = {
  DefaultJournalApi: async (get) => new DefaultJournalApi(await get('HttpClient')),
  DefaultSnapshotApi: async (get) => new DefaultSnapshotApi(await get('HttpClient')),
  FoldersApi: async (get) => new FoldersApi(await get('HttpClient')),
  ProjectApi: async (get) => new ProjectApi(await get('HttpClient')),
  ProjectClient: async (get) => new ProjectClient(await get('HttpClient')),
  ProjectListService: service(
    async () => (await import('../../../creator/projects/ProjectListService.ts')).ProjectListService,
    'AudioEngineService',
    'DefaultJournalApi',
    'DefaultSnapshotApi',
    'FoldersApi',
    'ProjectApi',
    'ProjectClient',
  ),
}
