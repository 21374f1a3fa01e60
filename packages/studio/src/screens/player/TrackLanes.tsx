/*
 * Draws a song's stored picture as one stretched SVG. Across, the units are seconds, and down,
 * they are shares of a fixed height, so regions and marks need no scaling of their own. TrackLanes
 * places the lanes and their regions, and pathOf turns the marks of a lane into one path over
 * them.
 */
import { columnCount, type SongLane, type SongPicture } from '../../song/projects/SongPicture.ts'
import { themedColor } from '../../ui/themes/tamaroColor.ts'
import { getTrackThemeSetByColorIndex } from '../../ui/themes/track_colors.ts'

const height = 32
/** With the gap below it. */
const highestLane = 10

/** All tracks of a song with what they play, as wide as its frame. */
export function TrackLanes({ picture: { duration = 0, end, lanes } }: { picture: SongPicture }) {
  // Two lanes are 10 high each and start at 6, which centres them; five share the height at 6.4
  // each and start at 0.
  const laneHeight = Math.min(height / lanes.length, highestLane)
  const top = (height - laneHeight * lanes.length) / 2
  const width = Math.max(duration, end)
  return (
    <svg viewBox={`0 0 ${width || 1} ${height}`} preserveAspectRatio="none" aria-hidden="true">
      {lanes.map((lane, row) => (
        <g key={row} transform={`translate(0 ${top + row * laneHeight})`}>
          {lane.regions.map(([from, to]) => (
            <rect
              key={from}
              x={from}
              width={Math.max(to - from - width / 100, width / 100)}
              height={laneHeight * 0.88}
              fill={themedColor('backgroundBase', getTrackThemeSetByColorIndex(lane.color) ?? 'primary')}
            />
          ))}
          <path d={pathOf(lane, end / columnCount, laneHeight * 0.88)} fill="rgb(0 0 0 / 50%)" />
        </g>
      ))}
    </svg>
  )
}

/** Audio swells around the middle of its lane, notes are dashes. */
function pathOf({ marks, isAudio }: SongLane, columnWidth: number, laneHeight: number): string {
  const columns = Array.from(marks, (digit, column) => {
    // Marks are digits from 0 to 9, and 0 draws nothing. For audio, 9 fills 70% of the lane's
    // height; for notes, a higher digit puts the dash higher up.
    const share = Number(digit) / 9
    if (share === 0) return ''
    const size = laneHeight * (isAudio ? share * 0.7 : 0.2)
    const y = isAudio ? (laneHeight - size) / 2 : (laneHeight - size) * (1 - share * 0.8 - 0.1)
    const width = columnWidth * (isAudio ? 0.6 : 1)
    return `M${column * columnWidth} ${y}h${width}v${size}h${-width}z`
  })
  return columns.join('')
}
