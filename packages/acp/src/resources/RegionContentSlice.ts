/*
 * Ties one kind of region content to the loader and to the history. The service watches committed
 * projects and, after a change that matters, gives the loader complete lists of what is missing
 * and what is unsent. When the loader calls for a second look, it goes through the current project
 * again, this time with lost content as well. The invariant works apart from this: after an undo
 * or redo it puts known content back into the project before anybody sees the gaps.
 */
import type { Invariant } from '@quavella/freedux/Invariant'
import type { RootState } from '@quavella/freedux/RootState'
import { type Service, Slice } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
import type { Region } from '@quavella/qproject/regions/Region'
import { distinctUntilChanged, type Subscription } from 'rxjs'
import { commit } from '../history/historyCommands.ts'
import { ProjectState } from '../project_management/ProjectState.ts'
import { committedProjects } from './committedProjects.ts'
import type { RegionContent, StoredContent } from './RegionContent.ts'
import type { DownloadKind, UploadKind } from './ResourceKind.ts'
import type { ResourceLoaderService } from './ResourceLoaderService.ts'
import { ResourcesState } from './ResourcesState.ts'

/** How content travels; either way may be missing. */
interface Ways<Content extends StoredContent> {
  readonly download?: DownloadKind<Content>
  readonly upload?: UploadKind<Content>
}

/** Keeps one kind of content that regions refer to in step with the service. */
export class RegionContentSlice<Content extends StoredContent, Holder extends Region> extends Slice {
  override readonly services: readonly Service[]
  override readonly invariants: readonly Invariant[]

  constructor(
    content: RegionContent<Content, Holder>,
    loader: ResourceLoaderService,
    ways: Ways<Content>,
    ...further: readonly (Service & Invariant)[]
  ) {
    super()
    // The same `further` objects go into both lists, so each can share state between its service
    // and its invariant side.
    this.services = [new RegionContentService(content, loader, ways), ...further]
    this.invariants = [new HydrateContentInvariant(content), ...further]
  }
}

class RegionContentService<Content extends StoredContent, Holder extends Region> implements Service {
  private readonly content: RegionContent<Content, Holder>
  private readonly loader: ResourceLoaderService
  private readonly ways: Ways<Content>
  private subscriptions: readonly Subscription[] = []

  constructor(content: RegionContent<Content, Holder>, loader: ResourceLoaderService, ways: Ways<Content>) {
    this.content = content
    this.loader = loader
    this.ways = ways
  }

  async init(store: BaseStore): Promise<void> {
    if (this.ways.upload) this.loader.resumeUploads(this.ways.upload)
    // The id counts because two projects may have equal regions, none at all for instance, and the
    // loader still needs lists for the new one. A new version has the lists given again even if no
    // region has changed.
    const isSame = (a: Project, b: Project) =>
      a.id === b.id && a.version === b.version && this.content.areRegionsEqual(a, b)
    this.subscriptions = [
      committedProjects(store)
        .pipe(distinctUntilChanged(isSame))
        .subscribe((project) => this.follow(project)),
      this.loader.secondLooks.subscribe((reason) => {
        // After a reconnection all lost content is worth another try. For other reasons, what the
        // kind calls damaged is left out, as it would only come back the same. A kind without
        // `isDamaged` has everything looked for.
        const mayBeFound = (lost: Content) => reason === 'connected' || !this.ways.download?.isDamaged?.(lost)
        this.follow(this.loader.project, mayBeFound)
      }),
    ]
  }

  async dispose(): Promise<void> {
    for (const subscription of this.subscriptions) subscription.unsubscribe()
  }

  /**
   * By default lost content stays lost, so that an ordinary edit does not fetch it again.
   */
  private follow(project: Project, mayBeFound: (lost: Content) => boolean = () => false): void {
    const {
      content,
      loader,
      ways: { download, upload },
    } = this
    // Content on its second try still counts as lost in the project. Without the `isLoading` test,
    // the next edit would leave it off the list, and the loader would end its download halfway.
    const isLookedFor = (lost: Content) => loader.isLoading(project.id, lost.id) || mayBeFound(lost)
    // The list replaces the one before, so it is given even when empty: that is how downloads end
    // that nobody needs any more. Its order, by start beat, decides what begins first.
    if (download) loader.setPendingDownloads(download, project.id, content.findMissing(project, isLookedFor))
    const unsent = ({ isDirty }: Content) => isDirty
    if (upload) loader.setPendingUploads(upload, project.id, content.find(project, unsent))
  }
}

/** After an undo or a redo, which plays the history anew, content that was here is here again. */
class HydrateContentInvariant implements Invariant {
  /**
   * Only `hydrate` is asked for, since its signature does not depend on the kind of content. A
   * whole `RegionContent` of a narrower type would not fit here.
   */
  private readonly content: Pick<RegionContent<StoredContent, Region>, 'hydrate'>

  constructor(content: Pick<RegionContent<StoredContent, Region>, 'hydrate'>) {
    this.content = content
  }

  process(_before: RootState, after: RootState, isHistoryOperation: boolean): RootState {
    if (!isHistoryOperation) return after
    const { project } = after.get(ProjectState)
    // `hydrate` gives back the same project when it has nothing to fill in, so comparing
    // identities is enough to avoid a needless commit.
    const hydrated = this.content.hydrate(project, after.get(ResourcesState))
    // The next command starts from what is committed.
    return hydrated === project ? after : commit(ProjectState.projectLens.set(after, hydrated))
  }
}
