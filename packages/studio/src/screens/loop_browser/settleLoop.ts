import { HistoryState } from '@quavella/acp/history/HistoryState'
import { SetJournalEntryEnabled } from '@quavella/acp/history/historyCommands'
import { projectBefore } from '@quavella/acp/history/projectsOfHistory'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { type Command, empty } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
import { filter, firstValueFrom } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import { onlyIn } from '../../song/edit/onlyIn.ts'

/** A loop in the tempo and key of a song. */
interface FittedLoop {
  /** Whether it would be the same in this song. */
  readonly fits: (song: Project) => boolean
  /** Adds it on a track of its own. */
  readonly edit: Command
}

/**
 * Looks after the loop that was just added. Somebody else may have given the song its tempo and key at the same moment,
 * and the service have put that first: then the loop takes these, too.
 */
export async function settleLoop(
  { projectId, trackId }: { readonly projectId: string; readonly trackId: string },
  added: FittedLoop,
  fit: (song: Project) => Promise<FittedLoop>,
  store: BaseStore,
): Promise<void> {
  const history = store.stateStream(HistoryState)
  const entryId = history.value.undoStack[0]?.id
  if (entryId === undefined) return
  const isNumbered = ({ unacknowledged }: HistoryState) => unacknowledged.every(({ id }) => id !== entryId)
  await firstValueFrom(history.pipe(filter(isNumbered)))

  const isLatest = () => history.value.undoStack[0]?.id === entryId
  const songBefore = () => {
    const index = history.value.entries.findIndex(({ id }) => id === entryId)
    return projectBefore(store.rootStateStream.value, index)
  }
  let fitted = added
  // What the user has done since goes with the loop as it is.
  while (isLatest() && !fitted.fits(songBefore())) fitted = await fit(songBefore())
  if (!isLatest() || fitted === added) return
  const takeBack = new SetJournalEntryEnabled({ journalEntryId: entryId, enabled: false })
  const addAgain = new GetProject().bind(({ tracks }) => (tracks.has(trackId) ? empty : fitted.edit))
  void store.perform(onlyIn(projectId, takeBack), 'persist')
  await store.perform(onlyIn(projectId, addAgain), 'persist', t.contributor.addLoop)
}
