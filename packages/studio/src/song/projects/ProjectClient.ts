/*
 * Sends the create, rename and delete calls for projects through the inherited send, awaiting each
 * so that a rejection reaches the caller.
 */
import { createUuid, toUrlSafeUuid } from '@quavella/qutils/uuidfunctions'
import { projectCalls } from '@quavella/qv_api_client/contract/projects'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'

/** The first entry of a new project's journal. */
const firstEdits = JSON.stringify([{ name: 'music', type: 'SetTemplateKind' }])

export class ProjectClient extends ServiceApi {
  /** Answers the id of the new project. */
  async createLiveCollaborationProject1(title: string): Promise<string> {
    // The id is made here, not taken from an answer, and is returned only once send has resolved.
    const id = toUrlSafeUuid(createUuid())
    await this.send(projectCalls.create, { id, title, opData: firstEdits })
    return id
  }

  async renameProject1(id: string, title: string): Promise<void> {
    await this.send(projectCalls.rename, { id, title })
  }

  async deleteProject1(id: string): Promise<void> {
    await this.send(projectCalls.delete, { id })
  }
}
