import { type StorageApi, StorageKey } from '@quavella/acp/resources/StorageApi'
import type { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'

interface Needs {
  readonly preferences: StorageApi<string>
  readonly projectApi: Pick<ProjectApi, 'getProject1'>
}

const key = new StorageKey('projectId')
/** Stored in place of an id. */
const none = '<ABSENT>'

/** Remembers which project the web experience has open, for the next start. */
export class ProjectIdPersisterService {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  store(projectId: string): Promise<void> {
    return this.needs.preferences.write(key, projectId)
  }

  clear(): Promise<void> {
    return this.store(none)
  }

  /** None when the project cannot be opened any more. */
  async read(): Promise<string | undefined> {
    const projectId = await this.needs.preferences.read(key)
    if (projectId === undefined || projectId === none) return undefined
    try {
      await this.needs.projectApi.getProject1(projectId)
      return projectId
    } catch {
      await this.clear()
      return undefined
    }
  }
}
