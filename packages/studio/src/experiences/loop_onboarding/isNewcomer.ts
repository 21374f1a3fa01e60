import { UserState } from '@quavella/acp/user/UserState'
import type { RootState } from '@quavella/freedux/RootState'
import { FoldersState } from '../../creator/projects/FoldersState.ts'

const day = 24 * 60 * 60 * 1000

/** Somebody who has signed up lately and has no project yet. */
export function isNewcomer(root: RootState): boolean {
  const { user } = root.get(UserState)
  const hasProjects = root.get(FoldersState).folders.some(({ projects }) => projects.length > 0)
  return user !== undefined && Date.now() - user.created < day && !hasProjects
}
