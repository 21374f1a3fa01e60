/*
 * Shows a menu of choices, a menu of actions behind a button, and the same actions behind a long
 * press on a row. What is pressed or chosen goes into the state of this component, which lies
 * outside the menus and so outlasts their closing. The row shows the last action as its subtitle.
 */
import { useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { ListRow } from '../lists/ListRow.tsx'
import { LongPressMenu, MenuButton } from './Menu.tsx'
import { MenuChoices, MenuItem, MenuSwitch } from './MenuItem.tsx'

export function Menus() {
  const [last, setLast] = useState('')
  const [isOn, setOn] = useState(false)
  const [mode, setMode] = useState('newest')
  // One set of items for both menus, so the switch has the same state wherever it is opened. The
  // last item has no onPress and shows how a disabled one looks.
  const project = (
    <>
      <MenuItem icon="name" onPress={() => setLast(t.studio.renameProject)}>
        {t.studio.renameProject}
      </MenuItem>
      <MenuItem icon="metronome" onPress={() => setLast(t.studio.changeTempo)}>
        {t.studio.changeTempo}
      </MenuItem>
      <MenuSwitch
        value={isOn}
        onChange={setOn}
        aria-label={isOn ? t.studio.disableMetronome : t.studio.enableMetronome}
      >
        {t.studio.metronome}
      </MenuSwitch>
      <MenuItem icon="download" onPress={undefined}>
        {t.studio.exporting}
      </MenuItem>
    </>
  )
  // Read with each rendering: texts taken when the module loads would stay in the language of that
  // time.
  const { lastUpdated, oldestUpdated, lastCreated, title, user } = t.organizer.sortMode
  return (
    <>
      <div style={{ display: 'flex', justifyContent: 'space-between' }}>
        <MenuButton icon="chevronDouble" aria-label={t.organizer.sort}>
          <MenuChoices
            value={mode}
            onChange={setMode}
            items={[
              { value: 'newest', text: lastUpdated },
              { value: 'oldest', text: oldestUpdated },
              { value: 'created', text: lastCreated },
              { value: 'title', text: title, icon: 'name' },
              { value: 'user', text: user, icon: 'user' },
            ]}
          />
        </MenuButton>
        <MenuButton icon="menuDots" aria-label="Project">
          {project}
        </MenuButton>
      </div>
      <LongPressMenu menu={project}>
        <ListRow
          title="Press long, or with the right button"
          subtitle={last}
          onPress={() => setLast('Pressed')}
        />
      </LongPressMenu>
    </>
  )
}
