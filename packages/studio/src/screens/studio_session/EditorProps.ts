import type { StudioEditorController } from './EditorAnimations.ts'
import type { StudioSession } from './StudioSession.ts'

/** What an editor gets: a panel of `SplitViewBottomScaffold` that closes by `editorController`. */
export interface EditorProps {
  readonly session: StudioSession
  readonly editorController: StudioEditorController
  /** The selected track; the loop browser also opens without one. */
  readonly trackId: string
}
