/*
 * Turns requests about the selected region into commands on the store. Actions that need a region
 * or track look them up afresh in the current state and do nothing when they are absent. Edits are
 * performed with 'persist' and a label, whereas opening a sheet or closing just changes what is
 * shown. Cut, copy and paste go through the copy and paste service, and repeating through the
 * timeline actions. Duplication also moves the playhead, so the timeline is told of it before it
 * has finished.
 */
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { GetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { type Command, program } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { ignored } from '@quavella/qutils/promises'
import { t } from '../../i18n/strings.ts'
import { clearTrackSpace, copyRegions, removeRegion, splitRegions } from '../../song/edit/track_util.ts'
import { SetNoteScale } from '../../song/note_entry/NoteState.ts'
import { detectScale } from '../../song/note_entry/note_scale.ts'
import type { TransportService } from '../../song/transport/TransportService.ts'
import { CompositionAreaState, SetSelectedRegion } from '../../song/workspace/CompositionAreaState.ts'
import { PushStudioEditor, SetStudioSheet } from '../../song/workspace/StudioState.ts'
import { selectedRegion, selectedTrack } from '../../song/workspace/selection.ts'
import type { StudioSheet } from '../../song/workspace/sheets.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import type { Timeline } from '../arranger/timeline/Timeline.ts'
import type { TimelineActions } from '../arranger/timeline/TimelineActions.ts'
import type { CopyPasteService } from './CopyPasteService.ts'

interface Parts {
  readonly store: BaseStore
  readonly audioController: Pick<AudioController, 'setTimelinePosition'>
  readonly copyPasteService: CopyPasteService
  readonly snackBarService: Pick<SnackBarService, 'showSnackBarWithUndo'>
  readonly transportService: TransportService
  readonly timeline: Pick<Timeline, 'arrival'>
  readonly timelineActions: TimelineActions
}

/**
 * Gives up the region before the sheet changes. Split, delete, cut and close share this one value.
 */
const backToTrack: Command = new SetSelectedRegion(undefined).andThen(new SetStudioSheet('trackInspector'))

/** What one can do to the selected region. */
export class RegionActions {
  private readonly parts: Parts

  constructor(parts: Parts) {
    this.parts = parts
  }

  /**
   * Both states come from the same root value, so the track and region fit the project returned
   * with them. It is worked out on each access: what a caller took from it still shows the state
   * before its own commands.
   */
  private get selection() {
    const root = this.parts.store.rootStateStream.value
    const [area, { project }] = [root.get(CompositionAreaState), root.get(ProjectState)]
    return { project, track: selectedTrack(area, project), region: selectedRegion(area, project), area }
  }

  async open(tool: StudioSheet): Promise<void> {
    await this.parts.store.perform(new SetStudioSheet(tool))
  }

  async repeat(): Promise<void> {
    const { track, region } = this.selection
    if (track && region) await this.parts.timelineActions.openRegionTool('repeatTool', track.id, region.id)
  }

  async editNotes(): Promise<void> {
    const { project, track, region } = this.selection
    if (!track || !(region instanceof NoteRegion)) return
    // The scale comes from this region's notes alone, together with the key of the project, and is
    // set in the same command that opens the sequencer.
    const scale = detectScale(project.key, region.noteData.notes, track)
    await this.parts.store.perform(
      new SetStudioSheet(undefined)
        .andThen(new PushStudioEditor('sequencer'))
        .andThen(new SetNoteScale(scale)),
    )
  }

  /** Selects what begins at the playhead. */
  async split(): Promise<void> {
    const { project, region } = this.selection
    if (!region) return
    const beat = this.parts.transportService.currentBeat(project.tempo)
    // Runs with the result of the split: of two pieces the second is selected, a single piece is
    // selected itself, and an empty result leads back to the track.
    const command = splitRegions([region.id], beat).bind((pieces) => {
      const piece = pieces[1] ?? pieces[0]
      return piece ? new SetSelectedRegion(piece.id) : backToTrack
    })
    await this.parts.store.perform(command, 'persist', t.studio.splitRegion)
  }

  /** The copy follows the region, and the playhead goes there. */
  async duplicate(): Promise<void> {
    const { region } = this.selection
    if (!region) return
    const { store, audioController, timeline } = this.parts
    // Not awaited yet, because the timeline must hold the promise while the copy is still being
    // made. The playhead moves after the command has succeeded, to the end of the original region,
    // where the copy begins.
    const duplication = store
      .perform(copyBehind(region.id), 'persist', t.studio.repeatRegion)
      .then(() => audioController.setTimelinePosition(region.endPosition))
    timeline.arrival = ignored(duplication)
    // Waits for the promise itself and not for the `ignored` one, so a failure reaches the caller.
    await duplication
  }

  async delete(): Promise<void> {
    const { region } = this.selection
    if (!region) return
    await this.parts.store.perform(
      removeRegion(region.id).andThen(backToTrack),
      'persist',
      t.studio.deleteRegion,
    )
    // `region` was read before the removal, so its name is still at hand.
    await this.parts.snackBarService.showSnackBarWithUndo(t.studio.removedRegion({ name: region.name }))
  }

  async cut(): Promise<void> {
    const { track, region } = this.selection
    if (track && region) await this.parts.copyPasteService.cutRegion(backToTrack, region.id, track.id)
  }

  async copy(): Promise<void> {
    const { region } = this.selection
    if (region) await this.parts.copyPasteService.copyRegion(region)
  }

  async paste(): Promise<void> {
    const { area, track } = this.selection
    // Needs a selected track but no selected region: what is pasted comes from the clipboard.
    if (!area.clipboardRegion || !track) return
    const select = (pasted: Region) =>
      new SetSelectedRegion(pasted.id).andThen(new SetStudioSheet('regionInspector'))
    await this.parts.copyPasteService.pasteRegion(area.clipboardRegion, select, track.id)
  }

  async close(): Promise<void> {
    await this.parts.store.perform(backToTrack)
  }
}

/**
 * Looks the region up by its id when the command runs, and ends without a change if it is gone by
 * then.
 */
const copyBehind = (regionId: string): Command =>
  program(function* () {
    const project = yield* new GetProject()
    const track = project.trackForRegion(regionId)
    const region = track?.getRegion(regionId)
    if (!track || !region) return
    const { endBeat, length } = region
    // Must come before the copying, or the new copy would lie in the range that is cleared. The
    // later beat is passed first: a region from beat 4 to 8 has beats 8 to 12 cleared, and its
    // copy, moved by 4, starts at 8.
    yield* clearTrackSpace(new Set(), track.id, endBeat + length, endBeat)
    const [copy] = yield* copyRegions([regionId], length)
    // Without a copy this is undefined, which leaves no region selected.
    yield* new SetSelectedRegion(copy?.id)
  })
