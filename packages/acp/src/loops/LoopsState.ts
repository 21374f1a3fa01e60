import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import type { SortedMap } from '@quavella/qutils/SortedMap'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'
import { AddToView } from '../catalogues/catalogueState.ts'
import { Views } from '../catalogues/Views.ts'

/** The loops that songs can be made of. */
export class LoopsState extends data<{ views: Views<Loop1> }>(SubState) {
  static readonly empty = new LoopsState({ views: Views.empty })

  /** By id. */
  get loops(): SortedMap<Loop1> {
    return this.views.entries
  }
}

export class AddLoops extends AddToView<Loop1> {}
