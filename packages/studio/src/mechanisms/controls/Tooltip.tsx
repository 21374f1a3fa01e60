import { Tooltip as BaseTooltip } from '@base-ui/react/tooltip'
import { type PointerEvent, type ReactElement, useRef, useState } from 'react'
import styles from './Tooltip.module.css'

interface Props {
  text: string
  children: ReactElement
}

/** Shows its text when a mouse rests on the child, when the keyboard reaches it, and on a long press. */
export function Tooltip({ text, children }: Props) {
  const [isOpen, setOpen] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  function openLater({ pointerType }: PointerEvent) {
    clearTimeout(timer.current)
    if (pointerType === 'touch') timer.current = setTimeout(() => setOpen(true), 500)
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
        onContextMenu={(event) => {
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
