import { UserState } from '@quavella/acp/user/UserState'
import type { RootState } from '@quavella/freedux/RootState'
import { day, minute } from '@quavella/qutils/durations'
import { FoldersState } from '../projects/FoldersState.ts'

/** Somebody who has signed up lately and made nothing yet: a song that came with the account is not theirs. */
export function isNewcomer(root: RootState): boolean {
  const { user } = root.get(UserState)
  if (!user || Date.now() - user.created >= day) return false
  const projects = root.get(FoldersState).folders.flatMap((folder) => folder.projects)
  return projects.every(({ lastUpdated }) => lastUpdated.getTime() - user.created < minute)
}
