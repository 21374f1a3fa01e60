/*
 * Loads a project into the store and shows what came of it: the studio, a notice that the project
 * is closed, or a failure with a way to try again. The preparing function clears what another
 * project left, loads, and waits until the project state or the sync state settles. The components
 * then read those same two states, so what ended the wait also decides what is shown. Retrying
 * goes through the store too, and the view follows from the state without a second call to the
 * preparing function.
 */
import { LoadProject } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { AskAgain, SetLoadFailure, SyncState } from '@quavella/acp/sync/SyncState'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import { AccessDeniedException, NotFoundException } from '@quavella/qapirequest/ApiException'
import { RemoteException } from '@quavella/qapirequest/RemoteException'
import { ignored } from '@quavella/qutils/promises'
import { useEffect, useState } from 'react'
import { filter, firstValueFrom } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import type { Named } from '../../services/Services.ts'
import { ResetCollaboratorState } from '../../song/collaboration/CollaboratorState.ts'
import { clearStudio } from '../../song/workspace/studio_commands.ts'
import { LoadIndicator } from '../../ui/controls/LoadIndicator.tsx'
import { afterSilence } from '../../ui/loading/afterSilence.ts'
import { LoadFailed } from '../../ui/pages/LoadFailed.tsx'
import { StoreContext, useStore, useSubState } from '../../ui/store/useSubState.ts'
import { type StudioNeeds, StudioSession } from '../studio_session/StudioSession.ts'
import { ClosedProject } from './page/ClosedProject.tsx'
import { StudioScreen } from './page/StudioScreen.tsx'

interface Props extends StudioNeeds, Named<'PlaylistPlaybackService' | 'StudioService'> {
  projectId: string
}

/** Done when the project is here, when it is known why not, or when another one is opened instead. */
export async function prepareStudio(
  { audioEngineService: { store }, collaboratorService }: StudioNeeds,
  projectId: string,
): Promise<void> {
  // Awaited before the wait below: as long as the store holds another project's id, `isComing` is
  // false and the wait would end at once.
  await openProject(store, projectId)
  // Whoever may invite others sees so at once.
  void ignored(collaboratorService.refreshCollaborators({ id: projectId, version: 1 }))
  // Version 0 stands for a project that is not here yet. With the right id, version 0 and no
  // failure the answer is true and the wait goes on; version 3, a load failure or another id each
  // make it false.
  const isComing = (root: RootState) => {
    const { id, version } = root.get(ProjectState).project
    return id === projectId && version === 0 && !root.get(SyncState).loadFailure
  }
  // Silence becomes a load failure, which makes `isComing` false and so ends the wait. The error
  // is made here, not received. `isWaiting` marks that the first request still stands, so a retry
  // performs `AskAgain` and does not open the project anew.
  const stopListening = afterSilence(() => {
    const error = new RemoteException({ message: 'Nothing was heard', uri: projectId, statusCode: 504 })
    void store.perform(new SetLoadFailure({ projectId, error, isWaiting: true }))
  }, projectId)
  // `firstValueFrom` unsubscribes as soon as one state passes the filter.
  await firstValueFrom(store.rootStateStream.pipe(filter((root) => !isComing(root))))
  stopListening()
}

/** Shows the project that was prepared. */
export function StudioContainer({ projectId, playlistPlaybackService, studioService, ...needs }: Props) {
  const { store } = needs.audioEngineService
  // When the id changes, React runs the old cleanup before the new effect, so going from one
  // project to the next ends with the new id set and not with undefined.
  useEffect(() => {
    studioService.projectId = projectId
    needs.trackingService.projectId = projectId
    needs.trackingService.logEvent('Enter Studio')
    return () => {
      studioService.projectId = undefined
      needs.trackingService.projectId = undefined
    }
  }, [projectId, studioService, needs.trackingService])
  // The list was in use until now, and its player is out of reach from here.
  useEffect(() => playlistPlaybackService.holdPlayback(), [playlistPlaybackService])
  return (
    <StoreContext value={store}>
      <OpenProject projectId={projectId} needs={needs} />
    </StoreContext>
  )
}

/** What another project was left with must not lie over this one. */
async function openProject(store: BaseStore, projectId: string): Promise<void> {
  // A retry for the same project skips the clearing and only loads again.
  if (store.get(ProjectState).project.id !== projectId) {
    await store.perform(clearStudio.andThen(new ResetCollaboratorState()))
  }
  await store.perform(new LoadProject(projectId), 'persist')
}

function OpenProject({ projectId, needs }: { projectId: string; needs: StudioNeeds }) {
  const store = useStore()
  const isOpen = useSubState(ProjectState, ({ project }) => project.id === projectId && project.version > 0)
  // A failure that belongs to another project counts as none, so the indicator shows and not a
  // stale error.
  const failure = useSubState(SyncState, ({ loadFailure }) =>
    loadFailure?.projectId === projectId ? loadFailure : undefined,
  )
  const isLossUnread = useSubState(
    SyncState,
    ({ saveFailure }) => saveFailure?.edits === 'dropped' && saveFailure.projectId === projectId,
  )
  // Asked first, so a project that is already open stays on screen even if a load failure is
  // recorded for it. The key makes React mount anew for another id; without it the session of the
  // former project would be kept.
  if (isOpen) return <OpenStudio key={projectId} needs={needs} />
  // A message says that others have deleted it, and leads back to the list.
  if (isLossUnread) return null
  if (!failure) return <LoadIndicator />
  // These two failures are told apart before the general one because they offer no retry.
  if (failure.error instanceof AccessDeniedException)
    return <ClosedProject message={t.common.othersProject} />
  if (failure.error instanceof NotFoundException) return <ClosedProject message={t.common.projectDeleted} />
  return (
    <LoadFailed
      error={failure.error}
      errorReporting={needs.errorReportingService}
      onRetry={() => (failure.isWaiting ? store.perform(new AskAgain()) : openProject(store, projectId))}
    />
  )
}

function OpenStudio({ needs }: { needs: StudioNeeds }) {
  // The function form builds the session once per mount; a plain `new StudioSession(needs)` would
  // build another at each render. Needs that change later do not reach the session.
  const [session] = useState(() => new StudioSession(needs))
  // What `connect` returns serves as the cleanup, so it must undo the connection.
  useEffect(() => session.connect(), [session])
  return <StudioScreen session={session} />
}
