import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import { encoded, or, record, text } from '@quavella/qutils/codecs'
import type { ProjectApi } from '@quavella/qv_api_client/projects/ProjectApi'

import { readReactNativeAsyncStorage } from './previous_app/readReactNativeAsyncStorage.ts'

interface Needs {
  readonly preferences: StorageApi<string>
  readonly projectApi: Pick<ProjectApi, 'getProject1'>
}

const key = new StorageKey('projectId')
/** Stored in place of an id. */
const none = '<ABSENT>'

/** Where the previous generation of the app remembers it. */
const previousState = encoded(
  record({ session: or(encoded(record({ projectId: or(text, none) })), { projectId: none }) }),
)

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
    const projectId = (await this.needs.preferences.read(key)) ?? (await this.import())
    if (projectId === none) return undefined
    try {
      await this.needs.projectApi.getProject1(projectId)
      return projectId
    } catch {
      await this.clear()
      return undefined
    }
  }

  /** Once: from then on there is something under the key. */
  private async import(): Promise<string> {
    const state = await readReactNativeAsyncStorage('persist:rnstudio')
    const { projectId } = previousState.read(state ?? '{}').session
    await this.store(projectId)
    return projectId
  }
}
