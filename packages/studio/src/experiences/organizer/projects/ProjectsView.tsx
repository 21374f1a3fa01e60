/*
 * Lays out folders above groups of projects in a list that can be pulled down to refresh. It holds
 * no state: what a folder or project looks like comes from the two render functions, and the
 * caller has already filtered and ordered everything.
 */
import type { ReactNode } from 'react'
import type { FolderSearchSkeleton, ProjectSearchSkeleton } from '../../../creator/projects/FoldersState.ts'
import { PullToRefresh } from '../../../mechanisms/controls/PullToRefresh.tsx'
import { ScrollIndicator } from '../../../mechanisms/controls/ScrollIndicator.tsx'
import { EmptyState } from '../../../mechanisms/lists/EmptyState.tsx'
import styles from './Projects.module.css'
import type { ProjectGroup } from './projectOrder.ts'

interface Props {
  folders: readonly FolderSearchSkeleton[]
  /** A group without a label has no heading. */
  groups: readonly ProjectGroup[]
  onRefresh: () => Promise<unknown>
  /**
   * Goes straight to map, as renderProject does, so it must give its element a key and also
   * receives the index as a second argument.
   */
  renderFolder: (folder: FolderSearchSkeleton) => ReactNode
  renderProject: (project: ProjectSearchSkeleton) => ReactNode
  /** What the list says when there is nothing in it. */
  emptyTitle: string
}

export function ProjectsView({ folders, groups, onRefresh, renderFolder, renderProject, emptyTitle }: Props) {
  // Counts groups, not the projects in them, so a caller must leave out groups without projects or
  // the empty message won't appear.
  const isEmpty = folders.length === 0 && groups.length === 0
  return (
    <div className={styles.list}>
      <PullToRefresh onRefresh={onRefresh}>
        <ScrollIndicator axis="vertical" fadeLength={60}>
          {isEmpty && <EmptyState title={emptyTitle} />}
          {folders.length > 0 && <div className={styles.grid}>{folders.map(renderFolder)}</div>}
          {groups.map(({ label, projects }, index) => (
            // Neighbouring groups differ in their labels, but one can come twice.
            <section key={`${label} ${index}`}>
              {label && <h2 className={styles.heading}>{label}</h2>}
              <div className={styles.grid}>{projects.map(renderProject)}</div>
            </section>
          ))}
          <div className={styles.tail} />
        </ScrollIndicator>
      </PullToRefresh>
    </div>
  )
}
