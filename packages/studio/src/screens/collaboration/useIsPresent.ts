import { SyncState } from '@quavella/acp/sync/SyncState'
import type { ProjectCollaborator } from '../../song/collaboration/CollaboratorState.ts'
import { useSubState } from '../../ui/store/useSubState.ts'

/** Tells whether somebody has the open project before them too. Who is cut off sees nobody. */
export function useIsPresent(): (collaborator: ProjectCollaborator) => boolean {
  const { isCutOff, presentUserIds } = useSubState(SyncState)
  return ({ user }) => !isCutOff && user?.id !== undefined && presentUserIds.has(String(user.id))
}
