import type { ProjectListItemData } from '../../song/projects/ProjectListService.ts'
import { themedColor } from '../../ui/themes/tamaroColor.ts'
import { getTrackThemeSetByColorIndex } from '../../ui/themes/track_colors.ts'
import { regionsOn } from '../arranger/timeline/Timeline.ts'
import { tracksInOrder } from '../arranger/timeline/trackRows.ts'

/** Where the first tracks of a song play, as wide as its frame. */
export function TrackLanes({ item: { project, mixDuration = 0 } }: { item: ProjectListItemData }) {
  const tracks = tracksInOrder(project).filter((track) => regionsOn(track).length > 0)
  const shown = tracks.slice(0, 2)
  const end = Math.max(
    mixDuration * project.tempo.beatsPerSecond,
    ...shown.flatMap((track) => regionsOn(track).map(({ endBeat }) => endBeat)),
  )
  return (
    <svg viewBox="0 0 32 32" preserveAspectRatio="none" aria-hidden="true">
      {shown.map((track, row) =>
        regionsOn(track).map(({ id, startBeat, length }) => (
          <rect
            key={id}
            x={(startBeat / end) * 32}
            y={9 + row * 8}
            width={Math.max((length / end) * 32 - 0.5, 0.5)}
            height={6}
            rx={1}
            fill={themedColor(
              'backgroundBase',
              getTrackThemeSetByColorIndex(track.predefinedColorIndex) ?? 'primary',
            )}
          />
        )),
      )}
    </svg>
  )
}
