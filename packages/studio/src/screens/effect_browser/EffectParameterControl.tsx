/*
 * Picks the control for one effect parameter and turns its movements into values of that
 * parameter. Booleans get a switch, parameters with a short list of values get a wheel of labels,
 * and the rest get a numerical wheel that works on a position from 0 to 1. Every route ends in
 * onChange with the parameter's name and a flag that tells passing values from the final one.
 */
import type { ParamFactory, ParamLookup } from '@quavella/qparam/ParamFactory'
import type { ITempo } from '@quavella/qtime/ITempo'
import { ControlsToggle } from '../../ui/controls/ControlsToggle.tsx'
import { ItemScrollWheel } from '../../ui/scroll_wheel/ItemScrollWheel.tsx'
import { NumericalScrollWheel } from '../../ui/scroll_wheel/NumericalScrollWheel.tsx'
import { StandardScrollWheelItem } from '../../ui/scroll_wheel/StandardScrollWheelItem.tsx'
import styles from './EffectBrowser.module.css'
import { type Choice, choicesOf, nearestChoice, stepOf, textOf, valueAt } from './parameterControls.ts'

/** Hears each value while the user still chooses, and the last one as final. */
export type OnParameter = (name: string, value: number, isFinal: boolean) => void

interface Props {
  effectId: string
  parameter: ParamFactory
  /**
   * In the parameter's own unit, not as a position from 0 to 1.
   */
  value: number
  /** The effect's other parameters, on which some texts depend. */
  lookup: ParamLookup
  tempo: ITempo
  /**
   * Passing values are throttled and performed without persisting; a final one discards what is
   * still waiting and is persisted with an undo name.
   */
  onChange: OnParameter
}

const capitalized = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

/** Sets one parameter: with a switch, among a few values, or along its range. */
export function EffectParameterControl({ effectId, parameter, value, lookup, tempo, onChange }: Props) {
  const { name, type } = parameter
  const label = capitalized(parameter.displayName)
  // Depends on other parameters too: a delay's time has note lengths while bpmsync is 1, and
  // becomes a plain range once it is 0.
  const choices = choicesOf(effectId, parameter, lookup, tempo)
  const testId = `param-${name}`
  // A switch has no passing values, so each change is final at once, as 1 or 0.
  if (type === 'Bool') {
    return (
      <ControlsToggle
        icon="faders"
        text={label}
        data-testid={testId}
        value={value === 1}
        onChange={(isOn) => onChange(name, isOn ? 1 : 0, true)}
      />
    )
  }
  // The numerical wheel knows positions only, so values are normalized on the way in and go
  // through valueAt on the way out. With a range of 0 to 10 in steps of 0.5, one tick is 0.05, and
  // position 0.52 means 5.2, which snaps to 5.
  return (
    <div className={styles.parameter} data-testid={testId}>
      <span className={styles.label}>{label}</span>
      {choices ? (
        <ChoiceWheel
          label={label}
          choices={choices}
          value={value}
          defaultValue={parameter.value}
          onChange={(chosen, isFinal) => onChange(name, chosen, isFinal)}
        />
      ) : (
        <NumericalScrollWheel
          aria-label={label}
          min={0}
          max={1}
          step={stepOf(parameter)}
          continuous={parameter.stepSize === undefined}
          decimals={2}
          value={parameter.normalizeValue(value)}
          defaultValue={parameter.normalizeValue(parameter.value)}
          labelFormatter={(position) => textOf(parameter, valueAt(parameter, position), lookup, tempo)}
          onChanged={(position) => onChange(name, valueAt(parameter, position), false)}
          onChangeEnd={(position) => onChange(name, valueAt(parameter, position), true)}
        />
      )}
    </div>
  )
}

interface WheelProps {
  label: string
  /**
   * Must not be empty, because nearestChoice reduces without a start value; choicesOf gives
   * undefined rather than an empty list.
   */
  choices: readonly Choice[]
  value: number
  defaultValue: number
  onChange: (value: number, isFinal: boolean) => void
}

function ChoiceWheel({ label, choices, value, defaultValue, onChange }: WheelProps) {
  // The stored value may match no item, for example 0.9 beats, which lies nearer to 1 than to
  // 0.75. Taking the value from the list itself lets the strict comparison below find the selected
  // item. On a tie the earlier choice wins.
  const chosen = nearestChoice(choices, value)
  return (
    <ItemScrollWheel
      aria-label={label}
      items={choices.map((choice) => choice.value)}
      value={chosen.value}
      defaultValue={nearestChoice(choices, defaultValue).value}
      itemWidth={120}
      itemBuilder={(item) => (
        <StandardScrollWheelItem selected={item === chosen.value} text={nearestChoice(choices, item).label} />
      )}
      onChanged={(item) => onChange(item, false)}
      onChangeEnd={(item) => onChange(item, true)}
    />
  )
}
