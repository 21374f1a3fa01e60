import { type ReactNode, useEffect, useRef } from 'react'
import { AsyncButton } from '../controls/AsyncButton.tsx'
import type { Press } from '../controls/usePreventDoublePress.ts'
import { LongPressMenu, MenuButton } from '../menu/Menu.tsx'
import { MenuItem } from '../menu/MenuItem.tsx'
import type { TamaroIconName } from '../themes/TamaroIconName.ts'
import type { ThemeSet } from '../themes/tamaroTokens.ts'
import styles from './SwipeRow.module.css'

interface SwipeAction {
  readonly label: string
  readonly icon: TamaroIconName
  readonly themeSet: ThemeSet
  readonly onPress: Press
}

interface Props {
  actions: readonly SwipeAction[]
  /** The menu has them also when not. */
  canSwipe?: boolean
  /** Of the button that opens them in a menu. */
  menuLabel: string
  children: ReactNode
}

/**
 * A row that a finger pushes aside to find what else it can do. A long press offers the same in a menu, and so does a
 * button that shows once the keyboard or a screen reader reaches it.
 */
export function SwipeRow({ actions, canSwipe = true, menuLabel, children }: Props) {
  const row = useRef<HTMLDivElement>(null)
  const close = () => row.current?.scrollTo({ left: 0, behavior: 'smooth' })
  // A touch elsewhere closes it, and a tap does nothing else in the list.
  useEffect(() => {
    const connection = new AbortController()
    const { signal } = connection
    let wasOpen = false
    document.addEventListener(
      'pointerdown',
      ({ target }) => {
        wasOpen = Boolean(row.current?.scrollLeft)
        if (wasOpen && !row.current?.contains(target as Node)) close()
      },
      { signal },
    )
    document.addEventListener(
      'click',
      (event) => {
        const isOfKeyboard = event.detail === 0
        if (!wasOpen || isOfKeyboard || !(event.target as Element).closest(`.${styles.content}`)) return
        event.stopPropagation()
        close()
      },
      { signal, capture: true },
    )
    return () => connection.abort()
  }, [])
  const isEmpty = actions.length === 0
  const menu = actions.map(({ label, icon, onPress }) => (
    <MenuItem key={label} icon={icon} onPress={onPress}>
      {label}
    </MenuItem>
  ))
  return (
    <LongPressMenu disabled={isEmpty} menu={menu}>
      <div ref={row} className={styles.row}>
        <div className={styles.content}>
          {children}
          {!isEmpty && (
            <MenuButton icon="menuDots" className={`${styles.more}`} aria-label={menuLabel}>
              {menu}
            </MenuButton>
          )}
        </div>
        <div className={styles.actions} hidden={isEmpty || !canSwipe} aria-hidden="true">
          {actions.map(({ label, themeSet, onPress }) => (
            <AsyncButton
              key={label}
              className={styles.action}
              data-theme-set={themeSet}
              tabIndex={-1}
              onPress={() => {
                close()
                return onPress()
              }}
            >
              {label}
            </AsyncButton>
          ))}
        </div>
      </div>
    </LongPressMenu>
  )
}
