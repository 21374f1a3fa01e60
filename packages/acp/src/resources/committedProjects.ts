import type { BaseStore } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
import { collect } from '@quavella/qutils/streams'
import type { Observable } from 'rxjs'
import { LastCommittedUndoableState } from '../history/HistoryState.ts'
import { ProjectState } from '../project_management/ProjectState.ts'

/** The open project after each change. A preview may never be committed: what it holds is neither fetched nor sent. */
export const committedProjects = (store: BaseStore): Observable<Project> =>
  collect(
    store.stateStream(LastCommittedUndoableState),
    ({ states }) => states.find((state) => state instanceof ProjectState)?.project,
  )
