/*
 * Shows list rows and icon items in their various states, with local state in place of an app.
 * Each component keeps its own state and passes it down as props, so a press changes a value and
 * the next render shows it in marks, labels and dots. Handlers that do nothing stand where only
 * the look matters.
 */
import { useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { CompactSwitch } from '../controls/CompactSwitch.tsx'
import { IconButton } from '../controls/IconButton.tsx'
import { RoundIconButton } from '../controls/RoundIconButton.tsx'
import { TamaroIcon } from '../themes/TamaroIcon.tsx'
import { IconOverLabel } from './IconOverLabel.tsx'
import { IconTile } from './IconTile.tsx'
import { ListRow } from './ListRow.tsx'

/**
 * Serves as title and subtitle of the same row, so that both have to be cut.
 */
const longName = 'A song with a name that is longer than any phone is wide, and than most tablets'

export function ListRows() {
  // Holds the name of one row at most, so starting Evening also ends Morning. Pausing the current
  // row stores an empty string, which matches neither name.
  const [playing, setPlaying] = useState('Morning')
  // Moves only the mark among the three choices. Each gets `checked` as true or false, never
  // undefined, which is what makes all of them radios.
  const [theme, setTheme] = useState('dark')
  // The metronome row has no `onPress` and so no button of its own; only the switch at its end
  // changes this.
  const [isOn, setOn] = useState(true)
  // One count for several rows: after a single press on Drafts, both Morning and Evening read
  // "Opened 1 times".
  const [presses, setPresses] = useState(0)
  const press = () => setPresses(presses + 1)
  return (
    <div style={{ margin: '0 -16px' }}>
      <ListRow
        start={<IconTile icon="folderClosed" />}
        title="Drafts"
        aria-label="Folder: Drafts"
        onPress={press}
      />
      <ListRow start={<IconTile icon="mail" />} title={longName} subtitle={longName} onPress={press} />
      {['Morning', 'Evening'].map((name) => (
        <ListRow
          key={name}
          style={{ minHeight: 72 }}
          selected={name === playing}
          start={
            <RoundIconButton
              icon={name === playing ? 'pause' : 'play'}
              tooltip={name === playing ? t.studio.pause : t.studio.play}
              onPress={() => setPlaying(name === playing ? '' : name)}
            />
          }
          title={name}
          subtitle={`Opened ${presses} times`}
          end={
            <>
              <IconButton icon="heart" aria-label="Favourite" onPress={() => {}} />
              <span>3:45</span>
            </>
          }
          onPress={press}
        />
      ))}
      <ListRow
        start={<TamaroIcon icon="metronome" width={16} />}
        title={t.studio.metronome}
        end={<CompactSwitch aria-label={t.studio.metronome} value={isOn} onChange={setOn} />}
      />
      <div role="radiogroup" aria-label={t.user.settings.theming}>
        {(['dark', 'light', 'device'] as const).map((name) => (
          <ListRow
            key={name}
            start={
              <TamaroIcon icon={name === 'dark' ? 'night' : name === 'light' ? 'day' : 'phone'} width={16} />
            }
            title={t.user.settings[`${name}Theme`]}
            checked={name === theme}
            onPress={() => setTheme(name)}
          />
        ))}
      </div>
    </div>
  )
}

export function IconsOverLabels() {
  // Drives both the label and the dot of one item, so that they change together.
  const [isMuted, setMuted] = useState(false)
  // Each navigation item compares itself with this: the one that matches gets
  // `aria-current="page"`, the other is subdued.
  const [page, setPage] = useState('projects')
  return (
    <>
      <div style={{ display: 'flex', overflow: 'auto', margin: '0 -16px', padding: '4px 16px' }}>
        <IconOverLabel icon="faders" label="Presets" onPress={() => {}} />
        <IconOverLabel
          icon="mute"
          label={isMuted ? t.studio.unmute : t.studio.mute}
          dot={isMuted}
          minimumDuration={0}
          onPress={() => setMuted(!isMuted)}
        />
        <IconOverLabel
          icon="headphones"
          label={t.studio.solo}
          dot
          dotToken="textSpotlight"
          onPress={() => {}}
        />
        <IconOverLabel icon="copy" label={t.studio.duplicate} onPress={() => {}} />
        <IconOverLabel icon="name" label={t.studio.rename} onPress={() => {}} />
        <IconOverLabel icon="paste" label={t.studio.paste} unavailable onPress={() => {}} />
        <IconOverLabel icon="instrumentBrass" label="Orchestral" onPress={undefined} />
      </div>
      <nav
        style={{
          display: 'flex',
          justifyContent: 'space-evenly',
          background: 'var(--background-elevated-base)',
        }}
      >
        <IconOverLabel
          icon="audio"
          label={t.organizer.projectsTitle}
          subdued={page !== 'projects'}
          aria-current={page === 'projects' && 'page'}
          minimumDuration={0}
          onPress={() => setPage('projects')}
        />
        <IconOverLabel
          icon="settings"
          label={t.organizer.settings}
          subdued={page !== 'settings'}
          aria-current={page === 'settings' && 'page'}
          minimumDuration={0}
          onPress={() => setPage('settings')}
        />
      </nav>
    </>
  )
}
