/*
 * Turns requests about the selected track into commands, imports and messages. The track and the
 * project are read from the store at each access, and actions that cannot do without a track
 * return when none is selected. Mute, solo, delete and duplicate are performed with 'persist' and
 * an undo name, while sheets, editors and the selection change without them. Recording depends on
 * the answer about the microphone, and an unmute that would have no effect becomes an offer in the
 * snack bar.
 */
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import {
  removeSeenTrack,
  SetTrackMute,
  SetTrackSolo,
} from '@quavella/acp/project_management/commands/trackCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { Command } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Track } from '@quavella/qproject/tracks/Track'
import type { TrackingService } from '../../app/tracking/TrackingService.ts'
import { t } from '../../i18n/strings.ts'
import { duplicateTrack } from '../../song/edit/track_copies.ts'
import type { FileImportService } from '../../song/import/FileImportService.ts'
import { SetNoteScale } from '../../song/note_entry/NoteState.ts'
import { detectScale } from '../../song/note_entry/note_scale.ts'
import type { TransportService } from '../../song/transport/TransportService.ts'
import { CompositionAreaState } from '../../song/workspace/CompositionAreaState.ts'
import { selectTrack } from '../../song/workspace/composition_area_commands.ts'
import { PushStudioEditor, SetStudioSheet, type StudioEditor } from '../../song/workspace/StudioState.ts'
import { selectedTrack } from '../../song/workspace/selection.ts'
import type { StudioSheet } from '../../song/workspace/sheets.ts'
import { AsyncTextButton } from '../../ui/controls/AsyncTextButton.tsx'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import { isSilent } from '../arranger/timeline/trackRows.ts'
import type { MicrophoneAccess } from './MicrophoneAccess.tsx'
import styles from './TrackActions.module.css'

interface Parts {
  readonly store: BaseStore
  readonly audioController: Pick<AudioController, 'setTimelinePosition'>
  readonly fileImportService: FileImportService
  readonly microphoneAccess: MicrophoneAccess
  readonly snackBarService: Pick<SnackBarService, 'showSnackBar' | 'showSnackBarWithUndo'>
  readonly trackingService: Pick<TrackingService, 'logEvent'>
  readonly transportService: TransportService
}

/**
 * Called without an id, `selectTrack` selects nothing. Delete and close share this command.
 */
const deselect: Command = selectTrack().andThen(new SetStudioSheet(undefined))

/**
 * Closes the sheet before the editor is pushed, in one command.
 */
const openEditor = (editor: StudioEditor): Command =>
  new SetStudioSheet(undefined).andThen(new PushStudioEditor(editor))

/** What one can do to the selected track. */
export class TrackActions {
  private readonly parts: Parts

  constructor(parts: Parts) {
    this.parts = parts
  }

  /**
   * Not cached, so a read after a command has been performed gets the changed project.
   */
  private get project() {
    return this.parts.store.get(ProjectState).project
  }

  private get track(): Track | undefined {
    return selectedTrack(this.parts.store.get(CompositionAreaState), this.project)
  }

  async open(tool: StudioSheet): Promise<void> {
    await this.parts.store.perform(new SetStudioSheet(tool))
  }

  async edit(editor: StudioEditor): Promise<void> {
    await this.parts.store.perform(openEditor(editor))
  }

  async jam(): Promise<void> {
    const { track } = this
    if (!track) return
    // Gathers the notes of all note regions of the track. Without such regions the list is empty,
    // and the scale has to come from the key and the track.
    const notes = track.noteRegions.values.flatMap(({ noteData }) => noteData.notes)
    const scale = detectScale(this.project.key, notes, track)
    await this.parts.store.perform(openEditor('jam').andThen(new SetNoteScale(scale)))
  }

