import { valueData } from '@quavella/qutils/data'
import type { QuickControl } from '../channels/QuickControl.ts'

/** What a track keeps of the preset applied to it. */
export class TrackPreset extends valueData<{
  id: string
  displayName: string
  quickControls: readonly QuickControl[]
}>() {
  static readonly empty = new TrackPreset({ id: '', displayName: '', quickControls: [] })
}
