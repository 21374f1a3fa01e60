import { Command, ValueCommand } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { Slice } from '@quavella/freedux/Slice'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'
import { sameFields } from '@quavella/qutils/equals'
import type { Loop1 } from '@quavella/qv_api_client/catalogues/Loop1'

/** What others see of the loop browser. Its search lasts until the studio closes. */
export class LoopBrowserState extends data<{
  searchQuery: string
  /** The loop that is being heard. */
  previewingLoop?: Loop1 | undefined
  /** Keys of the tags to filter by, each once and in order. */
  selectedTagNames: readonly string[]
}>(SubState) {
  static readonly empty = new LoopBrowserState({ searchQuery: '', selectedTagNames: [] })

  equals(other: unknown): boolean {
    return sameFields(this, other)
  }
}

export class SetLoopSearchQuery extends ValueCommand<string> {}
export class SetPreviewingLoop extends ValueCommand<Loop1 | undefined> {}
export class SetSelectedTagNames extends ValueCommand<Iterable<string>> {}
/** Forgets the loop that is being heard, and the search too. */
export class ResetLoopBrowserState extends Command {
  readonly keepsSearch: boolean

  constructor({ keepsSearch }: { keepsSearch: boolean }) {
    super()
    this.keepsSearch = keepsSearch
  }
}

export class LoopBrowserSlice extends Slice {
  override readonly subStates = [LoopBrowserState.empty]
  override readonly interpreters = [
    new Interpreter(RootState.lens(LoopBrowserState))
      .on(SetLoopSearchQuery, ({ value: searchQuery }, run) =>
        run.modifySlice((browser) => browser.copy({ searchQuery })),
      )
      .on(SetPreviewingLoop, ({ value: previewingLoop }, run) =>
        run.modifySlice((browser) => browser.copy({ previewingLoop })),
      )
      .on(ResetLoopBrowserState, ({ keepsSearch }, run) =>
        run.modifySlice((browser) =>
          keepsSearch ? browser.copy({ previewingLoop: undefined }) : LoopBrowserState.empty,
        ),
      )
      .on(SetSelectedTagNames, ({ value }, run) =>
        run.modifySlice((browser) => browser.copy({ selectedTagNames: [...new Set(value)].sort() })),
      ),
  ]
}
