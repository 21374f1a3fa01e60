/*
 * Declares effects driven by rhythm, envelope or pitch, built by `fx` at module load. Besides
 * plain rows it holds a custom slope for a frequency range that is symmetric around zero, and
 * texts that depend on the tempo or on another parameter. Those texts change only what is shown,
 * never the value itself.
 */
import {
  formatter0Semitones,
  formatter1Semitones,
  formatter2,
  formatterBool,
  formatterHz,
  formatterHz1,
} from '@quavella/qparam/formatters'
import {
  type ParamSlope,
  paramSlopePow2,
  paramSlopePow4,
  paramSlopeWebAudioExp,
} from '@quavella/qparam/ParamSlope'
import { NoteFraction } from '@quavella/qtime/NoteFraction'
import { fx } from '../FxDefinition.ts'
import { byLabel, choice, decibels, indexOf, labelled, rate, seconds, share, toggle } from '../paramRows.ts'

/**
 * `filterslope` knows just 12 and 24. Its text needs an exact match after rounding and otherwise
 * falls back to the first label, so 23.6 reads as '24' but 20 as '12', not as the nearer one.
 */
export const EnvelopeFilterFxDefinition = fx(
  'envelopefilterfx',
  'Envelope Filter',
  'modulation',
  {
    attack: { displayName: 'Attack', ...seconds(0.0001, 1, 0.05), slope: paramSlopePow4 },
    release: { displayName: 'Release', ...seconds(0.0001, 1, 0.069), slope: paramSlopePow4 },
    threshold: { displayName: 'Threshold', ...decibels(-40, 0, -21.6) },
    frequency: { displayName: 'Frequency', ...rate(20, 10_000, 500) },
    resonance: {
      displayName: 'Resonance',
      min: 0.1,
      max: 40,
      value: 6.59,
      formatter: formatter2,
      slope: paramSlopePow2,
    },
    modulation: { displayName: 'Modulation', ...share(0.36) },
    mix: { displayName: 'Mix', ...share(1) },
    filtertype: { displayName: 'Type', ...labelled('LP', 'BP', 'HP') },
    filterslope: {
      displayName: 'Slope',
      min: 12,
      max: 24,
      value: 12,
      ...byLabel(
        new Map([
          ['12', 12],
          ['24', 24],
        ]),
      ),
    },
  },
  { releaseDate: '2026-04-20' },
)

/**
 * The `curve` options are listed in display order, which is not numeric order: 'Long duck' is 3
 * and stands before 'Half and half' with 2. Take the number from the map, not from the place in
 * the list.
 */
export const InstantSidechainFxDefinition = fx(
  'instantsidechainfx',
  'Instant Sidechain',
  'modulation',
  {
    strength: { displayName: 'Amount', ...share(1), stepSize: 0.01 },
    duration: {
      displayName: 'Time',
      value: 0.25,
      options: new Map([
        ['1/1', 1],
        ['1/2', 0.5],
        ['1/4', 0.25],
        ['1/8', 0.125],
      ]),
      fxAwareFormatter: (beats, _, tempo) => tempo.roundDecimalBeatToString(beats, { allowZero: false }),
    },
    curve: {
      max: 5,
      options: new Map([
        ['Short Duck', 0],
        ['Medium Duck', 1],
        ['Long duck', 3],
        ['Half and half', 2],
        ['Saw burst', 4],
        ['Offbeat', 5],
      ]),
    },
    shift: share(0),
  },
  { releaseDate: '2024-04-05' },
)

export const PitchShifterFxDefinition = fx(
  'pitchshifterfx',
  'Pitch Shifter',
  'modulation',
  {
    semitones: {
      displayName: 'Pitch',
      min: -12,
      max: 12,
      value: -12,
      formatter: formatter0Semitones,
      stepSize: 1,
    },
    formant: { displayName: 'Formant', min: -20, max: 20, value: 6.8, formatter: formatter1Semitones },
    mix: { displayName: 'Mix', ...share(0.1) },
  },
  { releaseDate: '2025-02-12' },
)

