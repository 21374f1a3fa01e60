/*
 * Renames the open project and switches the metronome, reading the store at the moment of the
 * call. Both actions are arrow functions in fields, so a menu can take them as plain callbacks
 * without losing `this`.
 */
import { AudioState } from '@quavella/acp/audio/AudioState'
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { SetProjectTitle } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import type { DeviceService } from '../../../applications/device/DeviceService.ts'
import type { ProjectListService } from '../../../creator/projects/ProjectListService.ts'
import { renameProject } from '../../organizer/folders/namePrompts.tsx'

interface Needs {
  readonly store: BaseStore
  readonly audioController: AudioController
  readonly deviceService: DeviceService
  readonly projectListService: ProjectListService
}

/** What the menu of the open project does. */
export class ProjectActions {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  readonly rename = (): Promise<void> => {
    const { store, deviceService, projectListService } = this.needs
    // Read before the prompt opens: the title fills it, and the id is the one that the project
    // list gets later.
    const { id, title } = store.rootStateStream.value.get(ProjectState).project
    return renameProject(title, deviceService.isTablet, async (name) => {
      // The open project changes first, then the list, then the skeletons for the search, which
      // need the new name to be in place. Each step waits for the one before, so a failure leaves
      // out the rest.
      await store.perform(new SetProjectTitle({ title: name }), 'persist')
      await projectListService.renameProject(id, name)
      await projectListService.refreshFolderSearchSkeletons()
    })
  }

  readonly toggleMetronome = (): Promise<void> => {
    const { store, audioController } = this.needs
    const { metronomeState } = store.rootStateStream.value.get(AudioState)
    return audioController.setMetronomeState(metronomeState.toggleEnabled())
  }
}
