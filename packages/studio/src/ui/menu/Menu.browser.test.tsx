/*
 * Drives both kinds of menu with real keys and touches and notes in one spy what was pressed. The
 * first test stays on the keyboard and checks where the focus goes, the second opens a menu under
 * a resting finger. Each step waits for the menu to appear or go before the next input, which
 * would otherwise reach the wrong element.
 */
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { fingers, middleOf } from '../../testing/fingers.ts'
import { LongPressMenu, MenuButton } from './Menu.tsx'
import { MenuChoices, MenuItem, MenuSwitch } from './MenuItem.tsx'

test('the keyboard opens a menu, walks through it and comes back to its button', async () => {
  const log = vi.fn()
  const screen = await render(
    <MenuButton icon="menuDots" aria-label="Project">
      <MenuItem onPress={() => log('rename')}>Rename</MenuItem>
      <MenuItem onPress={undefined}>Export</MenuItem>
      <MenuSwitch value={false} onChange={log}>
        Metronome
      </MenuSwitch>
      <MenuChoices
        value="b"
        onChange={log}
        items={[
          { value: 'a', text: 'Newest' },
          { value: 'b', text: 'Oldest' },
        ]}
      />
    </MenuButton>,
  )
  const button = screen.getByRole('button', { name: 'Project' }).element() as HTMLElement
  const menu = screen.getByRole('menu')
  const press = async (keys: string) => {
    await userEvent.keyboard(keys)
    // The menu hears of its highlighted item with the next frame.
    await new Promise(requestAnimationFrame)
  }
  // Waits until the first item has the focus, as keys pressed sooner would still go to the button.
  const openAndPress = async (keys: string) => {
    button.focus()
    await press('{Enter}')
    await expect.element(screen.getByRole('menuitem', { name: 'Rename' })).toHaveFocus()
    await press(keys)
  }

  await openAndPress('{Enter}')
  await expect.element(menu).not.toBeInTheDocument()
  expect(document.activeElement).toBe(button)

  // The letter leads to Metronome. Pressing that reports true, as its value is false, and leaves
  // the menu open, so the choices can be found next.
  await openAndPress('m')
  await press('{Enter}')
  await expect.element(screen.getByRole('menuitemradio', { checked: true })).toHaveTextContent('Oldest')
  // The last item is Oldest, and the one above it is Newest with the value a. Choosing it closes
  // the menu.
  await press('{End}{ArrowUp}')
  await press('{Enter}')
  await expect.element(menu).not.toBeInTheDocument()
  expect(log.mock.calls.map(([value]) => value)).toEqual(['rename', true, 'a'])
})

test('a long press opens a menu, and presses nothing when the finger leaves', async () => {
  // The button below and all the items call the same spy, so a stray press on either would show.
  const log = vi.fn()
  const screen = await render(
    <LongPressMenu
      menu={Array.from('abcdefghijklm', (name) => (
        <MenuItem key={name} onPress={log}>
          {name}
        </MenuItem>
      ))}
    >
      <button type="button" style={{ position: 'fixed', inset: 0 }} onClick={log}>
        Region
      </button>
    </LongPressMenu>,
  )
  const place = middleOf(screen.getByText('Region').element())
  await fingers(place)
  await expect.element(screen.getByRole('menu')).toBeInTheDocument()
  // No room is left for it but below the finger.
  await expect.poll(() => document.elementFromPoint(...place)?.closest('[role=menuitem]')).toBeTruthy()
  await fingers()
  // Gives a press that comes late the time to arrive before the spy is checked.
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect(log).not.toHaveBeenCalled()
  await fingers(middleOf(screen.getByText('c', { exact: true }).element()))
  await fingers()
  await expect.poll(() => log).toHaveBeenCalledOnce()
})
