import { ContextMenu } from '@base-ui/react/context-menu'
import { Menu } from '@base-ui/react/menu'
import { type ComponentProps, type ReactNode, type TouchEvent, useState } from 'react'
import { IconButton } from '../controls/IconButton.tsx'
import { useBackButton } from '../router/useRouter.ts'
import styles from './Menu.module.css'

const Popup = ({ align, children }: { align: 'start' | 'end'; children: ReactNode }) => (
  <Menu.Portal>
    <Menu.Positioner className={styles.place} align={align} sideOffset={4} collisionPadding={8}>
      <Menu.Popup className={styles.menu}>{children}</Menu.Popup>
    </Menu.Positioner>
  </Menu.Portal>
)

/** An icon that opens a menu of `MenuItem`, `MenuSwitch` and `MenuChoices`. */
export function MenuButton({ children, ...button }: Omit<ComponentProps<typeof IconButton>, 'onPress'>) {
  const [isOpen, setOpen] = useState(false)
  useBackButton(isOpen ? () => setOpen(false) : undefined)
  return (
    <Menu.Root open={isOpen} onOpenChange={setOpen}>
      <Menu.Trigger render={<IconButton {...button} onPress={() => {}} />} />
      <Popup align="end">{children}</Popup>
    </Menu.Root>
  )
}

/** The finger that has opened the menu may lie on one of its items, and must not press that by leaving. */
function leave(event: TouchEvent<HTMLElement>) {
  if ('popupOpen' in event.currentTarget.dataset) event.preventDefault()
}

interface LongPressMenuProps {
  /** Its items. Offer them elsewhere too, since nobody sees that they are here. */
  menu: ReactNode
  disabled?: boolean
  children: ReactNode
}

/** Opens a menu where a finger rests, or where the right button of a mouse is pressed. */
export const LongPressMenu = ({ menu, disabled = false, children }: LongPressMenuProps) => (
  <ContextMenu.Root disabled={disabled}>
    <ContextMenu.Trigger onTouchEnd={leave}>{children}</ContextMenu.Trigger>
    <Popup align="start">{menu}</Popup>
  </ContextMenu.Root>
)
