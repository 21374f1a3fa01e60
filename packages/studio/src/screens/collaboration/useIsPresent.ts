import { SyncState } from '@quavella/acp/sync/SyncState'
import type { ProjectCollaborator } from '../../song/collaboration/CollaboratorState.ts'
import { useSubState } from '../../ui/store/useSubState.ts'

/** Tells whether somebody has the open project before them too. */
export function useIsPresent(): (collaborator: ProjectCollaborator) => boolean {
  const ids = useSubState(SyncState, ({ presentUserIds }) => presentUserIds)
  return ({ user }) => user?.id !== undefined && ids.has(String(user.id))
}
