/*
 * Remembers in the store, under the id of a track, the text last searched for among its presets.
 * SetPresetSearchQuery puts one entry into the map and leaves those of other tracks alone, while
 * ResetPresetBrowserState goes back to the empty state for all tracks at once.
 */
import { Command } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import { sameFields } from '@quavella/qutils/equals'
import { SortedMap } from '@quavella/qutils/SortedMap'

/** What was searched for last among the presets, for each track. It lasts until the studio closes. */
export class PresetBrowserState extends data<{ searchQueryByTrackId: SortedMap<string> }>(SubState) {
  static readonly empty = new PresetBrowserState({ searchQueryByTrackId: SortedMap.empty })

  /**
   * Compares the fields rather than the identity of the two states.
   */
  equals(other: unknown): boolean {
    return sameFields(this, other)
  }
}

export class SetPresetSearchQuery extends Command {
  readonly trackId: string
  /**
   * Stored as it was given, replacing the track's earlier text; nothing is trimmed here.
   */
  readonly query: string

  constructor(trackId: string, query: string) {
    super()
    this.trackId = trackId
    this.query = query
  }
}

export class ResetPresetBrowserState extends Command {}

export class PresetBrowserSlice extends Slice {
  override readonly subStates = [PresetBrowserState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(PresetBrowserState))
      .on(SetPresetSearchQuery, ({ trackId, query }, run) =>
        run.modifySlice((browser) =>
          browser.copy({ searchQueryByTrackId: browser.searchQueryByTrackId.set(trackId, query) }),
        ),
      )
      .on(ResetPresetBrowserState, (_, run) => run.modifySlice(() => PresetBrowserState.empty)),
  ]
}
