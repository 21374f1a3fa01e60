import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Region } from '@quavella/qproject/regions/Region'
import { clamp } from '@quavella/qutils/numbers'
import { saveJam } from '../../../song/note_entry/saveJam.ts'
import {
  CompositionAreaState,
  SetSelectedRegion,
  SetViewportInPixels,
  SetViewportInSeconds,
} from '../../../song/workspace/CompositionAreaState.ts'
import { selectTrack, setSelectedTrackAndRegion } from '../../../song/workspace/composition_area_commands.ts'
import { StudioState } from '../../../song/workspace/StudioState.ts'
import type { StudioSheet } from '../../../song/workspace/sheets.ts'
import { setStudioSheetIfNoEditor } from '../../../song/workspace/studio_commands.ts'

/** How far one zooms, in seconds from edge to edge. */
const [closest, farthest] = [0.1, 200]

export type RegionTool = Extract<StudioSheet, 'moveTool' | 'repeatTool' | 'trimStartTool' | 'trimEndTool'>

/** To which beat the playhead goes as a tool opens; to the move tool, the region comes. */
const openingBeats: Readonly<Record<RegionTool, ((region: Region) => number) | undefined>> = {
  moveTool: undefined,
  trimStartTool: ({ startBeat }) => startBeat,
  trimEndTool: ({ firstPassEnd }) => firstPassEnd,
  repeatTool: endOfNextPass,
}

/** A region that doesn't repeat yet shows how it does, up to the next bar. */
function endOfNextPass({ hasLoop, endBeat, tempo }: Region): number {
  const { beatsPerBar } = tempo.timeSignature
  return hasLoop ? endBeat : (Math.floor(endBeat / beatsPerBar) + 1) * beatsPerBar
}

interface Parts {
  readonly store: BaseStore
  /** Brings these seconds under the playhead at once, and lets the song rest there. */
  readonly haltAt: (seconds: number) => Promise<void>
  /** Lets a tool that follows the scrolling timeline commit what it has done, before the timeline moves for another. */
  readonly endTool: () => Promise<void>
}

/** What touches on the timeline do. */
export class TimelineActions {
  private readonly store: BaseStore
  private readonly haltAt: Parts['haltAt']
  private readonly endTool: () => Promise<void>

  constructor({ store, haltAt, endTool }: Parts) {
    this.store = store
    this.haltAt = haltAt
    this.endTool = endTool
  }

  private get studio(): StudioState {
    return this.store.get(StudioState)
  }

  private get area(): CompositionAreaState {
    return this.store.get(CompositionAreaState)
  }

  private get project() {
    return this.store.get(ProjectState).project
  }

  /** The first touch on a track selects it, the next one the region that it meets. */
  async select(trackId: string, regionId: string | undefined): Promise<void> {
    const { jamRegionId, selectedTrackId } = this.area
    if (regionId !== undefined && regionId === jamRegionId) return
    if (jamRegionId !== undefined && regionId !== undefined) await saveJam(this.store)
    if (regionId !== undefined && trackId === selectedTrackId) await this.selectRegion(regionId)
    else await this.selectTrack(trackId)
  }

  async selectTrack(trackId: string | undefined): Promise<void> {
    if (this.studio.studioEditors.length > 0) return
    await this.store.perform(
      selectTrack(trackId).andThen(
        setStudioSheetIfNoEditor(trackId === undefined ? undefined : 'trackInspector'),
      ),
    )
  }

  private async selectRegion(regionId: string): Promise<void> {
    await this.store.perform(
      new SetSelectedRegion(regionId).andThen(setStudioSheetIfNoEditor('regionInspector')),
    )
  }

  /** Not below an editor, nor when it is open for this region. */
  mayOpenRegionTool(tool: RegionTool, regionId: string): boolean {
    const isOpen = this.studio.studioSheet === tool && this.area.selectedRegionId === regionId
    return !isOpen && this.studio.studioEditors.length === 0
  }

  /** A tool that works at an edge begins with the playhead there. */
  async openRegionTool(tool: RegionTool, trackId: string, regionId: string): Promise<void> {
    const region = this.project.getTrack(trackId)?.getRegion(regionId)
    if (!region || !this.mayOpenRegionTool(tool, regionId)) return
    await this.takePlayheadTo(openingBeats[tool]?.(region))
    await this.store.perform(
      setSelectedTrackAndRegion(trackId, regionId).andThen(setStudioSheetIfNoEditor(tool)),
    )
  }

  async openCycleTool(edge: 'start' | 'end'): Promise<void> {
    const tool = edge === 'start' ? 'cycleStartTool' : 'cycleEndTool'
    if (this.studio.studioSheet === tool || this.studio.studioEditors.length > 0) return
    await this.takePlayheadTo(this.store.get(AudioState).cycleState.rangeBeats[edge])
    await this.store.perform(setStudioSheetIfNoEditor(tool))
  }

  /** Without a wait, since the finger that opens a tool may pull on. The tool before it ends where the timeline was. */
  private async takePlayheadTo(beat: number | undefined): Promise<void> {
    const isOver = this.endTool()
    if (beat !== undefined) await this.haltAt(this.project.tempo.beatToPosition(beat))
    await isOver
  }

  async zoom(seconds: number): Promise<void> {
    await this.store.perform(new SetViewportInSeconds(clamp(seconds, closest, farthest)))
  }

  async reportWidth(pixels: number): Promise<void> {
    if (pixels > 0 && pixels !== this.area.viewportInPixels) {
      await this.store.perform(new SetViewportInPixels(pixels))
    }
  }
}
