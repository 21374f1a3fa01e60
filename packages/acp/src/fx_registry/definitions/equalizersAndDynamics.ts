/*
 * Declares the equalizers, filters, compressors and limiters, each as a definition built once at
 * module load. Most go through `fx` with a record of rows, while the ten-band equalizer assembles
 * its parameter list itself to control where the switch stands. Repeated bands are generated by
 * small helpers, and their keys become the parameter names. Values are not all kept in the unit
 * they are shown in: rows made by `position` hold 0 to 1.
 */
import {
  formatterDb,
  formatterFromMinMaxPercent0,
  formatterHz,
  formatterHz0,
  formatterHzWithTolerance,
  formatterRatio,
} from '@quavella/qparam/formatters'
import { ParamFactory } from '@quavella/qparam/ParamFactory'
import { paramSlopePow2 } from '@quavella/qparam/ParamSlope'
import { FxDefinition, fx } from '../FxDefinition.ts'
import {
  choice,
  decibels,
  fraction,
  hertz,
  labelled,
  type ParamRows,
  position,
  rate,
  seconds,
  share,
  toParams,
  volume,
} from '../paramRows.ts'

/**
 * Yields the keys `band1` to `band10`, counted from 1. Their order survives `Object.fromEntries`
 * because the keys are not plain integers, which JavaScript would move to the front.
 */
const tenBands = Array.from({ length: 10 }, (_, index) => [`band${index + 1}`, decibels(-18, 18, 0)])

export const EqualizerFxDefinition = new FxDefinition({
  id: 'equalizerfx',
  name: 'Equalizer',
  category: 'eq',
  // The only effect whose switch comes last.
  params: [
    ...toParams({ ...Object.fromEntries(tenBands), out: volume(-18, 18, 0) }),
    ParamFactory.paramOnFactory,
  ],
})

/**
 * The three frequency ranges meet at 250 and 1500 Hz without overlapping. What is kept is the
 * position, starting at 0.5, so a frequency in hertz must not be written to these parameters.
 */
export const ParametricEqualizerFxDefinition = fx('parametricequalizerfx', 'Parametric Eq', 'eq', {
  lowfreq: position(formatterHz, 40, 250),
  midfreq: position(formatterHz, 250, 1500),
  highfreq: position(formatterHz, 1500, 10_000),
  lowgain: decibels(-18, 18, 0),
  midgain: decibels(-18, 18, 0),
  highgain: decibels(-18, 18, 0),
  lowwidth: share(0.5),
  midwidth: share(0.5),
  highwidth: share(0.5),
  out: volume(-18, 18, 0),
})

/**
 * Gives the three rows of one band, with keys such as `lowshelf_frequency`. The bands are spread
 * into one record, so each needs its own name: a repeated one would silently replace the earlier
 * rows.
 */
const visualBand = (name: string, frequency: number): ParamRows => ({
  [`${name}_frequency`]: hertz(20, 20_000, frequency),
  [`${name}_q`]: { min: 0.5, max: 10, value: 1 },
  [`${name}_gain`]: decibels(-40, 18, 0),
})

export const VisualEqualizerFxDefinition = fx('visualequalizerfx', 'Visual EQ', 'eq', {
  ...visualBand('lowshelf', 50),
  ...visualBand('low', 200),
  ...visualBand('mid', 500),
  ...visualBand('high', 2000),
  ...visualBand('highshelf', 5000),
})

export const TwoBandEqFxDefinition = fx('basicampfx', '2-Band Eq', 'eq', {
  bass: decibels(-18, 18, 0),
  treble: decibels(-18, 18, 0),
})

export const BrighterFxDefinition = fx('brighterfx', 'Brighter', 'eq', {
  level: decibels(0, 18, 5.4),
})

