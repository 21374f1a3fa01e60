import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { useDragDown } from '../gestures/useDragDown.ts'
import type { AnimationValue } from '../motion/AnimationValue.ts'
import styles from './SplitView.module.css'

interface EditorController<Editor> {
  /** Opens and closes the top editor. */
  readonly resizeAnimationController: AnimationValue
  isTop(editor: Editor): boolean
}

interface Props<Editor> {
  /** As a rule it starts with a `SplitViewCloseButton`. */
  header: ReactNode
  body: ReactNode
  editorController: EditorController<Editor>
  editor: Editor
}

/** The frame of an editor panel, which its header drags down to close it. */
export function SplitViewBottomScaffold<Editor>({ header, body, editorController, editor }: Props<Editor>) {
  const panel = useRef<HTMLDivElement>(null)
  const handle = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const animation = editorController.resizeAnimationController
  const isTop = editorController.isTop(editor)

  useLayoutEffect(() => {
    const show = () => {
      handle.current?.style.setProperty('opacity', String(isTop ? 1 : 1 - animation.value))
      // A finger that meets a panel on its way was meant for what stood there before, or comes there next.
      content.current?.toggleAttribute('data-moving', animation.value < 1)
    }
    show()
    return animation.onTick(show)
  }, [animation, isTop])

  const drag = useDragDown(animation, panel)
  return (
    <div ref={panel} className={styles.panel}>
      <div ref={drag} className={styles.header}>
        <div ref={handle} className={styles.handle} />
        {header}
      </div>
      <div ref={content} className={styles.body}>
        {body}
      </div>
    </div>
  )
}
