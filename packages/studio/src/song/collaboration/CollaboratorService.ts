/*
 * Asks for the members of a project and for the people the user has worked with lately, and puts
 * both into the store. The answers are read by the record codecs below, and members and invited
 * people are joined into one list. Both requests run side by side and are written with one
 * command, so a failure of either leaves the state as it was.
 */
import type { BaseStore } from '@quavella/freedux/Store'
import { NotFoundException } from '@quavella/qapirequest/ApiException'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import type { Project } from '@quavella/qproject/project/Project'
import { integer, list, type MembersOf, optional, or, record, text } from '@quavella/qutils/codecs'
import {
  type Collaborator,
  type Collaborators,
  collaborationCalls,
  type RecentCollaborator,
} from '@quavella/qv_api_client/contract/collaboration'
import { ServiceApi } from '@quavella/qv_api_client/ServiceApi'
import { type User1, user1 } from '@quavella/qv_api_client/users/User1'
import { onlyIn } from '../edit/onlyIn.ts'
import { type ProjectCollaborator, SetCollaborators, SetRecentCollaborators } from './CollaboratorState.ts'

const collaborators = record({
  collaborators: list(
    record({ user: user1, status: optional(text), roles: or(text, '') } satisfies MembersOf<Collaborator>),
  ),
  invited: list(record({ id: integer, invited: optional(user1), invitedEmail: optional(text) })),
} satisfies MembersOf<Collaborators>)
const recentCollaborators = list(record({ user: optional(user1) } satisfies MembersOf<RecentCollaborator>))

interface Needs {
  readonly audioEngineService: { readonly store: BaseStore }
  readonly httpClient: HttpClient
}

/** Finds out with whom the user makes music. */
export class CollaboratorService extends ServiceApi {
  private readonly store: BaseStore

  constructor({ audioEngineService, httpClient }: Needs) {
    super(httpClient)
    this.store = audioEngineService.store
  }

  async refreshCollaborators({ id, version }: Pick<Project, 'id' | 'version'>): Promise<void> {
    // A project without an id or still at version 0 is not asked about; its list is simply set to
    // empty.
    const [ofProject, recent] = await Promise.all([
      version > 0 && id !== '' ? this.getCollaborators2(id) : [],
      this.getRecentCollaborators(),
    ])
    // Only the project's own list depends on that project still being open. The recent people
    // belong to no single project, so they are stored either way.
    await this.store.perform(
      onlyIn(id, new SetCollaborators(ofProject)).andThen(new SetRecentCollaborators(recent)),
    )
  }

  private async getCollaborators2(id: string): Promise<readonly ProjectCollaborator[]> {
    try {
      const answer = await this.ask(collaborationCalls.collaborators, { id }, collaborators, {
        idempotent: true,
      })
      const invited = answer.invited.map(({ invited: user, invitedEmail }) => ({ user, invitedEmail }))
      return [...answer.collaborators, ...invited]
    } catch (error) {
      // A project that the service doesn't find counts as one without collaborators. Other errors
      // go on to the caller and keep the recent people from being stored too.
      if (error instanceof NotFoundException) return []
      throw error
    }
  }

  private async getRecentCollaborators(): Promise<readonly User1[]> {
    const answer = await this.ask(collaborationCalls.recentCollaborators, {}, recentCollaborators, {
      idempotent: true,
    })
    // An entry without a user becomes an empty array, which flatMap drops.
    return answer.flatMap(({ user }) => user ?? [])
  }
}
