/*
 * Gives the items of a menu one look and passes what the user does on to the caller. They are
 * built on parts of Menu and work only inside one, such as MenuButton or LongPressMenu provides.
 * None of them keeps a state: the caller holds the value and passes it in again after a change.
 * The small switch in MenuSwitch has no handler of its own, since the whole item takes the press.
 */
import { Menu } from '@base-ui/react/menu'
import type { ReactNode } from 'react'
import { CompactSwitch } from '../controls/CompactSwitch.tsx'
import type { Press } from '../controls/usePreventDoublePress.ts'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import styles from './Menu.module.css'

interface ItemProps {
  icon?: TamaroIconName
  /** The item is disabled without one. */
  onPress: Press | undefined
  children: ReactNode
  'data-testid'?: string
}

/** Does something, and closes the menu. */
export const MenuItem = ({ icon, onPress, children, ...rest }: ItemProps) => (
  <Menu.Item {...rest} className={styles.item} disabled={!onPress} onClick={() => onPress?.()}>
    <span className={styles.text}>{children}</span>
    {icon && <TamaroIcon icon={icon} width={16} color="currentColor" />}
  </Menu.Item>
)

interface SwitchProps {
  value: boolean
  /**
   * Comes with the new value. Until the caller passes that in as `value`, the item shows the old
   * one.
   */
  onChange: (value: boolean) => void
  children: ReactNode
  'aria-label'?: string
  'data-testid'?: string
}

/** Turns something on and off, and leaves the menu open. */
export const MenuSwitch = ({ value, onChange, children, ...rest }: SwitchProps) => (
  <Menu.CheckboxItem {...rest} className={styles.item} checked={value} onCheckedChange={onChange}>
    <span className={styles.text}>{children}</span>
    <CompactSwitch value={value} onChange={undefined} />
  </Menu.CheckboxItem>
)

interface ChoicesProps<Value> {
  value: Value
  onChange: (value: Value) => void
  /**
   * The text serves as the React key as well, so no two items of a list may have the same.
   */
  items: readonly { readonly value: Value; readonly text: string; readonly icon?: TamaroIconName }[]
}

/** One of several, with a mark at the present one. */
export const MenuChoices = <Value,>({ value, onChange, items }: ChoicesProps<Value>) => (
  <Menu.RadioGroup value={value} onValueChange={onChange}>
    {items.map((item) => (
      <Menu.RadioItem key={item.text} value={item.value} className={styles.item} closeOnClick>
        {item.icon && <TamaroIcon icon={item.icon} width={16} />}
        <span className={styles.text}>{item.text}</span>
        <Menu.RadioItemIndicator>
          <TamaroIcon icon="ok" width={16} />
        </Menu.RadioItemIndicator>
      </Menu.RadioItem>
    ))}
  </Menu.RadioGroup>
)
