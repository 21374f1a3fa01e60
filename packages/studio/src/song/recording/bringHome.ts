import { HistoryState, LastCommittedUndoableState } from '@quavella/acp/history/HistoryState'
import { committedProject } from '@quavella/acp/history/projectsOfHistory'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import type { StorageManagerFactory } from '@quavella/acp/storage/StorageManager'
import { keepWithProject } from '@quavella/acp/user_audio/audioFiles'
import { program } from '@quavella/freedux/Command'
import type { JournalEntry } from '@quavella/freedux/JournalEntry'
import { GetRootState } from '@quavella/freedux/meta_commands'
import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { whenFailed } from '@quavella/qutils/promises'
import { uuidOf } from '@quavella/qutils/uuidOf'
import { lastValueFrom, map, merge, takeWhile } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import { onlyIn } from '../edit/onlyIn.ts'
import { PeakData } from '../peaks/PeakData.ts'
import { SetPeakData } from '../peaks/PeakDataState.ts'
import type { KeptTake } from './KeptTake.ts'
import { placeTake } from './placeTake.ts'
import { addsTake, isOfTake, settleTake } from './settleTake.ts'
import type { Take, TakePlace } from './Take.ts'
import type { TakeKeeper } from './TakeKeeper.ts'

interface Parts {
  readonly store: BaseStore
  readonly storageManagerFactory: StorageManagerFactory
  readonly snackBarService: Pick<SnackBarService, 'showSnackBar' | 'showSnackBarAndReportError'>
}

/**
 * Takes care of a take, from whatever stage it has reached, until it has settled or its song is closed. Answers as soon
 * as it is in its song; false when that isn't open, and the take waits on the device until it is.
 */
export async function bringHome(take: Take, kept: KeptTake, parts: Parts): Promise<boolean> {
  const { blob, ...place } = take
  const isInSong = await whenFailed(putIntoSong(take, kept, parts), () => void kept.leave())
  // Its samples don't stay in memory for so long.
  void (isInSong ? settle(place, kept, parts.store) : kept.leave())
  return isInSong
}

/** On a full device, which the singer hears of, its audio is sent from memory. */
async function putIntoSong(take: Take, { id, songId, stage }: KeptTake, parts: Parts): Promise<boolean> {
  const { store, storageManagerFactory, snackBarService } = parts
  const sung = new AudioData({ id, blob: take.blob })
  const file = keepWithProject(sung, storageManagerFactory.getProjectStorageManager(songId))
  const audioData = await file.catch(() => sung)
  const edit = program(function* () {
    const root = yield* new GetRootState()
    // It may have been placed before its page ended, and taken back since.
    const wasThere =
      stage === 'known' ||
      root.get(HistoryState).entries.find(({ ops }) => ops.some(addsTake(id))) !== undefined
    if (wasThere || regionsOf(id, root).length > 0) return true
    // The preview's wave goes now, and to read the file takes a moment.
    yield* new SetPeakData(id, PeakData.create().append(take.blob.channels, 0, take.blob.sampleRate))
    // Another page may be placing it too: then it is the same region.
    yield* placeTake(audioData, take, root.get(PresetsState), uuidOf(id))
    return true
  })
  // A song without what it was made for is of no use.
  const undoName = take.trackId === '' ? '' : t.contributor.addRecording
  const isPlaced = await store.perform(onlyIn(songId, edit), 'persist', undoName)
  await tellFailure(snackBarService, () => file)
  return isPlaced ?? false
}

/** The service gets to know of it first, and then gets its audio. */
async function settle(place: TakePlace, kept: KeptTake, store: BaseStore): Promise<void> {
  const { id, songId } = kept
  const adds = ({ ops }: JournalEntry) => ops.some(addsTake(id))
  const isNumbered = (root: RootState) => !root.get(HistoryState).unacknowledged.some(adds)
  const isSafe = (root: RootState) =>
    regionsOf(id, root).every(({ audioData }) => audioData.serverId !== undefined)
  /** Its singer has undone it, or put something in its place. */
  const mayComeBack = (root: RootState) => {
    const { undoStack, redoStack } = root.get(HistoryState)
    return regionsOf(id, root).length === 0 && [...undoStack, ...redoStack].some(adds)
  }
  if (kept.stage !== 'known') {
    await kept.reach('placed')
    const then = await until(isNumbered, songId, store)
    const isKnown = then && isNumbered(then) && (await settleTake({ ...place, id }, store))
    if (!isKnown) return kept.leave()
    await kept.reach('known')
  }
  const last = await until((root) => isSafe(root) && !mayComeBack(root), songId, store)
  // Once the song is closed, what isn't in it can't come back.
  await (last && isSafe(last) ? kept.forget() : kept.leave())
}

const regionsOf = (takeId: string, root: RootState) =>
  committedProject(root).audioRegions.filter(isOfTake(takeId))

/** Gives the state in which it is so, or the last one before the song was closed. */
function until(
  isSo: (root: RootState) => boolean,
  songId: string,
  store: BaseStore,
): Promise<RootState | undefined> {
  const changes = merge(store.stateStream(HistoryState), store.stateStream(LastCommittedUndoableState))
  const whileOpen = changes.pipe(
    map(() => store.rootStateStream.value),
    takeWhile((root) => committedProject(root).id === songId),
  )
  const end = whileOpen.pipe(takeWhile((root) => !isSo(root), true))
  return lastValueFrom(end, { defaultValue: undefined })
}

/** What pages left behind that ended in the midst of a take belongs to the open song. The singer hears what is back. */
export async function recoverTakes(parts: Parts & { readonly takeKeeper: TakeKeeper }): Promise<void> {
  const { store, takeKeeper, snackBarService } = parts
  const { id: songId } = committedProject(store.rootStateStream.value)
  await takeKeeper.recover(songId, async (take, kept) => {
    const isThere = () => regionsOf(kept.id, store.rootStateStream.value).length > 0
    const wasThere = isThere()
    await bringHome(take, kept, parts)
    if (!wasThere && isThere()) snackBarService.showSnackBar(t.studio.takeRecovered, { duration: 5000 })
  })
}
