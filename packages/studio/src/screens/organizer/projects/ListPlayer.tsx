/*
 * Shows the small player over a list and opens two modals from it: the detailed player, and from
 * there the folder picker. Skipping goes to the playback of the list, stopping to the playlist
 * service. Moves go to the folders API and are followed by a refresh of the folders in the store,
 * from which the picker reads. Both modals are given the store explicitly.
 */
import type { Named } from '../../../services/Services.ts'
import type { ProjectListItemData } from '../../../song/projects/ProjectListService.ts'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { DynamicSizeSheet, Modal } from '../../../ui/modal/Modal.ts'
import { showModal } from '../../../ui/modal/showModal.ts'
import { StoreContext, useStore } from '../../../ui/store/useSubState.ts'
import { DetailedPlayer } from '../../player/DetailedPlayer.tsx'
import { FloatingPlayer } from '../../player/FloatingPlayer.tsx'
import type { ListPlayback, PlayerNeeds } from '../../player/ListPlayback.ts'
import { FolderPicker } from './FolderPicker.tsx'

export type ListPlayerNeeds = PlayerNeeds &
  Named<'DeviceService' | 'ExportService' | 'FoldersApi' | 'ProjectListService'>

interface Props {
  services: ListPlayerNeeds
  playback: ListPlayback
  onOpenStudio: (projectId: string) => void
}

/** What floats over a list of songs while one of them plays, and what opens from it. */
export function ListPlayer({ services, playback, onOpenStudio }: Props) {
  // Taken here and passed on through a StoreContext inside each modal: a modal's content isn't
  // drawn below this component, so it wouldn't find the store by itself.
  const store = useStore()
  const { audioPlayerHandler, deviceService, exportService, foldersApi, playlistPlaybackService } = services
  const { isTablet } = deviceService

  // The modal is built for the item that is playing when it is opened. Moving and exporting start
  // from the project id that the player hands back.
  const openDetailed = (item: ProjectListItemData) =>
    showModal(
      Modal.fullscreenForDevice<void>(
        (close) => (
          <StoreContext value={store}>
            <DetailedPlayer
              services={services}
              isTablet={isTablet}
              item={item}
              onSkip={(direction) => void playback.skip(direction)}
              onClose={close}
              onOpenStudio={onOpenStudio}
              onExport={(projectId) => void exportService.showExportSheet(projectId)}
              onMove={(projectId) => void openFolderPicker(projectId)}
            />
          </StoreContext>
        ),
        isTablet,
      ),
      {
        dialogConstraints: { maxHeight: 'calc(100% - 48px)' },
        ...(isTablet && { backgroundColor: 'transparent' }),
      },
    )

  // Answers whether both steps worked; a failure is told in the snack bar rather than thrown.
  const move = (projectId: string, folderId: number) =>
    tellFailure(services.snackBarService, async () => {
      // The API takes the folder's id as text, while the folders in the store have a number.
      await foldersApi.moveProject1(projectId, String(folderId))
      // Must follow the move, or the store would be filled with the folders as they were before.
      await services.projectListService.refreshFolderSearchSkeletons()
    })

  // Answers whether the folder was created, not whether the project got there. The inner move
  // tells its own failure and resolves to false instead of throwing, so this still answers true
  // and the picker closes. Otherwise a second try would create the folder twice.
  const moveToNew = (projectId: string, name: string) =>
    tellFailure(services.snackBarService, async () => {
      const { id } = await foldersApi.createFolder1(name)
      if (id !== undefined) await move(projectId, id)
    })

  // Opened from inside the detailed player, as a further modal. FolderPicker doesn't know the
  // services: it gets the two moves with the project already bound.
  const openFolderPicker = (projectId: string) =>
    showModal(
      new DynamicSizeSheet<void>((close) => (
        <StoreContext value={store}>
          <FolderPicker
            projectId={projectId}
            isTablet={isTablet}
            onMove={(folderId) => move(projectId, folderId)}
            onMoveToNew={(name) => moveToNew(projectId, name)}
            onClose={close}
          />
        </StoreContext>
      )),
    )

  return (
    <FloatingPlayer
      player={audioPlayerHandler}
      isTablet={isTablet}
      pictures={services.songPictureService}
      onStop={() => void playlistPlaybackService.stopPlayback()}
      onSkip={(direction) => void playback.skip(direction)}
      onOpen={(item) => void openDetailed(item)}
    />
  )
}
