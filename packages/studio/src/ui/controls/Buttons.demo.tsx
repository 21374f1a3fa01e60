/*
 * Demos of the buttons, pills and switches, side by side in their variants. The buttons share a
 * handler that does nothing, and get `undefined` in its place where they are to be shown disabled.
 * The pills and switches are controlled: `PillsAndSwitches` holds their values and hands them back
 * after each change, so that they can be tried out.
 */
import { type CSSProperties, type ReactNode, useState } from 'react'
import { themedColor } from '../themes/tamaroColor.ts'
import { type ThemeSet, tamaroTokens } from '../themes/tamaroTokens.ts'
import { AsyncTextButton } from './AsyncTextButton.tsx'
import { Button } from './Button.tsx'
import { CompactSwitch } from './CompactSwitch.tsx'
import { ControlsToggle } from './ControlsToggle.tsx'
import { CtaButton } from './CtaButton.tsx'
import { DottedRoundIconButton } from './DottedRoundIconButton.tsx'
import { ElevatedRoundIconButton } from './ElevatedRoundIconButton.tsx'
import { IconTextButton } from './IconTextButton.tsx'
import { Pill, PillHeart, PillText } from './Pill.tsx'
import { PillToggle } from './PillToggle.tsx'
import { RoundIconButton } from './RoundIconButton.tsx'
import { SSOButton } from './SSOButton.tsx'
import { Switch } from './Switch.tsx'

/**
 * Wraps, so that a narrow window shows further lines instead of cutting buttons off.
 */
const rowStyle: CSSProperties = {
  display: 'flex',
  flexWrap: 'wrap',
  gap: 16,
  alignItems: 'center',
  margin: '16px 0',
}
const Row = ({ children }: { children: ReactNode }) => <div style={rowStyle}>{children}</div>

/**
 * It returns at once, yet a button built on `AsyncButton` stays busy after a press for its minimum
 * duration, 1000 milliseconds by default.
 */
const press = () => {}

/**
 * One row for primary buttons, one for secondary ones and one for the styles that stand on their
 * own. The first two go through the same cases: plain, with an icon, disabled and small.
 */
export const Buttons = () => (
  <>
    <Row>
      <Button primary onPress={press}>
        Primary
      </Button>
      <Button primary icon="add" onPress={press}>
        With an icon
      </Button>
      <Button primary onPress={undefined}>
        Disabled
      </Button>
      <Button primary size="small" icon="share" onPress={press}>
        Small
      </Button>
    </Row>
    <Row>
      <Button onPress={press}>Secondary</Button>
      <Button icon="edit" onPress={press}>
        With an icon
      </Button>
      <Button onPress={undefined}>Disabled</Button>
      <Button size="small" onPress={press}>
        Small
      </Button>
    </Row>
    <Row>
      <AsyncTextButton onPress={press}>Text button</AsyncTextButton>
      <AsyncTextButton onPress={undefined}>Disabled</AsyncTextButton>
      <IconTextButton icon="add" height={32} onPress={press}>
        Invite
      </IconTextButton>
      <CtaButton onPress={press}>Start creating</CtaButton>
    </Row>
  </>
)

/**
 * Reads the sets from the tokens, so a set that is added there appears here by itself. The cast is
 * needed because `Object.keys` gives plain strings. `primary` stays the same for each button, and
 * only the theme set differs.
 */
export const ButtonsInEveryThemeSet = () => (
  <Row>
    {(Object.keys(tamaroTokens) as ThemeSet[]).map((set) => (
      <Button key={set} primary themeSet={set} onPress={press}>
        {set}
      </Button>
    ))}
  </Row>
)

/**
 * The first row sets a plain icon button beside a disabled one, one with its own colours and
 * corners, and a smaller one. `background` takes a pair of colours, here those for the base and
 * the pressed state. The dotted button gets an `aria-label`, as it has neither a text nor a
 * tooltip.
 */
export const RoundButtons = () => (
  <>
    <Row>
      <RoundIconButton icon="settings" tooltip="Settings" onPress={press} />
      <RoundIconButton icon="settings" tooltip="Disabled" onPress={undefined} />
      <RoundIconButton
        icon="add"
        tooltip="Add a loop"
        themeSet="primary"
        background={[themedColor('backgroundBase', 'primary'), themedColor('backgroundPress', 'primary')]}
        decoration={{ borderRadius: 22 }}
        onPress={press}
      />
      <RoundIconButton icon="add" tooltip="Invite" width={32} height={32} onPress={press} />
      <DottedRoundIconButton aria-label="Add an effect" onPress={press} />
    </Row>
    <Row>
      <ElevatedRoundIconButton icon="backToStart" tooltip="Go to start" onPress={press} />
      <ElevatedRoundIconButton icon="play" tooltip="Play" onPress={press} />
      <ElevatedRoundIconButton icon="undo" tooltip="Undo" onPress={undefined} />
    </Row>
  </>
)