  /** At the playhead, in place of what is there. */
  async importFile(): Promise<void> {
    const { fileImportService, transportService, trackingService } = this.parts
    // Read before the import begins, so a playhead that moves on meanwhile does not shift the
    // place.
    const position = transportService.transportPositionStream.value
    // The track may be undefined here: an import does not require a selection.
    const track = await fileImportService.importAudioToTrack({ position, track: this.track })
    // Nothing is logged when the import yields no track.
    if (track) trackingService.logEvent('Add track', { action: 'Import', label: track.name })
  }

  async record(): Promise<void> {
    if (await this.parts.microphoneAccess.ask()) await this.edit('vocalEditor')
  }

  /** A track that is silent because another one plays alone can only join that one. */
  async toggleMute(): Promise<void> {
    const { track } = this
    if (!track) return
    // Goes by whether the track is silent, not by its own mute switch: an audible track gets
    // muted, a silent one unmuted.
    const mute = !isSilent(track)
    // Lifting the mute would not make this track sound while another one is soloed, so no mute
    // command is performed. A track that can be heard skips this branch and is muted as usual.
    if (!mute && track.mixerChannelState.otherChannelSolo) return this.offerSolo(track.id)
    const undoName = mute ? t.studio.muteTrack : t.studio.unmuteTrack
    await this.parts.store.perform(new SetTrackMute({ trackId: track.id, mute }), 'persist', undoName)
  }

  async toggleSolo(): Promise<void> {
    const { track } = this
    if (track) await this.solo(track.id, !track.mixerChannelState.soloed)
  }

  private async solo(trackId: string, solo: boolean): Promise<void> {
    const undoName = solo ? t.studio.soloTrack : t.studio.unsoloTrack
    await this.parts.store.perform(new SetTrackSolo({ trackId, solo }), 'persist', undoName)
  }

  /**
   * The button keeps the id it was made with, so a later press still concerns this track, even if
   * another one has been selected meanwhile.
   */
  private async offerSolo(trackId: string): Promise<void> {
    const trailing = (
      <AsyncTextButton
        className={styles.addToSolo}
        data-testid="snackbar-add-to-solo"
        onPress={() => this.solo(trackId, true)}
      >
        {t.studio.addToSolo}
      </AsyncTextButton>
    )
    await this.parts.snackBarService.showSnackBar(t.studio.cantUnmuteSolo, { trailing })
  }

  /** A song without tracks begins anew. */
  async delete(): Promise<void> {
    const { track } = this
    if (!track) return
    // A size of 1 means that the track about to go is the last one. The position is reset before
    // the removal.
    if (this.project.tracks.size === 1) await this.parts.audioController.setTimelinePosition(0)
    // Taken before the removal, for the message that follows it.
    const name = track.name.trim()
    // What is selected must be there.
    const remove = deselect.andThen(removeSeenTrack(track))
    // Deselecting and removing form one command under a single undo name.
    await this.parts.store.perform(remove, 'persist', t.studio.deleteTrack)
    await this.parts.snackBarService.showSnackBarWithUndo(t.studio.removedTrack({ name }))
  }

  async duplicate(): Promise<void> {
    const { track } = this
    if (!track) return
    const presets = this.parts.store.get(PresetsState)
    // The id of the copy is known once the duplication has run, so `bind` selects it from the
    // result, within the same command.
    const command = duplicateTrack(nameOfCopy(track.name), presets, track).bind(({ id }) => selectTrack(id))
    await this.parts.store.perform(command, 'persist', t.studio.duplicateTrack)
  }

  async close(): Promise<void> {
    await this.parts.store.perform(deselect)
  }
}

/** A copy of a copy is not named twice. */
function nameOfCopy(name: string): string {
  // The first prefix is the translated text with an empty name, cut at its end; the second also
  // recognises copies named in English when the language is another.
  const prefixes = [t.studio.copyOf({ name: '' }).trimEnd(), 'Copy of']
  // "Piano" gets the translated text around it, whereas "Copy of Piano" stays as it is. An empty
  // name stays empty.
  return name === '' || prefixes.some((prefix) => name.startsWith(prefix)) ? name : t.studio.copyOf({ name })
}
