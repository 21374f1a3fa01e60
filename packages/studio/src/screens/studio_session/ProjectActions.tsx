import { AudioState } from '@quavella/acp/audio/state/AudioState'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { SetProjectTitle } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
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

/** What the menu of the open project does. */
export class ProjectActions {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  readonly rename = (): Promise<void> => {
    const { store, deviceService, projectListService, snackBarService } = this.needs
    const { id, title } = this.project
    return renameProject(title, deviceService.isTablet, (name) =>
      tellFailure(snackBarService, async () => {
        await store.perform(new SetProjectTitle({ title: name }), 'persist')
        await projectListService.renameProject(id, name)
        await projectListService.refreshFolderSearchSkeletons()
      }),
    )
  }

  readonly changeTempo = (): Promise<void> => {
    const { deviceService, snackBarService, timestretchService } = this.needs
    return showModal(
      Modal.fullscreenForDevice<void>(
        (close) => (
          <ChangeTempo
            songBpm={this.project.bpm}
            onClose={close}
            onDone={async (bpm, adjustsAudio) => {
              const title = t.studio.changingTempo
              const change = (options: StretchOptions) => timestretchService.setBpm(bpm, options)
              if (await stretchSong({ snackBarService, title, adjustsAudio, change })) close()
            }}
          />
        ),
        deviceService.isTablet,
      ),
    )
  }

  readonly changeKey = (): Promise<void> => {
    const { deviceService, snackBarService, timestretchService } = this.needs
    return showModal(
      Modal.fullscreenForDevice<void>(
        (close) => (
          <ChangeKey
            musicKey={this.project.key}
            onClose={close}
            onDone={async (key, adjustsAudio) => {
              const title = t.studio.changingPitch
              const change = (options: StretchOptions) => timestretchService.setKey(key, options)
              if (await stretchSong({ snackBarService, title, adjustsAudio, change })) close()
            }}
          />
        ),
        deviceService.isTablet,
      ),
    )
  }

  readonly toggleMetronome = (): Promise<void> => {
    const { store, audioController } = this.needs
    const { metronomeState } = store.rootStateStream.value.get(AudioState)
    return audioController.setMetronomeState(metronomeState.toggleEnabled())
  }

  private get project(): Project {
    return this.needs.store.rootStateStream.value.get(ProjectState).project
  }
}
