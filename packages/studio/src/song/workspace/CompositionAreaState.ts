/*
 * Holds the view state of the timeline and the commands that change it. Each command carries one
 * value, and the interpreter puts it into a copy of the state, after a check where a rule applies.
 * Track and region selection depend on each other, which forces an order: drop the region, change
 * the track, then select a region on it. A check that fails throws before the state is modified.
 */
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import type { Region } from '@quavella/qproject/regions/Region'
import { data } from '@quavella/qutils/data'

/**
 * Carries the region itself, unlike the selection, which is just ids. It can therefore be read
 * without looking anything up in a project.
 */
export interface ClipboardRegion {
  readonly region: Region
  readonly sourceProjectId: string
}

/** What the timeline shows and what is selected on it. Undo leaves it alone, and collaborators never see it. */
export class CompositionAreaState extends data<{
  /** How much of the project the timeline shows from edge to edge. */
  viewportInSeconds: number
  /**
   * Together with the seconds this gives the scale of the timeline, so neither may be zero.
   */
  viewportInPixels: number
  /**
   * An id can outlive its track, for example after an undo, so whoever reads it must expect to
   * find nothing in the project.
   */
  selectedTrackId: string | undefined
  /** Always a region of the selected track. */
  selectedRegionId: string | undefined
  clipboardRegion: ClipboardRegion | undefined
  /** The region that takes what is being played on the keyboard or the pads. */
  jamRegionId: string | undefined
}>(SubState) {
  static readonly empty = new CompositionAreaState({
    viewportInSeconds: 10,
    viewportInPixels: 100,
    selectedTrackId: undefined,
    selectedRegionId: undefined,
    clipboardRegion: undefined,
    jamRegionId: undefined,
  })
}

/**
 * For the commands that accept `undefined`, that value clears the field.
 */
export class SetSelectedTrack extends ValueCommand<string | undefined> {}
export class SetSelectedRegion extends ValueCommand<string | undefined> {}
export class SetViewportInSeconds extends ValueCommand<number> {}
export class SetViewportInPixels extends ValueCommand<number> {}
export class SetClipboardRegion extends ValueCommand<ClipboardRegion | undefined> {}
export class SetJamRegionId extends ValueCommand<string | undefined> {}

function checkRegion(root: RootState, trackId: string | undefined, regionId: string): void {
  if (trackId === undefined) throw new TypeError("can't select a region without a selected track")
  // A missing track and a missing region end in the same error, as the lookup yields nothing in
  // both cases.
  if (!root.get(ProjectState).project.getTrack(trackId)?.getRegion(regionId)) {
    throw new TypeError("can't select a region that's not part of the selected track")
  }
}

function requirePositive(name: string, size: number): void {
  // Written as a negation so that NaN fails as well: each comparison with it is false. Zero,
  // negative sizes and infinity are refused too.
  if (!(size > 0 && size < Number.POSITIVE_INFINITY)) throw new RangeError(`${name} must be positive`)
}

export class CompositionAreaSlice extends Slice {
  override readonly subStates = [CompositionAreaState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(CompositionAreaState))
      .on(SetSelectedTrack, ({ value: selectedTrackId }, run) => {
        // Otherwise the selected region would be left behind on a track that is no longer
        // selected. This throws even if the track stays the same.
        if (run.getSlice().selectedRegionId !== undefined) {
          throw new TypeError("can't change track selection when a region is selected")
        }
        run.modifySlice((area) => area.copy({ selectedTrackId }))
      })
      .on(SetSelectedRegion, ({ value: selectedRegionId }, run) => {
        // Clearing needs no lookup, so it also works when the region has already gone from the
        // project. The check reads the project from the root state, since this slice knows only
        // ids.
        if (selectedRegionId !== undefined) {
          checkRegion(run.rootState, run.getSlice().selectedTrackId, selectedRegionId)
        }
        run.modifySlice((area) => area.copy({ selectedRegionId }))
      })
      .on(SetViewportInSeconds, ({ value: viewportInSeconds }, run) => {
        requirePositive('viewportInSeconds', viewportInSeconds)
        run.modifySlice((area) => area.copy({ viewportInSeconds }))
      })
      .on(SetViewportInPixels, ({ value: viewportInPixels }, run) => {
        requirePositive('viewportInPixels', viewportInPixels)
        run.modifySlice((area) => area.copy({ viewportInPixels }))
      })
      .on(SetClipboardRegion, ({ value: clipboardRegion }, run) =>
        run.modifySlice((area) => area.copy({ clipboardRegion })),
      )
      .on(SetJamRegionId, ({ value: jamRegionId }, run) =>
        run.modifySlice((area) => area.copy({ jamRegionId })),
      ),
  ]
}
