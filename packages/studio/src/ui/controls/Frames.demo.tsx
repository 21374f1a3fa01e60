/*
 * Demos of the parts that frame other content: scrolling lists, pickers and tools, and
 * decorations. Each demo keeps its own state and passes it down, and the parts report back through
 * handlers. Most contents are placeholders, sized so that the effect around them can be seen.
 */
import { type ReactNode, useRef, useState } from 'react'
import { AnimatedStackFade } from './AnimatedStackFade.tsx'
import { Blurred } from './Blurred.tsx'
import { Button } from './Button.tsx'
import { FrostedGlass } from './FrostedGlass.tsx'
import { InfiniteRotation } from './InfiniteRotation.tsx'
import { LoadIndicator } from './LoadIndicator.tsx'
import { Picker } from './Picker.tsx'
import { Pill, PillText } from './Pill.tsx'
import { PullToRefresh } from './PullToRefresh.tsx'
import { ScrollIndicator } from './ScrollIndicator.tsx'
import { scrollToCenterByKey } from './scroll_utils.ts'
import { Tool } from './Tool.tsx'
import { Wiggle } from './Wiggle.tsx'

/**
 * Serves as the row of pills and as the picker's choices. The texts have to be unique, being the
 * pills' keys as well.
 */
const tags = [
  'Drums',
  'Bass',
  'Synth',
  'Guitar',
  'Vocals',
  'Keys',
  'Brass',
  'Strings',
  'Percussion',
  'Effects',
]

/**
 * Two lists, one for each axis. The horizontal one hands its element out through `row`, so that a
 * press can scroll to the pill; the vertical one stands in a frame of fixed height and grows with
 * each refresh.
 */
export function ScrollingLists() {
  const row = useRef<HTMLDivElement>(null)
  const [selected, setSelected] = useState('Drums')
  const [rows, setRows] = useState(12)
  return (
    <div style={{ display: 'grid', gap: 16 }}>
      <ScrollIndicator ref={row} axis="horizontal" fadeLength={50}>
        <div style={{ display: 'flex', gap: 8 }}>
          {tags.map((tag) => (
            <Pill
              key={tag}
              data-testid={`tag-${tag}`}
              selected={tag === selected}
              onPress={() => {
                setSelected(tag)
                // The string has to match the pill's `data-testid`, the name under which the pill
                // is known on the page.
                scrollToCenterByKey(row.current, `tag-${tag}`)
              }}
            >
              <PillText>{tag}</PillText>
            </Pill>
          ))}
        </div>
      </ScrollIndicator>
      <div style={{ height: 240 }}>
        <PullToRefresh
          onRefresh={async () => {
            // Stands in for loading. The promise stays open for two seconds, which gives the
            // refresh a time in which it can be seen to run.
            await new Promise((resolve) => setTimeout(resolve, 2000))
            // One more row for a refresh: 12 become 13, and the text in the rows tells the new
            // number.
            setRows(rows + 1)
          }}
        >
          <ScrollIndicator axis="vertical" fadeLength={100}>
            {Array.from({ length: rows }, (_, index) => (
              <p key={`${index + 1}`}>Pull down to add to these {rows} rows</p>
            ))}
          </ScrollIndicator>
        </PullToRefresh>
      </div>
    </div>
  )
}

/**
 * The first picker works, the second shows a long name in a narrow width with handlers that do
 * nothing, and the tool puts a button on either side of its title.
 */
export function PickersAndTools() {
  // Starts at 1, where both directions are open. At 0 `onPrevious` is undefined and at 9, the last
  // tag, `onNext` is, so the index cannot leave the list. A press on the picker itself goes back
  // to 0.
  const [index, setIndex] = useState(1)
  return (
    <div style={{ display: 'grid', gap: 16 }}>
      <div style={{ width: 280 }}>
        <Picker
          icon="instrumentSynth"
          onPrevious={index > 0 ? () => setIndex(index - 1) : undefined}
          onNext={index < tags.length - 1 ? () => setIndex(index + 1) : undefined}
          onPress={() => setIndex(0)}
        >
          {tags[index]}
        </Picker>
      </div>
      <div style={{ width: 200 }}>
        <Picker icon="instrumentPiano" onPrevious={() => {}} onNext={() => {}} onPress={() => {}}>
          Felt Piano With Tape Flutter
        </Picker>
      </div>
      <div style={{ background: 'var(--background-elevated-base)' }}>
        <Tool
          leftButton={<Button onPress={() => {}}>Cancel</Button>}
          title="Volume"
          rightButton={
            <Button primary onPress={() => {}}>
              Done
            </Button>
          }
        >
          <p style={{ textAlign: 'center' }}>The tool’s control</p>
        </Tool>
      </div>
    </div>
  )
}

/**
 * Gives the decorations a body of one size, so that the first and second child of the fade cover
 * each other exactly.
 */
const Box = ({ children }: { children: ReactNode }) => (
  <div
    style={{
      display: 'grid',
      placeItems: 'center',
      width: 140,
      height: 80,
      borderRadius: 8,
      background: 'var(--background-tinted-base)',
    }}
  >
    {children}
  </div>
)

/**
 * One button drives the wiggle, the blur and the fade together, while the rotation and the load
 * indicators take no part in its state. The smaller load indicator shows how a thinner stroke and
 * no background look at 12 pixels.
 */
export function Decorations() {
  // The button that flips this has a minimum duration of 0, so it can be pressed again at once,
  // even while a fade is still under way.
  const [isOn, setOn] = useState(false)
  return (
    <div style={{ display: 'flex', flexWrap: 'wrap', gap: 16, alignItems: 'center' }}>
      <Button onPress={() => setOn(!isOn)} minimumDuration={0}>
        {isOn ? 'Stop' : 'Start'}
      </Button>
      <Box>
        <Wiggle enabled={isOn}>Wiggle</Wiggle>
      </Box>
      <Box>
        <InfiniteRotation />
      </Box>
      <Blurred blurred={isOn}>
        <Box>Blurred</Box>
      </Blurred>
      <AnimatedStackFade
        state={isOn ? 'showSecond' : 'showFirst'}
        first={<Box>First</Box>}
        second={
          <div
            data-theme-set="royalBlue"
            style={{ background: 'var(--background-base)', color: 'var(--text-base)' }}
          >
            <Box>Second</Box>
          </div>
        }
      />
      <div
        style={{
          borderRadius: 8,
          padding: 16,
          background: 'linear-gradient(90deg, #e85c5c, #54c0f6, #9ad84f)',
        }}
      >
        <FrostedGlass>Frosted glass</FrostedGlass>
      </div>
      <div style={{ width: 80, height: 80 }}>
        <LoadIndicator />
      </div>
      <div style={{ width: 12, height: 12 }}>
        <LoadIndicator strokeWidth={3} backgroundColor="transparent" />
      </div>
    </div>
  )
}
