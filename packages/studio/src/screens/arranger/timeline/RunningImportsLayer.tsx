import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { formatterPercent0 } from '@quavella/qparam/formatters'
import { TrackType } from '@quavella/qproject/TrackType'
import { clamp } from '@quavella/qutils/numbers'
import { useRef } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { RunningImport, RunningImports } from '../../../song/import/RunningImports.ts'
import { IconButton } from '../../../ui/controls/IconButton.tsx'
import { useStream } from '../../../ui/store/useStream.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { getColorIndexByTrackType, getTrackThemeSetByColorIndex } from '../../../ui/themes/track_colors.ts'
import styles from './RunningImports.module.css'
import type { Timeline } from './Timeline.ts'
import { rowHeight } from './trackRows.ts'
import { useFrames } from './useFrames.ts'

/** In seconds, as long as the file's own length isn't known. */
const likelyDuration = 8
/** In pixels: so much is in sight wherever the song stands, with the name and the way to cancel. */
const leastInSight = 180
/** The transport's buttons lie below. */
const footer = 68

interface Props {
  timeline: Timeline
  imports: RunningImports
}

/** Files that are being imported, where their regions will lie. */
export function RunningImportsLayer({ timeline, imports }: Props) {
  const projectId = useSubState(ProjectState, ({ project }) => project.id)
  const running = useStream(imports.stream).filter((each) => each.projectId === projectId)
  const layer = useRef<HTMLUListElement>(null)

  useFrames(timeline, () => {
    if (!layer.current) return
    const { editor, tracks, width, height, pixelsPerSecond } = timeline
    layer.current.style.opacity = String(1 - editor.value)
    layer.current.inert = editor.value > 0
    let { nextTop } = tracks
    for (const [index, { trackId, position, duration = likelyDuration }] of running.entries()) {
      const row = tracks.rows.find(({ track }) => track.id === trackId)
      const top = row?.top ?? nextTop
      if (!row) nextTop += rowHeight + 1
      const left = width / 2 + (position - timeline.seconds) * pixelsPerSecond
      const right = Math.min(width, left + duration * pixelsPerSecond)
      const shownLeft = clamp(left, 0, width - leastInSight)
      const { style } = layer.current.children[index] as HTMLElement
      style.transform = `translate(${shownLeft}px, ${clamp(top, 0, height - footer - rowHeight)}px)`
      style.width = `${Math.max(leastInSight, right - shownLeft)}px`
    }
  })

  if (running.length === 0) return null
  return (
    <ul ref={layer} className={styles.layer}>
      {running.map((each) => (
        <ImportSign key={each.id} {...each} />
      ))}
    </ul>
  )
}

function ImportSign({ name, trackId, progress, cancel }: RunningImport) {
  const colorIndex = useSubState(
    ProjectState,
    ({ project }) => project.getTrack(trackId ?? '')?.predefinedColorIndex,
  )
  const themeSet = getTrackThemeSetByColorIndex(colorIndex ?? getColorIndexByTrackType(TrackType.loop))
  const percent = Math.round(progress * 100)
  return (
    <li className={styles.region} data-theme-set={themeSet}>
      <div className={styles.done} style={{ width: `${percent}%` }} />
      <span
        className={styles.name}
        role="progressbar"
        aria-label={t.contributor.importFile({ fileName: name })}
        aria-valuenow={percent}
      >
        {name}
      </span>
      {percent > 0 && <span className={styles.percent}>{formatterPercent0(progress)}</span>}
      <IconButton icon="cancel" aria-label={t.common.cancel} onPress={cancel} />
    </li>
  )
}
