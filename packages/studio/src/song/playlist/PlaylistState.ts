/*
 * Keeps in the store which song is listened to, whether the floating player shows and how the list
 * repeats. Each command replaces one field on a copy of the state, so the other two keep their
 * values. PlaylistPlaybackService joins two commands with andThen when song and visibility change
 * together.
 */
import { ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import type { ProjectListItemData } from '../projects/ProjectListService.ts'

/** In the order in which a button goes through them. */
export const repeatModes = ['none', 'all', 'single'] as const
export type PlaylistRepeatMode = (typeof repeatModes)[number]

/** What is listened to outside of the studio. */
export class PlaylistState extends data<{
  /**
   * Follows the player: it is set after a song has loaded, so during loading it still names the
   * earlier one. The service's holdPlayback goes back to that id.
   */
  currentItem: ProjectListItemData | undefined
  isFloatingPlayerVisible: boolean
  /**
   * At the end of the list 'none' rests on the first playable song and 'all' plays it.
   */
  repeatMode: PlaylistRepeatMode
}>(SubState) {
  static readonly empty = new PlaylistState({
    currentItem: undefined,
    isFloatingPlayerVisible: false,
    repeatMode: 'none',
  })
}

export class SetCurrentProjectListItem extends ValueCommand<ProjectListItemData | undefined> {}
export class SetFloatingPlayerVisible extends ValueCommand<boolean> {}
export class SetRepeatMode extends ValueCommand<PlaylistRepeatMode> {}

export class PlaylistSlice extends Slice {
  override readonly subStates = [PlaylistState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(PlaylistState))
      .on(SetCurrentProjectListItem, ({ value: currentItem }, run) =>
        run.modifySlice((playlist) => playlist.copy({ currentItem })),
      )
      .on(SetFloatingPlayerVisible, ({ value: isFloatingPlayerVisible }, run) =>
        run.modifySlice((playlist) => playlist.copy({ isFloatingPlayerVisible })),
      )
      .on(SetRepeatMode, ({ value: repeatMode }, run) =>
        run.modifySlice((playlist) => playlist.copy({ repeatMode })),
      ),
  ]
}
