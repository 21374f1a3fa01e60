/*
 * Carries out what the project menu offers: renaming, tempo, key and metronome. Tempo and key take
 * the same path through `change`, which shows a dialog, hands its value to the timestretch service
 * by way of `stretchSong`, and closes once that has worked. Renaming writes to the store first and
 * to the service afterwards. The project and the metronome state are read from the store when an
 * action runs.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { SetProjectTitle } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { MusicKey } from '@quavella/qpitch/MusicKey'
import type { Project } from '@quavella/qproject/project/Project'
import type { ReactNode } from 'react'
import type { DeviceService } from '../../app/device/DeviceService.ts'
import { t } from '../../i18n/strings.ts'
import { renameProject } from '../../song/projects/namePrompts.tsx'
import type { ProjectListService } from '../../song/projects/ProjectListService.ts'
import type { StretchOptions, TimestretchService } from '../../song/timestretch/TimestretchService.ts'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'
import { Modal } from '../../ui/modal/Modal.ts'
import { showModal } from '../../ui/modal/showModal.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'
import { ChangeKey } from '../arranger/dialogs/ChangeKey.tsx'
import { ChangeTempo } from '../arranger/dialogs/ChangeTempo.tsx'
import { stretchSong } from '../arranger/dialogs/stretchSong.ts'

interface Needs {
  readonly store: BaseStore
  readonly audioController: AudioController
  readonly deviceService: DeviceService
  readonly projectListService: ProjectListService
  readonly snackBarService: SnackBarService
  readonly timestretchService: TimestretchService
}

/**
 * What a dialog gets to answer with. The promise of `onDone` also resolves when the change didn't
 * work, so it doesn't tell that the dialog has closed.
 */
interface Answers<Value> {
  readonly onClose: () => void
  readonly onDone: (value: Value, adjustsAudio: boolean) => Promise<void>
}

/** What the menu of the open project does. */
export class ProjectActions {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  /**
   * An arrow function in a field, like the other actions, so it can be handed to a button without
   * losing `this`. The `renameProject` called directly is the imported prompt; the one of
   * `projectListService` tells the service.
   */
  readonly rename = (): Promise<void> => {
    const { store, deviceService, projectListService, snackBarService } = this.needs
    // Read before the prompt opens: the service is told about the song that the prompt was opened
    // for.
    const { id, title } = this.project
    return renameProject(title, deviceService.isTablet, (name) =>
      tellFailure(snackBarService, async () => {
        // The app keeps this until the service can be reached.
        await store.perform(new SetProjectTitle({ title: name }), 'persist')
        // When this fails, the song keeps its new title, the refresh is skipped and `tellFailure`
        // reports the error.
        await projectListService.renameProject(id, name)
        await projectListService.refreshFolderSearchSkeletons()
      }),
    )
  }

  readonly changeTempo = (): Promise<void> =>
    this.change(
      t.studio.changingTempo,
      (bpm: number, options) => this.needs.timestretchService.setBpm(bpm, options),
      (answers) => <ChangeTempo songBpm={this.project.bpm} {...answers} />,
    )

  /**
   * Differs from the tempo only in the message, the service method and the dialog. `change` infers
   * the type of its value from these.
   */
  readonly changeKey = (): Promise<void> =>
    this.change(
      t.studio.changingPitch,
      (key: MusicKey, options) => this.needs.timestretchService.setKey(key, options),
      (answers) => <ChangeKey musicKey={this.project.key} {...answers} />,
    )

  readonly toggleMetronome = (): Promise<void> => {
    const { store, audioController } = this.needs
    const { metronomeState } = store.get(AudioState)
    // The toggled state goes to the audio controller, and nothing is written to the store from
    // here.
    return audioController.setMetronomeState(metronomeState.toggleEnabled())
  }

  /** The dialog stays open until the whole song follows the new value. */
  private change<Value>(
    title: string,
    stretch: (value: Value, options: StretchOptions) => Promise<void>,
    dialog: (answers: Answers<Value>) => ReactNode,
  ): Promise<void> {
    const { deviceService, snackBarService } = this.needs
    // The modal supplies `onClose`, so the dialog can only be built once the modal asks for it.
    const show = (onClose: () => void) =>
      dialog({
        onClose,
        // The value comes from the dialog and the options come from `stretchSong`; `change` brings
        // the two together. If `stretchSong` answers false, the dialog stays open and another
        // value can be tried.
        async onDone(value, adjustsAudio) {
          const change = (options: StretchOptions) => stretch(value, options)
          if (await stretchSong({ snackBarService, title, adjustsAudio, change })) onClose()
        },
      })
    return showModal(Modal.fullscreenForDevice<void>(show, deviceService.isTablet))
  }

  /**
   * Looked up on each use, so a dialog starts from the tempo or key that the song has at that
   * moment.
   */
  private get project(): Project {
    return this.needs.store.get(ProjectState).project
  }
}
