import type { User } from '@quavella/acp/user/UserState'
import { Command, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import type { User1 } from '@quavella/qv_api_client/users/User1'

/** Who makes music in a project, or is invited to; of people who are invited by a letter only the address is known. */
export interface ProjectCollaborator {
  readonly user?: User1 | undefined
  readonly invitedEmail?: string | undefined
  /** Rights as letters: "i" may invite. None for those who are only invited. */
  readonly roles?: string | undefined
}

export const nameOf = ({ user, invitedEmail = '' }: ProjectCollaborator): string =>
  user ? user.fullName.trim() || user.username : invitedEmail

export const keyOf = ({ user, invitedEmail }: ProjectCollaborator): string => String(user?.id ?? invitedEmail)

/** One colour for each person. Who is invited by a letter has one by the address, the same wherever that shows. */
export const colorIndexOf = ({ user, invitedEmail = '' }: ProjectCollaborator): number =>
  user?.id ?? Array.from(invitedEmail.toLowerCase()).reduce((sum, letter) => sum + letter.charCodeAt(0), 0)

/** The people of the open project. */
export class CollaboratorState extends data<{
  /** Members first, then who is invited. */
  collaborators: readonly ProjectCollaborator[]
  /** With whom the user has worked lately, in any project. */
  recentCollaborators: readonly User1[]
}>(SubState) {
  static readonly empty = new CollaboratorState({ collaborators: [], recentCollaborators: [] })

  canUserInvite(user: User | undefined): boolean {
    const member = this.collaborators.find((each) => each.roles !== undefined && each.user?.id === user?.id)
    return user?.activated === true && member?.roles?.includes('i') === true
  }

  getCollaboratorsExcept(user: User | undefined): readonly ProjectCollaborator[] {
    return this.collaborators.filter((each) => !each.user || each.user.id !== user?.id)
  }

  get invitableRecentCollaborators(): readonly User1[] {
    const ids = new Set(this.collaborators.map(({ user }) => user?.id))
    return this.recentCollaborators.filter(({ id }) => !ids.has(id))
  }
}

export class SetCollaborators extends ValueCommand<readonly ProjectCollaborator[]> {}
export class SetRecentCollaborators extends ValueCommand<readonly User1[]> {}
export class ResetCollaboratorState extends Command {}

export class CollaboratorSlice extends Slice {
  override readonly subStates = [CollaboratorState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(CollaboratorState))
      .on(SetCollaborators, ({ value }, run) =>
        run.modifySlice((state) => state.copy({ collaborators: value })),
      )
      .on(SetRecentCollaborators, ({ value }, run) =>
        run.modifySlice((state) => state.copy({ recentCollaborators: value })),
      )
      .on(ResetCollaboratorState, (_, run) => run.setSlice(CollaboratorState.empty)),
  ]
}
