/*
 * Shows the wheels in typical settings, each kept in state by its owner: what a wheel reports is
 * stored and handed back as its value. The item wheels share one generic wrapper, and the number
 * wheels differ in range, step and whether they may rest between steps.
 */
import { useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { Picker } from '../controls/Picker.tsx'
import { ItemScrollWheel } from './ItemScrollWheel.tsx'
import { NumericalScrollWheel } from './NumericalScrollWheel.tsx'
import { StandardScrollWheelItem } from './StandardScrollWheelItem.tsx'

const pitches = ['C', 'C#', 'D', 'D#', 'E', 'F', 'F#', 'G', 'G#', 'A', 'A#', 'B'] as const
const scales = ['scalePentatonic', 'scaleProjectKey', 'scaleChromatic'] as const

/**
 * The tuple type demands at least one item, so `items[0]` can serve as both the first and the
 * default value without a check for undefined.
 */
interface ChoiceProps<Item> {
  items: readonly [Item, ...Item[]]
  width: number
  label: string
  write: (item: Item) => string
}

function Choice<Item>({ items, width, label, write }: ChoiceProps<Item>) {
  const [value, setValue] = useState(items[0])
  return (
    <ItemScrollWheel
      aria-label={label}
      items={items}
      value={value}
      defaultValue={items[0]}
      itemWidth={width}
      onChanged={setValue}
      itemBuilder={(item) => <StandardScrollWheelItem selected={item === value} text={write(item)} />}
    />
  )
}

export const ItemScrollWheels = () => (
  <div style={{ display: 'grid', gap: 16, maxWidth: 600 }}>
    <Choice label="Pitch" items={pitches} width={40} write={(pitch) => pitch} />
    <Choice label="Scale" items={scales} width={92} write={(scale) => t.contributor[scale]} />
  </div>
)

export function NumericalScrollWheels() {
  // The picker and the wheel share this state, so a press on the picker reaches the wheel as a new
  // value of its owner, which it turns to.
  const [tempo, setTempo] = useState(120)
  // This wheel is continuous and can stop between its steps of 0.1, which is why the text above it
  // has two decimals.
  const [volume, setVolume] = useState(0)
  // A very short ruler: 0.3 / 0.1 = 3 steps of 7 pixels make 21 pixels in all.
  const [fade, setFade] = useState(0.1)
  const seconds = (value: number) => `${value.toFixed(1)} s`
  return (
    <div style={{ display: 'grid', gap: 16, maxWidth: 600 }}>
      <Picker
        onPrevious={() => setTempo(tempo - 1)}
        onNext={() => setTempo(tempo + 1)}
        onPress={() => setTempo(120)}
      >
        Tempo {tempo}
      </Picker>
      <NumericalScrollWheel
        aria-label="Tempo"
        min={30}
        max={300}
        step={1}
        decimals={0}
        value={tempo}
        defaultValue={120}
        onChanged={setTempo}
      />
      <div>Volume {volume.toFixed(2)} dB</div>
      <NumericalScrollWheel
        aria-label="Volume"
        min={-20}
        max={6}
        step={0.1}
        decimals={0}
        continuous
        value={volume}
        defaultValue={0}
        onChanged={setVolume}
      />
      <div>Fade of a region of 0.3 seconds</div>
      <NumericalScrollWheel
        aria-label="Fade"
        min={0}
        max={0.3}
        step={0.1}
        decimals={1}
        continuous
        value={fade}
        defaultValue={0}
        onChanged={setFade}
        labelFormatter={seconds}
      />
    </div>
  )
}
