import type { RootState } from '@quavella/freedux/RootState'
import type { BaseStore } from '@quavella/freedux/Store'
import { valueData } from '@quavella/qutils/data'
import { equals } from '@quavella/qutils/equals'
import { distinctUntilChanged, map, type Observable } from 'rxjs'

/** What somebody may play next by hand: any key of this track, pressed with this velocity. */
export class KeysInReach extends valueData<{ trackId: string; velocity: number }>() {}

/** Only the screens know which track has the keys. */
export type FindKeysInReach = (root: RootState) => KeysInReach | undefined

export const watchKeysInReach = (
  store: BaseStore,
  find: FindKeysInReach,
): Observable<KeysInReach | undefined> =>
  store.rootStateStream.pipe(map(find), distinctUntilChanged<KeysInReach | undefined>(equals))

export const noKeysInReach: FindKeysInReach = () => undefined
