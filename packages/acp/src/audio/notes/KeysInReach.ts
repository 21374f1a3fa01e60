import type { RootState } from '@quavella/freedux/RootState'
import { valueData } from '@quavella/qutils/data'

/** What somebody may play next by hand: any key of this track, pressed with this velocity. */
export class KeysInReach extends valueData<{ trackId: string; velocity: number }>() {}

/** Only the screens know which track has the keys. */
export type FindKeysInReach = (root: RootState) => KeysInReach | undefined

export const noKeysInReach: FindKeysInReach = () => undefined
