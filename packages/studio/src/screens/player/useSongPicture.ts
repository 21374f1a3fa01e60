import { useSyncExternalStore } from 'react'
import type { SongPicture } from '../../song/projects/SongPicture.ts'
import type { SongPictureService } from '../../song/projects/SongPictureService.ts'

export type SongPictures = Pick<SongPictureService, 'changes' | 'get'>

/** None for a song that this device has never seen. */
export const useSongPicture = (pictures: SongPictures, projectId: string): SongPicture | undefined =>
  useSyncExternalStore(
    (onChange) => pictures.changes.add(onChange),
    () => pictures.get(projectId),
  )
