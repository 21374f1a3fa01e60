import { FoldersApi } from '@quavella/qv_api_client/projects/FoldersApi'
import { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'
import type { FactoriesOf } from '../Services.ts'

/** Projects, folders, and people who make music together. */
export interface OrganizerServices {
  FoldersApi: FoldersApi
  ProjectApi: ProjectApi
}

export const organizerServices: FactoriesOf<OrganizerServices> = {
  FoldersApi: async (get) => new FoldersApi(await get('HttpClient')),
  ProjectApi: async (get) => new ProjectApi(await get('HttpClient')),
}
