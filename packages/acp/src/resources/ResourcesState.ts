import { carrying, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import type { Invariant } from '@quavella/freedux/Invariant'
import { RootState } from '@quavella/freedux/RootState'
import { SubState } from '@quavella/freedux/SubState'
import type { LoadableResource } from '@quavella/qproject/content/LoadableResource'
import { data } from '@quavella/qutils/data'
import { equals } from '@quavella/qutils/equals'
import { SortedMap } from '@quavella/qutils/SortedMap'
import { ProjectState } from '../project_management/ProjectState.ts'
import { asUnsent, ForgetSent } from '../sync/sendAgain.ts'

/** The class of one kind of resource. */
export type ResourceType<Resource extends LoadableResource> = abstract new (...args: never[]) => Resource

/** What is known of the open project's content, also of what an undo has just taken out of it. */
export class ResourcesState extends data<{
  /** By id. */
  resources: SortedMap<LoadableResource>
  /** From 0 to 1, by the resource's id. */
  uploadProgress: SortedMap<number>
}>(SubState) {
  static readonly empty = new ResourcesState({ resources: SortedMap.empty, uploadProgress: SortedMap.empty })

  /** None when the id names a resource of another kind. */
  getResource<Resource extends LoadableResource>(
    type: ResourceType<Resource>,
    id: string,
  ): Resource | undefined {
    const resource = this.resources.get(id)
    return resource instanceof type ? resource : undefined
  }
}

export class SetResource extends ValueCommand<LoadableResource> {}

export class UpdateUploadProgress extends carrying<{ id: string; progress: number }>() {}

export const resourceInterpreter = new Interpreter(RootState.lens(ResourcesState))
  .on(SetResource, ({ value: resource }, run) => {
    const { resources } = run.getSlice()
    // Whoever listens to the state hears nothing of a resource that came back as it was.
    if (equals(resources.get(resource.id), resource)) return
    run.modifySlice((state) => state.copy({ resources: resources.set(resource.id, resource) }))
  })
  .on(ForgetSent, (_, run) =>
    run.modifySlice((state) => state.copy({ resources: state.resources.mapValues(asUnsent) })),
  )
  .on(UpdateUploadProgress, ({ id, progress }, run) =>
    run.modifySlice((state) => state.copy({ uploadProgress: state.uploadProgress.set(id, progress) })),
  )

/** Another project has content of its own, whatever the command that opened it has put here. */
export const projectResourcesInvariant: Invariant = {
  process: (before, after) =>
    before.get(ProjectState).project.id === after.get(ProjectState).project.id
      ? after
      : after.set(ResourcesState, ResourcesState.empty),
}
