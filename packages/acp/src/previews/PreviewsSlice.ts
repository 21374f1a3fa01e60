import { Command } from '@quavella/freedux/Command'
import { Interpreter } from '@quavella/freedux/Interpreter'
import { RootState } from '@quavella/freedux/RootState'
import { type Controller, forAll, Slice } from '@quavella/freedux/Slice'
import type { BaseStore } from '@quavella/freedux/Store'
import { SubState } from '@quavella/freedux/SubState'
import { data } from '@quavella/qutils/data'

/** A short sound that plays on its own, apart from the project. */
interface PreviewResource {
  readonly id: string
}

interface PreviewPlayer {
  dispose(): Promise<void>
}

class PreviewsState extends data<{ previews: readonly PreviewResource[] }>(SubState) {
  static readonly empty = new PreviewsState({ previews: [] })
}

class ClearPreviews extends Command {}

const previewsInterpreter = new Interpreter(RootState.lens(PreviewsState)).on(ClearPreviews, (_, run) =>
  run.modifySlice(() => PreviewsState.empty),
)

/** A place for sounds that play apart from the project, still without any: loops and presets play by `AudioPreviewController`. */
export class PreviewsSlice extends Slice {
  override readonly subStates = [PreviewsState.empty]
  override readonly interpreters = [previewsInterpreter]
  override readonly controllers = [new PreviewsController()]
}

class PreviewsController implements Controller {
  /** By the id of what they play. */
  readonly players = new Map<string, PreviewPlayer>()

  async init(store: BaseStore): Promise<void> {
    await store.perform(new ClearPreviews())
  }

  async dispose(): Promise<void> {
    await forAll([...this.players.values()], (player) => player.dispose())
    this.players.clear()
  }
}
