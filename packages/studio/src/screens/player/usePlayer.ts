import { useEffect, useEffectEvent, useRef, useSyncExternalStore } from 'react'
import type { Named } from '../../services/Services.ts'
import type { AudioPlayerHandler, SkipDirection } from '../../song/playlist/AudioPlayerHandler.ts'
import { PlaylistState } from '../../song/playlist/PlaylistState.ts'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'
import { useSubState } from '../../ui/store/useSubState.ts'

export type PlayerNeeds = Named<'AudioPlayerHandler' | 'PlaylistPlaybackService' | 'SnackBarService'>

export const useIsPlaying = (player: AudioPlayerHandler): boolean =>
  useSyncExternalStore(
    (onChange) => player.changes.add(onChange),
    () => player.isPlaying,
  )

/** Lets the user listen to the songs of a list, in its order; none while that isn't known. */
export function usePlayer(services: PlayerNeeds, projectIds: readonly string[] | undefined) {
  const { audioPlayerHandler, playlistPlaybackService: playlist, snackBarService } = services
  const isPlaying = useIsPlaying(audioPlayerHandler)
  const currentId = useSubState(PlaylistState, ({ currentItem }) => currentItem?.project.id)

  const known = useRef<readonly string[]>([])
  const sync = useEffectEvent(() => {
    const before = known.current
    known.current = projectIds ?? []
    // A list below another page also changes, and has nothing to do with the songs of that.
    const isOthers = currentId !== undefined && before.length > 0 && !before.includes(currentId)
    if (projectIds && !isOthers) void playlist.syncPlaylist(projectIds)
  })
  const order = projectIds?.join()
  useEffect(() => sync(), [order])

  /** Another list may have been shown since. */
  const inThisList = (work: () => Promise<unknown>) =>
    tellFailure(snackBarService, async () => {
      if (projectIds) await playlist.syncPlaylist(projectIds)
      await work()
    })

  return {
    playingId: isPlaying ? currentId : undefined,
    togglePlay: (projectId: string) =>
      isPlaying && projectId === currentId
        ? playlist.stopPlayback()
        : inThisList(() => playlist.startPlayback(projectId)),
    skip: (direction: SkipDirection) => inThisList(() => playlist.skipToAdjacentProject(direction)),
  }
}