export const SlicerFxDefinition = fx(
  'slicerfx',
  'Slicer',
  'modulation',
  {
    pattern: choice('4th notes', '8th notes', '16th notes', 'Transmissions', 'Robots1', 'Robots2'),
    depth: { value: 1, formatter: formatter2 },
    attack: { min: 0.001, max: 0.3, value: 0.005, formatter: formatter2 },
    release: { min: 0.001, max: 0.3, value: 0.005, formatter: formatter2 },
  },
  { lifecycle: 'alpha' },
)

/** Exponential from the centre to both ends, so that small shifts up and down are easy to set. */
const bidirectionalExp: ParamSlope = {
  name: 'bidirectionalExp',
  // Position 0.75 is halfway from the centre to the end and gives about 0.50335, which on a range
  // of -5000 to 5000 is some 33 Hz above zero. `descale` must remain the exact inverse, so the
  // factor 10 has to change in both.
  scale: (position) => aroundCentre(position, (distance) => Math.expm1(10 * distance) / Math.expm1(10)),
  descale: (fraction) => aroundCentre(fraction, (distance) => Math.log1p(distance * Math.expm1(10)) / 10),
}

/** Changes the distance from 0.5, which goes from 0 to 1 on both sides. */
function aroundCentre(position: number, change: (distance: number) => number): number {
  // Runs from -1 to 1 for positions 0 to 1. `change` gets the size alone and must map 0 to 0 and 1
  // to 1, so that both halves join at the centre and the ends stay put.
  const offset = 2 * (position - 0.5)
  // The sign puts the result back on its own side. At the centre it is 0, which gives exactly 0.5.
  return 0.5 + 0.5 * Math.sign(offset) * change(Math.abs(offset))
}

const { Sixteenth, Eighth, Quarter, Half, Whole } = NoteFraction
/**
 * The order matters, as the rounded LFO rate is the index into this list. While synced, a higher
 * value therefore means a longer note.
 */
const syncedRates = [Sixteenth, Eighth, Quarter, Half, Whole]

export const SpaceShifterFxDefinition = fx(
  'spaceshifterfx',
  'Space Shifter',
  'modulation',
  {
    mode: { displayName: 'Mode', ...labelled('Shift', 'Ring'), stepSize: 1 },
    mix: { displayName: 'Mix', ...share(1) },
    frequency: {
      displayName: 'Frequency',
      min: -5000,
      max: 5000,
      value: 0.72,
      formatter: formatterHz,
      slope: bidirectionalExp,
    },
    lfo_amount: { displayName: 'LFO Amount', ...share(0) },
    lfo_rate: {
      displayName: 'LFO Rate',
      min: 0.01,
      max: 5,
      value: 2.5,
      formatter: formatterHz1,
      fxAwareFormatter: (value, lookup) => {
        // The start of 2.5 rounds to 3 and selects `Half`. Values from 4.5 up round to 5, one past
        // the end, so the cap keeps them on `Whole`. With sync off the result is undefined and the
        // text falls back to hertz.
        const synced = lookup('lfo_sync') === 1 ? syncedRates[Math.min(4, Math.round(value))] : undefined
        return synced?.label ?? formatterHz1(value)
      },
    },
    lfo_sync: { displayName: 'Sync', ...toggle(true), formatter: formatterBool },
  },
  { releaseDate: '2026-04-20' },
)

/**
 * `type` carries no labels, just an index from 0 to 4. The starting name must be spelled as in the
 * list, or `indexOf` would yield -1, below the range.
 */
export const SweepFxDefinition = fx(
  'sweepfx',
  'Sweep',
  'modulation',
  {
    frequency: {
      displayName: 'Sweep',
      min: 10,
      max: 22_050,
      value: 8000,
      formatter: formatterHz,
      slope: paramSlopeWebAudioExp,
    },
    type: indexOf(['muffled', 'hollow', 'nasal 1', 'nasal 2', 'nasal 3'], 'muffled'),
  },
  { excludedFromBrowser: true },
)