/**
 * These buttons get their colours as plain values, not from a theme set, so they keep them in a
 * light and a dark theme. An outline is drawn only where the background is white; the others pass
 * a transparent one. The last label is longer than the 400 pixels leave room for, to show what
 * becomes of it.
 */
export const SignIn = () => (
  <div style={{ display: 'grid', gap: 16, maxWidth: 400 }}>
    <SSOButton
      label="Log in with Facebook"
      iconPath="assets/images/sso/facebook_sso_inverted.svg"
      iconHeight={20}
      backgroundColor="#0b66ff"
      outlineColor="transparent"
      labelColor="#fff"
      onPress={press}
    />
    <SSOButton
      label="Log in with Google"
      iconPath="assets/images/sso/google_sso.svg"
      iconHeight={20}
      backgroundColor="#fff"
      outlineColor="#000"
      labelColor="#000"
      onPress={press}
    />
    <SSOButton
      label="Log in with Apple"
      iconPath="assets/images/sso/apple_sso.svg"
      iconHeight={20}
      backgroundColor="#000"
      outlineColor="transparent"
      labelColor="#fff"
      onPress={press}
    />
    <SSOButton
      label="Microsoft School Account, with a name too long for its button"
      iconPath="assets/images/sso/microsoft_sso_inverted.svg"
      iconHeight={20}
      backgroundColor="#f04e1f"
      outlineColor="transparent"
      labelColor="#fff"
      onPress={press}
    />
  </div>
)

/**
 * Three independent states: a list for the pills, a number for the speed and one boolean that six
 * controls share. Turning one of the switches therefore moves the others, the opposite ones the
 * other way.
 */
export function PillsAndSwitches() {
  // Holds the pills that are selected, in the order in which they were pressed. The heart has its
  // place here too, under the name `heart`.
  const [tags, setTags] = useState<readonly string[]>(['Drums'])
  // An opposite switch negates on both ways: with `isOn` true it shows false, and turning it on
  // reports true, which sets `isOn` to false. The one that shows only has no handler, but still
  // follows.
  const [isOn, setOn] = useState(true)
  // Has to equal the `value` of one of the items for that item to be the current one; 1 is
  // `Normal`.
  const [speed, setSpeed] = useState(1)
  // With `Drums` selected, toggling `Bass` gives `Drums` and `Bass`; toggling `Drums` then leaves
  // `Bass`. It makes a new array each time, since React would skip a render for the same one.
  const toggle = (tag: string) =>
    setTags(tags.includes(tag) ? tags.filter((other) => other !== tag) : [...tags, tag])
  return (
    <>
      <Row>
        <Pill aria-label="Favourites" selected={tags.includes('heart')} onPress={() => toggle('heart')}>
          <PillHeart />
        </Pill>
        {['Drums', 'Bass', 'Hip hop'].map((tag) => (
          <Pill key={tag} selected={tags.includes(tag)} onPress={() => toggle(tag)}>
            <PillText>{tag}</PillText>
          </Pill>
        ))}
        <Pill selected={false} onPress={undefined}>
          <PillText>Disabled</PillText>
        </Pill>
      </Row>
      <Row>
        <PillToggle
          aria-label="Speed"
          value={speed}
          onChange={setSpeed}
          items={[
            { value: 0.5, text: 'Half' },
            { value: 1, text: 'Normal' },
            { value: 2, text: 'Double' },
          ]}
        />
      </Row>
      <Row>
        <Switch aria-label="Switch" value={isOn} onChange={setOn} />
        <Switch aria-label="Opposite switch" value={!isOn} onChange={(value) => setOn(!value)} />
        <CompactSwitch aria-label="Compact switch" value={isOn} onChange={setOn} />
        <CompactSwitch
          aria-label="Opposite compact switch"
          value={!isOn}
          onChange={(value) => setOn(!value)}
        />
        <Switch aria-label="Shows only" value={isOn} onChange={undefined} />
      </Row>
      <ControlsToggle icon="audio" text="Adjust audio to match new tempo" value={isOn} onChange={setOn} />
    </>
  )
}
