/*
 * Lays out folders, invites and groups of projects, in this order, in one scrolling element that
 * can be pulled to refresh. It keeps no state: the caller filters and orders, and hands in the
 * functions that draw a folder or a project.
 */
import type { ReactNode, Ref } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { Invite } from '../../../song/collaboration/InviteService.ts'
import type { FolderSearchSkeleton, ProjectSearchSkeleton } from '../../../song/projects/FoldersState.ts'
import { PullToRefresh } from '../../../ui/controls/PullToRefresh.tsx'
import { ScrollIndicator } from '../../../ui/controls/ScrollIndicator.tsx'
import { EmptyState } from '../../../ui/lists/EmptyState.tsx'
import { InviteItem } from '../invites/InviteItem.tsx'
import styles from './Projects.module.css'
import type { ProjectGroup } from './projectOrder.ts'

interface Props {
  /** The scrolling element. */
  ref: Ref<HTMLDivElement>
  folders: readonly FolderSearchSkeleton[]
  invites: readonly Invite[]
  /** A group without a label has no heading. */
  groups: readonly ProjectGroup[]
  onRefresh: () => Promise<unknown>
  /**
   * The result goes straight into a list, so it has to carry its own `key`; the same holds for
   * `renderProject`.
   */
  renderFolder: (folder: FolderSearchSkeleton) => ReactNode
  renderProject: (project: ProjectSearchSkeleton) => ReactNode
  onInvite: (invite: Invite) => void
  /**
   * Chooses between the two texts for an empty list, and whether invites keep it from counting as
   * empty.
   */
  isSearching: boolean
}

export function ProjectsView({
  ref,
  folders,
  invites,
  groups,
  onRefresh,
  renderFolder,
  renderProject,
  onInvite,
  isSearching,
}: Props) {
  // Counts groups and not their projects, so a group without projects would pass for a find.
  // `find` in the session leaves such groups out.
  const hasFound = folders.length + groups.length > 0
  // They stay, whatever one searches.
  const isEmpty = !hasFound && (isSearching || invites.length === 0)
  // With two invites and nothing else, a search that finds nothing says so above the invites;
  // without a search the invites stand alone, with no call to start creating.
  return (
    <div className={styles.list}>
      <PullToRefresh onRefresh={onRefresh}>
        <ScrollIndicator ref={ref} axis="vertical" fadeLength={60}>
          {isEmpty && <EmptyState title={isSearching ? t.common.nothingFound : t.studio.startCreating} />}
          {folders.length > 0 && <div className={styles.grid}>{folders.map(renderFolder)}</div>}
          {invites.length > 0 && (
            <section>
              <h2 className={styles.heading}>{t.collaborator.invites}</h2>
              <div className={styles.grid}>
                {invites.map((invite) => (
                  <InviteItem key={invite.id} invite={invite} onPress={() => onInvite(invite)} />
                ))}
              </div>
            </section>
          )}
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
