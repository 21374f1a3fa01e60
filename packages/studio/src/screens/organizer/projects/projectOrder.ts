import { day } from '@quavella/qutils/durations'
import type { FolderSortMode } from '@quavella/qv_api_client/contract/projects'
import type { FolderDto } from '@quavella/qv_api_client/projects/FoldersApi'
import { t } from '../../../i18n/strings.ts'
import type { ProjectSearchSkeleton } from '../../../song/projects/FoldersState.ts'

/** The orders of a folder, as a menu offers them. */
export const sortModes: readonly FolderSortMode[] = ['newest', 'oldest', 'created', 'title', 'user']

export const sortModeOf = (folder: FolderDto | undefined): FolderSortMode =>
  sortModes.find((mode) => mode === folder?.sortMode) ?? 'newest'

type Projects = readonly ProjectSearchSkeleton[]

export const byLastUpdate = (projects: Projects): Projects =>
  projects.toSorted((a, b) => b.lastUpdated.getTime() - a.lastUpdated.getTime())

/** In the order in which a folder lists their ids; those that it doesn't list come last. */
export function inOrderOf(ids: readonly string[], projects: Projects): Projects {
  const byId = new Map(projects.map((project) => [project.id, project]))
  const listed = new Set(ids)
  return [...ids.flatMap((id) => byId.get(id) ?? []), ...projects.filter(({ id }) => !listed.has(id))]
}

export interface ProjectGroup {
  readonly label: string
  readonly projects: Projects
}

/** Neighbours of one age come together; a list that isn't ordered by age can have a heading twice. */
export function groupProjectsByAge(projects: Projects, now = Date.now()): readonly ProjectGroup[] {
  const groups: { label: string; projects: ProjectSearchSkeleton[] }[] = []
  for (const project of projects) {
    const days = Math.trunc((now - project.lastUpdated.getTime()) / day)
    const weeks = Math.floor(days / 7)
    const label = weeks === 0 ? t.organizer.thisWeek : weeks === 1 ? t.organizer.lastWeek : t.organizer.older
    const last = groups.at(-1)
    if (last?.label === label) last.projects.push(project)
    else groups.push({ label, projects: [project] })
  }
  return groups
}
