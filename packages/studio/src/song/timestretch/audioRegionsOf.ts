/*
 * Flattens a project's tracks into one list of their audio regions, each with its track's id, and
 * drops regions of other kinds.
 */
import type { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'

interface PlacedAudioRegion {
  readonly trackId: string
  readonly region: AudioRegion
}

export const audioRegionsOf = ({ tracks }: Project): readonly PlacedAudioRegion[] =>
  tracks.values.flatMap(({ id: trackId, regions }) =>
    regions.flatMap((region) => (region instanceof AudioRegion ? { trackId, region } : [])),
  )
