import { useState } from 'react'
import type { SongPicture } from '../../../song/projects/SongPicture.ts'
import { TrackLanes } from '../../player/TrackLanes.tsx'
import styles from './Projects.module.css'

interface Props {
  cover: string | undefined
  /** None while nothing is known of the song. */
  picture: SongPicture | undefined
}

/** The picture of a song: its cover, or what its tracks play. */
export function ProjectPreview({ cover: address, picture }: Props) {
  const [broken, setBroken] = useState<string>()
  const cover = address?.trim()
  if (!cover && !picture) return <div className={styles.preview} data-loading aria-hidden="true" />
  return (
    <div className={styles.preview} aria-hidden="true">
      {cover && cover !== broken ? (
        <img src={cover} alt="" onError={() => setBroken(cover)} />
      ) : (
        picture && <TrackLanes picture={picture} />
      )}
    </div>
  )
}
