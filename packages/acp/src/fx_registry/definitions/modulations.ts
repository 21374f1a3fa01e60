/*
 * Declares the chorus, flanger, phaser, tremolo, rotary and similar effects, built by `fx` at
 * module load. Speeds use either `hertz`, which sets no slope, or `rate`, which adds an
 * exponential one. Many depths are tiny numbers shown as a percentage of their own range, so equal
 * percentages in two effects need not mean equal values.
 */
import { formatterPercent0 } from '@quavella/qparam/formatters'
import { paramSlopePow2 } from '@quavella/qparam/ParamSlope'
import { fx } from '../FxDefinition.ts'
import { fraction, hertz, percentage, rate, share } from '../paramRows.ts'

/**
 * The depth starts at 15.4 %, from (0.00206125 - 0.00025) / 0.01175. Changing either bound shifts
 * this text even if the value stays. Halfway along the rate control lies about 1.41 Hz, the
 * geometric mean of 0.1 and 20.
 */
export const ChorusFxDefinition = fx('chorusfx', 'Chorus', 'modulation', {
  depth: { displayName: 'Depth', ...percentage(0.00025, 0.012, 0.00206125) },
  rate: { displayName: 'Rate', ...rate(0.1, 20, 0.815) },
})

export const StereoChorusFxDefinition = fx('stereochorusfx', 'Stereo Chorus', 'modulation', {
  rate: { displayName: 'Rate', ...rate(0.1, 20, 0.815) },
  depth: { displayName: 'Depth', ...percentage(0.00025, 0.012, 0.004) },
  mix: { displayName: 'Mix', ...share(1) },
})

export const OrganChorusFxDefinition = fx('organchorusfx', 'Organ Chorus', 'modulation', {
  depth: percentage(0.0002, 0.001, 0.0004),
})

export const FlangerFxDefinition = fx('flangerfx', 'Flanger', 'modulation', {
  rate: { displayName: 'Rate', ...rate(0.1, 20, 0.473) },
  depth: { displayName: 'Depth', ...percentage(0.0004, 0.004, 0.00139) },
  mix: { displayName: 'Mix', ...share(0.5) },
})

export const PhaserFxDefinition = fx('phaserfx', 'Phaser', 'modulation', {
  rate: { displayName: 'Rate', ...rate(0.1, 20, 1.299) },
  depth: { displayName: 'Depth', ...percentage(0, 0.9, 0.36) },
  mix: { displayName: 'Mix', ...share(0.5) },
})

export const VibratoFxDefinition = fx('vibratofx', 'Vibrato', 'modulation', {
  rate: hertz(1, 20, 5.2),
  depth: percentage(0.0001, 0.04, 0.00406),
})

export const TremoloFxDefinition = fx('tremolofx', 'Tremolo', 'modulation', {
  rate: hertz(0.1, 20, 4.575),
  depth: share(0.53),
  shape: share(0),
})

export const AutoPanFxDefinition = fx('autopanfx', 'Auto Pan', 'modulation', {
  depth: share(0.66),
  rate: rate(0.1, 20, 7.72),
})

export const AutowahFxDefinition = fx('autowahfx', 'Auto-Wah', 'modulation', {
  rate: rate(0.1, 20, 4.92),
  mix: share(0.68),
})

export const RotaryFxDefinition = fx('rotaryfx', 'Rotary', 'modulation', {
  rate: hertz(0.8, 7, 2.66),
})

export const RotaryProFxDefinition = fx(
  'rotaryprofx',
  'Rotary Pro',
  'modulation',
  {
    treblerate: { displayName: 'Treble speed', ...hertz(0.8, 7, 3), stepSize: 0.1 },
    bassrate: { displayName: 'Bass speed', ...hertz(0.1, 2.5, 1.5), stepSize: 0.1 },
    treblebassmix: {
      displayName: 'Balance',
      max: 100,
      value: 40,
      // The value runs from 0 to 100 and the percent formatter expects 0 to 1, hence the division.
      // The text names the treble side alone: the start of 40 reads as Treble 40%.
      formatter: (value) => `Treble ${formatterPercent0(value / 100)}`,
    },
    mix: share(1),
  },
  { releaseDate: '2024-07-09' },
)

/**
 * The two depths read alike but differ tenfold in range: halfway through the range is 0.05 for wow
 * and 0.005 for flutter.
 */
export const TapeWobbleFxDefinition = fx('tapefx', 'Tape Wobble', 'modulation', {
  wowrate: { displayName: 'Wow Rate', ...hertz(0.25, 2, 0.5) },
  wowdepth: { displayName: 'Wow Depth', ...fraction(0, 0.1, 0.0126), slope: paramSlopePow2 },
  flutterrate: { displayName: 'Flutter Rate', ...rate(1, 20, 8.1) },
  flutterdepth: { displayName: 'Flutter Depth', ...fraction(0, 0.01, 0.00426) },
})
