/*
 * Defines the amplifiers, preamps and tone stacks among the built-in effects. The ranges of the
 * tone stacks also set the scale of the knobs on several amplifiers, so a change to one shows on
 * both. `FxDefinitionsState` collects the definitions that are exported here; one without `export`
 * would not be known.
 */
import { formatter2, formatterDb } from '@quavella/qparam/formatters'
import { fx } from '../FxDefinition.ts'
import { decibels, position } from '../paramRows.ts'

const guitarTones = {
  bass: decibels(-12, 12, 0),
  mid: decibels(-16, 16, 0),
  treble: decibels(-18, 18, 0),
}
const bassTones = { bass: decibels(-10, 10, 0), treble: decibels(-18, 18, 0) }

export const GuitarTonestackDefinition = fx('guitartonestack', 'guitartonestack', 'hidden', guitarTones)
export const BassTonestackDefinition = fx('basstonestack', 'basstonestack', 'hidden', bassTones)

/** A knob of an amplifier, which turns the control of its tone stack. */
const knob = ({ min, max }: { min: number; max: number }, value: number) =>
  position(formatterDb, min, max, value)

/**
 * Takes positions from 0 to 1, not decibels. A treble of 0.4 on the range from -18 to 18 reads -18
 * + 0.4 * 36 = -3.6 dB, and 0.5 is 0 dB on all three.
 */
const guitarKnobs = (bass: number, mid: number, treble: number) => ({
  bass: knob(guitarTones.bass, bass),
  mid: knob(guitarTones.mid, mid),
  treble: knob(guitarTones.treble, treble),
})

/**
 * Drive and presence, unlike the knobs between them, have their defaults in decibels.
 */
export const GuitarAmpFx1Definition = fx('guitarampfx', 'Electric Guitar Amp', 'amp', {
  drive: decibels(-12, 40, 19.2),
  ...guitarKnobs(0.3, 0.5, 0.4),
  presence: decibels(0, 28, 21),
})

/**
 * Starts out neutral: drive and presence at their lowest, the tone knobs in the middle at 0 dB.
 */
const plainGuitarAmp = (id: string, name: string) =>
  fx(id, name, 'hidden', {
    drive: decibels(-12, 40, -12),
    ...guitarKnobs(0.5, 0.5, 0.5),
    presence: decibels(0, 28, 0),
  })

export const GuitarAmpFx2Definition = plainGuitarAmp('guitarampfx2', 'Guitar Amp 2')
export const GuitarAmpFx3Definition = plainGuitarAmp('guitarampfx3', 'Guitar Amp 3')
export const GuitarAmpFx4Definition = plainGuitarAmp('guitarampfx4', 'Guitar Amp 4')

/**
 * Here the drive is a plain number without decibels, and the presence ends at 22 instead of 28.
 * The mid of 0.42 reads -16 + 0.42 * 32 = -2.56, shown as -2.6 dB.
 */
export const GuitarAmpFx5Definition = fx('guitarampfx5', 'Guitar Amp High Gain', 'hidden', {
  drive: { value: 0.75, formatter: formatter2 },
  ...guitarKnobs(0.7, 0.42, 0.54),
  presence: decibels(0, 22, 18.7),
})

export const AcousticGuitarAmpFxDefinition = fx(
  'acousticguitarampfx',
  'Acoustic Guitar Amp',
  'amp',
  guitarKnobs(0.5, 0.5, 0.5),
)

/**
 * Has no mid because the bass tone stack has none. The treble of 0.8 reads -18 + 0.8 * 36 = 10.8
 * dB.
 */
export const BassAmpFx1Definition = fx('bassampfx', 'Bass Amp 60s', 'amp', {
  drive: decibels(-12, 8, -2.8),
  bass: knob(bassTones.bass, 0.5),
  treble: knob(bassTones.treble, 0.8),
})

/**
 * These hold their tones in decibels themselves, with ranges of their own, so 0 is the middle here
 * where a knob would have 0.5.
 */
const modernBassAmp = (id: string, name: string, drive: number) =>
  fx(id, name, 'amp', {
    drive: decibels(-12, 8, drive),
    bass: decibels(-12, 12, 0),
    mid: decibels(-15, 15, 0),
    treble: decibels(-14, 14, 0),
  })

export const BassAmpFx2Definition = modernBassAmp('bassampfx2', 'Bass Amp I', -2.8)
export const BassAmpFx3Definition = modernBassAmp('bassampfx3', 'Bass Amp II', -2.8)
export const BassAmpFx4Definition = modernBassAmp('bassampfx4', 'Bass Amp Cruncher', -7)

export const VocalAmpFxDefinition = fx('vocalampfx', 'Vocal Pre-amp', 'amp', { tone: decibels(-18, 18, 0) })
export const PreampFxDefinition = fx('preampfx', 'Preamp', 'hidden', { gain: decibels(-12, 50, 0) })
export const GuitarPreamp1Definition = fx('guitarpreamp1', 'guitarpreamp1 Eq', 'hidden', {
  gain: decibels(-10, 20, 5),
})
export const GuitarPreamp2Definition = fx('guitarpreamp2', 'guitarpreamp2', 'hidden', {
  gain: decibels(-10, 20, 5),
})
