import type { MixerChannelState } from '@quavella/qproject/channels/MixerChannelState'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { type FieldTable, mediaFields, noteFields } from '@quavella/qproject/regions/regionFields'
import { VideoRegion } from '@quavella/qproject/regions/VideoRegion'
import { equals } from '@quavella/qutils/equals'

const same = <Value>(a: Value, b: Value, names: readonly (keyof Value)[]): boolean =>
  a === b || names.every((name) => equals(a[name], b[name]))

/** Whether the channels sound the same. Solo of other channels is not theirs to tell. */
export const channelsAudiblyEqual = (a: MixerChannelState, b: MixerChannelState): boolean =>
  same(a, b, ['muted', 'soloed', 'fxBypassed', 'pan', 'volume', 'preGain', 'sends', 'inserts'])

const heardIn = <Table extends FieldTable>(fields: Table) =>
  ['id', ...Object.keys(fields).filter((name) => fields[name]?.isHeard)] as ('id' & keyof Table)[]
const heardOfMedia = heardIn(mediaFields)
const heardOfNotes = heardIn(noteFields)

/** Whether the regions sound the same. Loaded audio is compared by identity; video makes no sound. */
export function regionsAudiblyEqual(a: Region, b: Region): boolean {
  if (a === b) return true
  if (a instanceof AudioRegion && b instanceof AudioRegion) {
    return same(a, b, heardOfMedia) && equals(a.data.blob, b.data.blob)
  }
  if (a instanceof NoteRegion && b instanceof NoteRegion) {
    return same(a, b, heardOfNotes) && equals(a.data.blob, b.data.blob)
  }
  return a instanceof VideoRegion && b instanceof VideoRegion
}
