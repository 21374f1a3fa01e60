import type { StudioEditor } from '../../song/workspace/StudioState.ts'
import { AnimationValue } from '../../ui/motion/AnimationValue.ts'
import { easeInQuad, easeOutQuad } from '../../ui/motion/curves.ts'

/** The movements of the editors: the first one slides up over the timeline, further ones over those below them. */
export class EditorAnimations {
  readonly splitView = new AnimationValue()
  readonly stack = new AnimationValue()
  /** Where they are on screen. */
  readonly frame: { current: HTMLDivElement | null } = { current: null }
  /** What stands above them, and moves with them. */
  readonly transportBar: { current: HTMLDivElement | null } = { current: null }

  /** Calls back whenever an editor is out of sight. Answers how to stop. */
  onCollapsed(listener: () => void): () => void {
    const stops = [this.splitView, this.stack].map((animation) =>
      animation.onStatus((status) => {
        if (status === 'dismissed') listener()
      }),
    )
    return () => {
      for (const stop of stops) stop()
    }
  }

  /**
   * Of several editors the top one rises over the others, which stay in their places when it goes. Answers whether these
   * were on their way out: then it takes their place.
   */
  restack(before: number, now: number): boolean {
    if (now !== before) this.stack.reset(now < before && now > 1 ? 1 : 0)
    const isReplacing = now > before && this.splitView.status === 'reverse'
    if (isReplacing) void this.splitView.forwardTo(1, easeOutQuad)
    return isReplacing
  }

  async collapseAll(): Promise<void> {
    const open = [this.stack, this.splitView].filter(({ status }) => status !== 'dismissed')
    await Promise.all(open.map((animation) => animation.backTo(0, easeInQuad)))
  }
}

/** What editors see of the stack that they lie in. */
export class StudioEditorController {
  private readonly animations: EditorAnimations
  /** The top one first. */
  private readonly editors: readonly StudioEditor[]

  constructor(animations: EditorAnimations, editors: readonly StudioEditor[]) {
    this.animations = animations
    this.editors = editors
  }

  /** The movement of the top editor. */
  get resizeAnimationController(): AnimationValue {
    return this.editors.length < 2 ? this.animations.splitView : this.animations.stack
  }

  /** The editor can have the focus and be closed from now on. It comes into sight once it is ready. */
  async expandEditorView(ready: Promise<unknown>): Promise<void> {
    const { resizeAnimationController: animation } = this
    if (await animation.waitFor(ready)) await animation.forwardTo(1, easeOutQuad)
  }

  /** The editor leaves the stack once it is out of sight. */
  collapseEditorView(): Promise<boolean> {
    return this.resizeAnimationController.backTo(0, easeInQuad)
  }

  isTop(editor: StudioEditor): boolean {
    return this.editors[0] === editor
  }
}
