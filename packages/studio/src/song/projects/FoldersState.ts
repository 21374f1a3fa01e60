import { carrying, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import type {
  FolderSearchSkeleton1,
  ProjectSearchSkeleton1,
} from '@quavella/qv_api_client/projects/FoldersApi'

/** What lists show of a project. */
export type ProjectSearchSkeleton = Pick<ProjectSearchSkeleton1, 'id' | 'title' | 'lastUpdated'>

export interface FolderSearchSkeleton extends Pick<FolderSearchSkeleton1, 'id' | 'name'> {
  readonly projects: readonly ProjectSearchSkeleton[]
}

/** The user's folders with what lies in them, as last told by the service. */
export class FoldersState extends data<{
  /** By their ids; the first one is the user's own, which holds all that is in no other. */
  folders: readonly FolderSearchSkeleton[]
  /** Until the service has answered for the first time, an empty list says nothing. */
  isLoaded: boolean
}>(SubState) {
  static readonly empty = new FoldersState({ folders: [], isLoaded: false })

  get defaultFolder(): FolderSearchSkeleton | undefined {
    return this.folders[0]
  }

  get foldersExceptDefault(): readonly FolderSearchSkeleton[] {
    return this.folders.slice(1)
  }

  getFolder(id: number | undefined): FolderSearchSkeleton | undefined {
    return id === undefined ? this.defaultFolder : this.folders.find((folder) => folder.id === id)
  }

  hasProject(projectId: string): boolean {
    return this.folders.some(({ projects }) => projects.some(({ id }) => id === projectId))
  }

  folderOf(projectId: string): FolderSearchSkeleton | undefined {
    return (
      this.folders.find(({ projects }) => projects.some(({ id }) => id === projectId)) ?? this.defaultFolder
    )
  }
}

export class SetFolderSearchSkeletons extends ValueCommand<readonly FolderSearchSkeleton[]> {}
/** Puts a new song into a folder. A list that has come meanwhile may have it somewhere already. */
export class AddProject extends carrying<{
  project: ProjectSearchSkeleton
  folderId: number | undefined
}>() {}

export class FoldersSlice extends Slice {
  override readonly subStates = [FoldersState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(FoldersState))
      .on(SetFolderSearchSkeletons, ({ value }, run) =>
        run.setSlice(new FoldersState({ folders: value.toSorted((a, b) => a.id - b.id), isLoaded: true })),
      )
      .on(AddProject, ({ project, folderId }, run) =>
        run.modifySlice((state) => {
          const home = state.getFolder(folderId)
          const folders = state.folders.map((folder) => {
            const others = folder.projects.filter(({ id }) => id !== project.id)
            return { ...folder, projects: folder === home ? [...others, project] : others }
          })
          return state.copy({ folders })
        }),
      ),
  ]
}
