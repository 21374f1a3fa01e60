import { data } from '@quavella/qutils/data'
import { sameFields } from '@quavella/qutils/equals'
import type { QuickControl } from './QuickControl.ts'

/** What a track keeps of the preset applied to it. */
export class TrackPreset extends data<{
  id: string
  displayName: string
  quickControls: readonly QuickControl[]
}>() {
  static readonly empty = new TrackPreset({ id: '', displayName: '', quickControls: [] })

  equals(other: unknown): boolean {
    return sameFields(this, other)
  }
}
