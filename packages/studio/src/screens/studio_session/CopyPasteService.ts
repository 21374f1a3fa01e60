/*
 * Copies, cuts and pastes one region through the clipboard in the store. Copy and cut put the
 * region there with the id of its project, and paste compares that id with the open project's. A
 * region from elsewhere gets content of its own before it is inserted. Cut and paste are persisted
 * under a title, whereas copying changes nothing but the clipboard.
 */
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { Command } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { NoteRegion } from '@quavella/qproject/regions/NoteRegion'
import type { Region } from '@quavella/qproject/regions/Region'
import { VideoRegion } from '@quavella/qproject/regions/VideoRegion'
import type { Track } from '@quavella/qproject/tracks/Track'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { t } from '../../i18n/strings.ts'
import { onlyIn } from '../../song/edit/onlyIn.ts'
import { buildPasteRegionCommand, removeRegion } from '../../song/edit/track_util.ts'
import type { TransportService } from '../../song/transport/TransportService.ts'
import { type ClipboardRegion, SetClipboardRegion } from '../../song/workspace/CompositionAreaState.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'

interface Parts {
  readonly store: BaseStore
  readonly audioController: Pick<AudioController, 'setTimelinePosition' | 'inflateAudioBlob'>
  readonly transportService: TransportService
  readonly snackBarService: Pick<SnackBarService, 'showSnackBar' | 'showSnackBarWithUndo'>
}

/**
 * The kinds have to match: notes go on a note track and audio on an audio track. A video region
 * fits neither, and a missing entry or track gives false.
 */
export const canPaste = (entry: ClipboardRegion | undefined, track: Track | undefined): boolean =>
  (entry?.region instanceof NoteRegion && track?.isNote === true) ||
  (entry?.region instanceof AudioRegion && track?.isAudio === true)

/** The studio's clipboard, which holds one region, also when another project is opened. */
export class CopyPasteService {
  private readonly parts: Parts

  constructor(parts: Parts) {
    this.parts = parts
  }

  private get project() {
    return this.parts.store.get(ProjectState).project
  }

  /**
   * A video region is passed over without a message, and the clipboard keeps what it had.
   */
  async copyRegion(region: Region): Promise<void> {
    if (region instanceof VideoRegion) return
    await this.parts.store.perform(this.keep(region))
    const { name } = region
    await this.parts.snackBarService.showSnackBar(
      name ? t.studio.copiedNamed({ name }) : t.studio.copiedRegion,
    )
  }

  /** What follows belongs to the same edit. */
  async cutRegion(followUp: Command, regionId: string, trackId: string): Promise<void> {
    const region = this.project.getTrack(trackId)?.getRegion(regionId)
    if (!region || region instanceof VideoRegion) return
    // Clipboard, removal and follow-up are one command, performed under one title. When the region
    // isn't found, none of them happens.
    const cut = this.keep(region).andThen(removeRegion(regionId)).andThen(followUp)
    await this.parts.store.perform(cut, 'persist', t.studio.cutRegion)
    const { name } = region
    await this.parts.snackBarService.showSnackBarWithUndo(
      name ? t.studio.cutNamed({ name }) : t.studio.cutRegion,
    )
  }

  /** At the playhead, which then goes to its end: the next one follows it. */
  async pasteRegion(
    { region, sourceProjectId }: ClipboardRegion,
    select: (pasted: Region) => Command,
    trackId: string,
  ): Promise<void> {
    const { store, audioController, transportService, snackBarService } = this.parts
    // The id is taken before anything is awaited. `onlyIn` gets it below, because another project
    // may be open by the time the content has been copied.
    const { id, tempo } = this.project
    const isForeign = sourceProjectId !== id
    // Copying foreign audio starts from its blob, so audio that isn't loaded ends here with a
    // message and no edit.
    if (isForeign && region instanceof AudioRegion && !region.audioData.isLoaded) {
      await snackBarService.showSnackBar(t.studio.cantPasteAudio)
      return
    }
    // The playhead is read before the copying, which can take a while: the region lands where the
    // playhead was when the paste began.
    const beat = transportService.currentBeat(tempo)
    const own = isForeign ? await this.copyContent(region) : region
    // `select` needs the region as it was inserted, hence `bind`. `replace` makes that region the
    // answer of the whole command, which `perform` then hands back.
    const paste = buildPasteRegionCommand(own, trackId, beat).bind((pasted) => select(pasted).replace(pasted))
    const pasted = await store.perform(onlyIn(id, paste), 'persist', t.studio.pasteRegion)
    // A region pasted at beat 8 that ends at 12 moves the playhead to 12, where the next paste
    // begins. Without a pasted region the playhead stays.
    if (pasted) await audioController.setTimelinePosition(pasted.endPosition)
  }

  private keep(region: Region): Command {
    return new SetClipboardRegion({ region, sourceProjectId: this.project.id })
  }

  /** Nothing that another project has on the service can be used here. */
  private async copyContent(region: Region): Promise<Region> {
    // The notes stay the same, but the data that holds them gets a new id.
    if (region instanceof NoteRegion) {
      return region.copy({ noteData: NoteData.create(createUuid(), undefined, region.noteData.notes) })
    }
    if (!(region instanceof AudioRegion)) return region
    const { audioData } = region
    // The audio data is derived from the inflated blob, so the pasted region doesn't share the
    // data object of the one in the clipboard.
    const blob = await this.parts.audioController.inflateAudioBlob(audioData.blob)
    return region.copy({ audioData: audioData.derive(blob) })
  }
}
