import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { t } from '../../../i18n/strings.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { secondsText } from './secondsText.ts'
import styles from './Timeline.module.css'
import { regionsOn } from './Timeline.ts'
import type { TimelineActions } from './TimelineActions.ts'

interface Props {
  trackId: string
  actions: TimelineActions
}

/** The regions of the selected track in the order of time, for those who can't see or touch them. */
export function RegionList({ trackId, actions }: Props) {
  const regions = useSubState(ProjectState, ({ project }) => {
    const track = project.getTrack(trackId)
    if (!track) return []
    // Of those in one place only the topmost can be touched, too.
    const places = new Map(regionsOn(track).map((region) => [`${region.startBeat} ${region.length}`, region]))
    return [...places.values()]
      .sort((a, b) => a.startBeat - b.startBeat)
      .map(({ id, name, startBeat, isLost }) => {
        const start = secondsText(project.tempo.beatToPosition(startBeat), 1)
        const parts = [(name || track.name).trim(), start, ...(isLost ? [t.studio.contentMissing] : [])]
        return [id, parts.join(', ')] as const
      })
  })
  const selectedRegionId = useSubState(CompositionAreaState, (area) => area.selectedRegionId)
  // A tool changes it all the time; a split, a copy or the end of a tool say where it is now.
  const isSpoken = useSubState(StudioState, ({ studioSheet }) => studioSheet === 'regionInspector')
  const selected = regions.find(([id]) => id === selectedRegionId)
  return (
    <>
      <p role="status" className={styles.spoken}>
        {isSpoken && selected?.[1]}
      </p>
      <ul className={styles.regions}>
        {regions.map(([id, text]) => (
          <li key={id}>
            <button
              type="button"
              className={styles.region}
              aria-pressed={id === selectedRegionId}
              onClick={() => void actions.select(trackId, id)}
            >
              {text}
            </button>
          </li>
        ))}
      </ul>
    </>
  )
}
