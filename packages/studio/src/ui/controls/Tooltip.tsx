/*
 * Adds a long press to a Base UI tooltip, which handles mouse and keyboard itself through setOpen.
 * A touch opens the text after 500 ms. Lifting the finger stops that wait or, when the text is
 * open, lets it stand for another 1.5 s. Both waits share one timer, so a new touch ends the old
 * one.
 */
import { Tooltip as BaseTooltip } from '@base-ui/react/tooltip'
import { type MouseEvent, type PointerEvent, type ReactElement, useRef, useState } from 'react'
import styles from './Tooltip.module.css'

interface Props {
  text: string
  children: ReactElement
}

/**
 * Shows its text when a mouse rests on the child, when the keyboard reaches it, and on a long press,
 * which then does not press the child.
 */
export function Tooltip({ text, children }: Props) {
  const [isOpen, setOpen] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // Stays set after the finger lifts, because the click to be stopped comes only then.
  const isLongPress = useRef(false)

  function openLater({ pointerType }: PointerEvent) {
    clearTimeout(timer.current)
    // Reset before other pointers return, so that a mouse click after an earlier long press gets
    // through.
    isLongPress.current = false
    if (pointerType !== 'touch') return
    timer.current = setTimeout(() => {
      isLongPress.current = true
      setOpen(true)
    }, 500)
  }

  // Hooked to the capture phase, so that stopping the event keeps it from the child's own click
  // handler.
  function swallowLongPress(event: MouseEvent) {
    // A press by keyboard has no detail.
    if (isLongPress.current && event.detail > 0) event.stopPropagation()
  }

  function closeLater({ pointerType }: PointerEvent) {
    clearTimeout(timer.current)
    if (pointerType === 'touch' && isOpen) timer.current = setTimeout(() => setOpen(false), 1500)
  }

  return (
    <BaseTooltip.Root open={isOpen} onOpenChange={setOpen}>
      <BaseTooltip.Trigger
        render={children}
        onPointerDown={openLater}
        onPointerUp={closeLater}
        onPointerCancel={closeLater}
        onClickCapture={swallowLongPress}
        onContextMenu={(event) => {
          // A long press can also call up the browser's context menu.
          if (isOpen) event.preventDefault()
        }}
      />
      <BaseTooltip.Portal>
        <BaseTooltip.Positioner sideOffset={8} collisionPadding={8}>
          <BaseTooltip.Popup className={styles.popup} data-theme-set="inverted">
            {text}
          </BaseTooltip.Popup>
        </BaseTooltip.Positioner>
      </BaseTooltip.Portal>
    </BaseTooltip.Root>
  )
}