export const BassShaperFxDefinition = fx(
  'bassshaperfx',
  'Bass Shaper',
  'eq',
  {
    resonance: { displayName: 'Resonance', ...labelled('Low', 'High', 'Extreme'), value: 1 },
    frequency: {
      displayName: 'Frequency',
      min: 20,
      max: 90,
      value: 50,
      // The bottom of the range reads as off: 20 to just under 21 gives 'OFF', and 21 is the first
      // value shown in hertz. This decides the text only.
      formatter: (value) => (value >= 21 ? formatterHz0(value) : 'OFF'),
    },
    lowend: { displayName: 'Low End', ...decibels(-8, 8, -3.5) },
    gain: { displayName: 'Gain', ...decibels(-18, 18, -2) },
  },
  { releaseDate: '2026-04-20' },
)

/**
 * Both cuts start at their outer ends, 20 Hz and 20,000 Hz. `formatter` has to follow the spread
 * of `rate`, which brings its own. The slope labels carry a minus sign, but the values behind them
 * are positive, starting at 24.
 */
export const FilterFxDefinition = fx('filterfx', 'Filter', 'eq', {
  low: { displayName: 'Low Cut', ...rate(20, 5000, 20), formatter: formatterHzWithTolerance },
  high: { displayName: 'High Cut', ...rate(500, 20_000, 20_000), formatter: formatterHzWithTolerance },
  DB: {
    ...decibels(12, 48, 24),
    options: new Map([
      ['-12dB / octave', 12],
      ['-24dB / octave', 24],
      ['-48dB / octave', 48],
    ]),
  },
})

export const CompressorOneDefinition = fx('compressorfx', 'Compressor One', 'eq', {
  rate: { min: 1, max: 20, value: 3.0691, formatter: formatterRatio, slope: paramSlopePow2 },
})

/**
 * Keeps the value on a scale of 0 to 100, unlike `share`, which keeps 0 to 1 for the same kind of
 * text.
 */
const percent = (value: number) => ({ max: 100, value, formatter: formatterFromMinMaxPercent0(0, 100) })

export const CompressorTwoDefinition = fx('compressortwo', 'Compressor Two', 'eq', {
  preset: choice('Basic', 'Hard', 'Vocals 1', 'Vocals 2', 'Drums 1', 'Drums 2', 'Fast Attack', 'Slow Attack'),
  amount: { displayName: 'Amount', ...percent(50) },
  range: { displayName: 'Range', ...percent(50) },
})

/**
 * `threshold` is kept in decibels, but `knee` is a position from 0 to 1 that merely reads as 0 to
 * 20 dB.
 */
export const DynamicsCompressorDefinition = fx('dynamicscompressor', 'Dynamic Compressor', 'eq', {
  gain: decibels(-18, 18, 0),
  ratio: { min: 1, max: 20, value: 2, formatter: formatterRatio, slope: paramSlopePow2 },
  threshold: decibels(-50, 0, -6),
  knee: position(formatterDb, 0, 20),
  attack: { ...seconds(0, 0.2, 0.01), slope: paramSlopePow2 },
  release: { ...seconds(0, 1, 0.1), slope: paramSlopePow2 },
  mix: share(1),
})

export const LimiterFxDefinition = fx(
  'w1limiterfx',
  'Limiter',
  'eq',
  {
    ceiling: { displayName: 'Ceiling', ...decibels(-6, 0, 0) },
    release: { displayName: 'Release', ...seconds(0.0001, 0.3, 0.15) },
    threshold: { displayName: 'Threshold', ...decibels(-40, 0, -12) },
  },
  { releaseDate: '2025-03-13' },
)

/**
 * The times are kept as they stand but shown by their place in the range: a release of 0.03835
 * reads as 0.15, since (0.03835 - 0.001) / 0.249 = 0.15.
 */
export const HardLimiterFxDefinition = fx(
  'hardlimiter',
  'Hard Limiter',
  'eq',
  {
    attack: fraction(0.001, 0.02, 0.001019),
    release: fraction(0.001, 0.25, 0.03835),
    peakrelease: { displayName: 'Peak Release', ...fraction(0.001, 0.25, 0.00847) },
  },
  { lifecycle: 'alpha' },
)

export const SoftLimiterFxDefinition = fx(
  'softlimiter',
  'Soft Limiter',
  'eq',
  { threshold: decibels(-20, -2, -5.6), hardness: { max: 100, value: 10 } },
  { lifecycle: 'alpha' },
)
