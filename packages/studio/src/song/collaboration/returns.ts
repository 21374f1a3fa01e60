import { HistoryState } from '@quavella/acp/history/HistoryState'
import { findNoteChanges, findSettled } from '@quavella/acp/project_management/noteEdits'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { UserState } from '@quavella/acp/user/UserState'
import type { RootState } from '@quavella/freedux/RootState'
import { t } from '../../i18n/strings.ts'
import { removes } from './removals.ts'
import { entriesBetween, nameOfAuthor } from './whoDid.ts'

/** Says why a region is back that the user has removed: somebody else has written notes there meanwhile. */
export function tellOfReturn(before: RootState, after: RootState): string | undefined {
  const [{ project: old }, { project }] = [before.get(ProjectState), after.get(ProjectState)]
  if (project === old || project.id !== old.id || project.version === 0) return undefined
  const { entries, lastSequenceNumber } = after.get(HistoryState)
  if (lastSequenceNumber <= before.get(HistoryState).lastSequenceNumber) return undefined

  const userId = after.get(UserState).user?.id
  for (const { trackId, regionId, data } of entriesBetween(before, after).flatMap(findSettled)) {
    if (old.maybeGetRegion(regionId) || !project.maybeGetRegion(regionId)) continue
    const removal = entries.findLast(({ ops }) =>
      ops.some((op) => removes(op, regionId) || removes(op, trackId)),
    )
    const writing = entries.findLast(({ ops }) =>
      Array.from(findNoteChanges(ops)).some((change) => change.data.id === data.id),
    )
    if (!removal || removal.originator.userId !== userId || writing?.originator.userId === userId) continue
    return t.collaborator.regionBack({ person: nameOfAuthor(writing, after) })
  }
  return undefined
}
