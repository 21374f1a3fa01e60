import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import type { BaseStore } from '@quavella/freedux/Store'
import { t } from '../../i18n/strings.ts'
import { commitTake } from './commitTake.ts'
import type { Take } from './Take.ts'
import type { TakeKeeper } from './TakeKeeper.ts'

interface Parts {
  readonly store: BaseStore
  readonly storageManagerFactory: StorageManagerFactory
  readonly takeKeeper: TakeKeeper
  readonly snackBarService: { showSnackBar(message: string, options: { duration: number }): unknown }
}

/** What was sung before the page ended in the midst of it belongs to the open song. The singer hears that it is back. */
export async function recoverTakes(parts: Parts): Promise<void> {
  const { store, takeKeeper, snackBarService } = parts
  const song = () => store.rootStateStream.value.get(ProjectState).project
  const { id: songId } = song()
  const hasTake = ({ id }: Take) => song().audioRegions.some(({ audioData }) => audioData.id === id)
  await takeKeeper.recover(songId, async (take) => {
    const wasThere = hasTake(take)
    const isSafe = await commitTake(take, songId, parts)
    if (!wasThere && hasTake(take)) snackBarService.showSnackBar(t.studio.takeRecovered, { duration: 5000 })
    return isSafe
  })
}
