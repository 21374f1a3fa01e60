import { useState } from 'react'
import type { ProjectListItemData } from '../../../song/projects/ProjectListService.ts'
import { TrackLanes } from '../../player/TrackLanes.tsx'
import styles from './Projects.module.css'

/** The picture of a song: its cover, or where its first tracks play. */
export function ProjectPreview({ item }: { item: ProjectListItemData | undefined }) {
  const [broken, setBroken] = useState<string>()
  if (!item) return <div className={styles.preview} data-loading aria-hidden="true" />
  const cover = item.coverPhotoIconUrl?.trim()
  return (
    <div className={styles.preview} aria-hidden="true">
      {cover && cover !== broken ? (
        <img src={cover} alt="" onError={() => setBroken(cover)} />
      ) : (
        <TrackLanes item={item} />
      )}
    </div>
  )
}
