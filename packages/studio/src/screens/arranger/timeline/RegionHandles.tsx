import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { Region } from '@quavella/qproject/regions/Region'
import { useRef } from 'react'
import { t } from '../../../i18n/strings.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import { Pressable } from '../../../ui/controls/Pressable.tsx'
import { Wiggle } from '../../../ui/controls/Wiggle.tsx'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { TamaroIcon } from '../../../ui/themes/TamaroIcon.tsx'
import styles from './Timeline.module.css'
import type { Timeline } from './Timeline.ts'
import type { TimelineActions } from './TimelineActions.ts'
import { useFrames } from './useFrames.ts'

interface Props {
  timeline: Timeline
  actions: TimelineActions
}

const handles = [
  {
    tool: 'trimStartTool',
    testId: 'trim-start-handle',
    label: () => t.studio.trimStart,
    beatOf: ({ startBeat }: Region) => startBeat,
    offset: -2,
  },
  {
    tool: 'trimEndTool',
    testId: 'trim-end-handle',
    label: () => t.studio.trimEnd,
    beatOf: ({ firstPassEnd }: Region) => firstPassEnd,
    offset: 2,
  },
  {
    tool: 'repeatTool',
    testId: 'floating-repeat-button',
    label: () => t.studio.repeat,
    beatOf: ({ endBeat }: Region) => endBeat,
    offset: 36,
  },
] as const

/** By these the selected region is trimmed and repeated. */
export function RegionHandles({ timeline, actions }: Props) {
  const [selectedTrackId, selectedRegionId] = useSubState(CompositionAreaState, (area) => [
    area.selectedTrackId,
    area.selectedRegionId,
  ])
  const region = useSubState(ProjectState, ({ project }) =>
    selectedTrackId && selectedRegionId
      ? project.tracks.get(selectedTrackId)?.getRegion(selectedRegionId)
      : undefined,
  )
  const openSheet = useSubState(StudioState, ({ studioSheet }) => studioSheet)
  const frame = useRef<HTMLDivElement>(null)

  useFrames(timeline, () => {
    const row = timeline.tracks.rows.find(({ track }) => track.id === selectedTrackId)
    if (!frame.current || !region || !row) return
    frame.current.style.opacity = String(1 - timeline.editor.value)
    frame.current.toggleAttribute('inert', timeline.editor.value > 0)
    if (timeline.editor.value === 1) return
    const top = row.top + row.height / 2 - (timeline.liftsSelection ? 4 : 0)
    for (const [index, { beatOf, offset }] of handles.entries()) {
      const handle = frame.current.children[index] as HTMLElement
      handle.style.transform = `translate(${timeline.xOf(beatOf(region)) + offset - 22}px, ${top - 22}px)`
    }
  })

  if (!region || !selectedTrackId) return null
  return (
    <div ref={frame} className={styles.handles}>
      {handles.map(({ tool, testId, label }) => (
        <Pressable
          key={tool}
          className={styles.handle}
          data-testid={testId}
          data-handle
          aria-label={label()}
          aria-pressed={openSheet === tool}
          onPress={() => void actions.openRegionTool(tool, selectedTrackId, region.id)}
        >
          <Wiggle enabled={openSheet === tool}>
            <span className={tool === 'repeatTool' ? styles.pill : styles.bar}>
              {tool === 'repeatTool' && <TamaroIcon icon="repeat" width={16} color="currentColor" />}
            </span>
          </Wiggle>
        </Pressable>
      ))}
    </div>
  )
}
