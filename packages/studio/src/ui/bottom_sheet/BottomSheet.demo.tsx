/*
 * Lets somebody try the sheet with three kinds of content: tools for a track, a volume wheel and a
 * field for a name. `kind` decides which one is open, and the toggle, the tools and the buttons of
 * a sheet all set it. A sheet that has closed reports back, which resets `kind` and raises the
 * count on the page.
 */
import { type ReactNode, useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { Button } from '../controls/Button.tsx'
import { Input } from '../controls/Input.tsx'
import { PillToggle } from '../controls/PillToggle.tsx'
import { ScrollIndicator } from '../controls/ScrollIndicator.tsx'
import { Tool } from '../controls/Tool.tsx'
import { IconOverLabel } from '../lists/IconOverLabel.tsx'
import { NumericalScrollWheel } from '../scroll_wheel/NumericalScrollWheel.tsx'
import { BottomSheet as Sheet } from './BottomSheet.tsx'

/**
 * The keys are also the kinds of sheets: a new one needs a height here and an entry in `contents`.
 */
const heights = { track: 64, volume: 144, rename: 144 }
type Kind = keyof typeof heights

function TrackTools({ open }: { open: (kind: Kind) => void }) {
  // These are here to fill the row and do nothing when pressed. Their icons serve as keys, so each
  // may occur only once.
  const rest = [
    ['mute', t.studio.mute],
    ['headphones', t.studio.solo],
    ['delete', t.studio.delete],
    ['copy', t.studio.duplicate],
    ['paste', t.studio.paste],
  ] as const
  return (
    <ScrollIndicator axis="horizontal" fadeLength={30}>
      <div style={{ display: 'flex', padding: '4px 16px' }}>
        <IconOverLabel icon="volumeUp" label={t.studio.volume} onPress={() => open('volume')} />
        <IconOverLabel icon="name" label={t.studio.rename} onPress={() => open('rename')} />
        {rest.map(([icon, label]) => (
          <IconOverLabel key={icon} icon={icon} label={label} onPress={() => {}} />
        ))}
      </div>
    </ScrollIndicator>
  )
}

/**
 * Where `close` leads is up to the caller: the volume goes back to the track's tools, while
 * renaming closes the sheet altogether.
 */
const ToolSheet = ({ title, close, children }: { title: string; close: () => void; children: ReactNode }) => (
  <Tool
    leftButton={
      <Button size="small" minimumDuration={0} onPress={close}>
        {t.studio.cancel}
      </Button>
    }
    title={title}
    rightButton={
      <Button primary size="small" minimumDuration={0} onPress={close}>
        {t.studio.done}
      </Button>
    }
  >
    {children}
  </Tool>
)

export function BottomSheet() {
  const [kind, setKind] = useState<Kind>()
  const [closings, setClosings] = useState(0)
  const [volume, setVolume] = useState(0)
  // One sheet takes the place of another here, so nothing counts as closed.
  const back = () => setKind('track')
  // These are functions, so only the content that the sheet asks for is created. It asks by its
  // own argument and not by `kind`, which is already undefined while the last content slides out.
  const contents = {
    track: () => <TrackTools open={setKind} />,
    volume: () => (
      <ToolSheet title={t.studio.volume} close={back}>
        <NumericalScrollWheel
          min={-20}
          max={6}
          step={0.1}
          value={volume}
          defaultValue={0}
          decimals={0}
          onChanged={setVolume}
        />
      </ToolSheet>
    ),
    rename: () => (
      <ToolSheet title={t.studio.renameTrack} close={() => setKind(undefined)}>
        <Input aria-label={t.studio.renameTrack} initialText="Drums" clearButton />
      </ToolSheet>
    ),
  }
  return (
    <div style={{ position: 'relative', height: 300, margin: '0 -16px', overflow: 'hidden' }}>
      <div style={{ display: 'grid', gap: 16, justifyItems: 'start', padding: 16 }}>
        <PillToggle
          aria-label="Sheet"
          value={kind}
          onChange={setKind}
          items={[
            { value: undefined, text: 'None' },
            { value: 'track', text: 'Track' },
            { value: 'volume', text: 'Volume' },
          ]}
        />
        Closed {closings} times. Drag it down.
      </div>
      <Sheet
        sheet={kind}
        heightOf={(sheet) => heights[sheet]}
        onClosed={() => {
          // A finger closes the sheet without touching `kind`. If that stayed at "track", the
          // toggle would still show it, and choosing it again would change nothing, so the sheet
          // couldn't reopen. After a closing by button it is undefined already.
          setKind(undefined)
          setClosings(closings + 1)
        }}
      >
        {(sheet) => contents[sheet]()}
      </Sheet>
    </div>
  )
}
