import type { AudioCreationPlatform } from '@quavella/acp/AudioCreationPlatform'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { ResourceController } from '@quavella/acp/resources/ResourceSlice'
import { SyncController } from '@quavella/acp/sync/SyncSlice'
import type { RootState } from '@quavella/freedux/RootState'
import type { DefaultSnapshotApi } from '@quavella/qv_api_client/journals/DefaultSnapshotApi'
import { distinctUntilChanged, filter, map, pairwise } from 'rxjs'
import type { Router } from '../../ui/router/Router.ts'
import { CompositionAreaState } from '../workspace/CompositionAreaState.ts'

type SnapshotApi = Pick<DefaultSnapshotApi, 'saveSnapshotInfoForLatestVersion'>

const openProjectOf = (root: RootState): string => root.get(ProjectState).project.id

/** The id of the selected region, if its content seems lost. */
function findMissed(root: RootState): string | undefined {
  const { selectedTrackId = '', selectedRegionId = '' } = root.get(CompositionAreaState)
  const region = root.get(ProjectState).project.tracks.get(selectedTrackId)?.getRegion(selectedRegionId)
  return region?.isLost ? selectedRegionId : undefined
}

/** Sees to it that nobody loses work by leaving a project, or the page. */
export class LifecycleService {
  private readonly platform: AudioCreationPlatform
  private readonly sync: SyncController
  private readonly resources: ResourceController
  private readonly snapshotApi: SnapshotApi
  private readonly router: Pick<Router, 'read' | 'subscribe'>
  /** What the last snapshot was asked for. */
  private saved: HistoryState['entries'] | undefined

  constructor(
    platform: AudioCreationPlatform,
    snapshotApi: SnapshotApi,
    router: Pick<Router, 'read' | 'subscribe'>,
  ) {
    this.platform = platform
    this.sync = platform.getController(SyncController)
    this.resources = platform.getController(ResourceController)
    this.snapshotApi = snapshotApi
    this.router = router
  }

  /** Whether edits or recordings would be lost with the page: they are nowhere else yet. */
  get isAnythingAtRisk(): boolean {
    return this.sync.isAnythingAtRisk || this.resources.isAnythingAtRisk
  }

  /** Answers how to stop. */
  connect(): () => void {
    const { rootStateStream } = this.platform.store
    const ended = new AbortController()
    const { signal } = ended
    const hide = () => document.hidden && this.inactive(rootStateStream.value)
    document.addEventListener('visibilitychange', hide, { signal })
    const navigate = () => {
      // A song is open already when its page comes on screen.
      if (this.router.read().at(-1)?.place.path !== '/studio') void this.leaveProject(rootStateStream.value)
    }
    signal.addEventListener('abort', this.router.subscribe(navigate))
    addEventListener('beforeunload', (event) => this.warn(event), { signal })
    const changes = rootStateStream.pipe(pairwise()).subscribe(([before, after]) => {
      const next = openProjectOf(after)
      // One that closes without another in its place is deleted, or out of its user's reach.
      if (next !== '' && next !== openProjectOf(before)) void this.leaveProject(before)
    })
    signal.addEventListener('abort', () => changes.unsubscribe())
    const missed = rootStateStream.pipe(map(findMissed), distinctUntilChanged(), filter(Boolean))
    const touches = missed.subscribe(() => this.resources.lookAgain())
    signal.addEventListener('abort', () => touches.unsubscribe())
    return () => ended.abort()
  }

  /** The user looks elsewhere, and may never come back. */
  private inactive(root: RootState): void {
    this.sync.hurry()
    this.askForSnapshot(root)
    // What is still on its way may be missing in that one.
    if (root.get(HistoryState).unacknowledged.length > 0) this.saved = undefined
  }

  private async leaveProject(root: RootState): Promise<void> {
    this.sync.hurry()
    await this.sync.settle(openProjectOf(root))
    this.askForSnapshot(root)
  }

  /** The next one to open the project then has no edits to repeat, and hears its latest mix. */
  private askForSnapshot(root: RootState): void {
    const { entries } = root.get(HistoryState)
    // The project was opened from a snapshot: there are only the entries after that.
    if (entries.length === 0 || entries === this.saved) return
    this.saved = entries
    this.snapshotApi.saveSnapshotInfoForLatestVersion(openProjectOf(root))
  }

  /** Lets the browser ask whether to leave. */
  private warn(event: BeforeUnloadEvent): void {
    this.sync.hurry()
    if (this.isAnythingAtRisk) event.preventDefault()
  }
}
