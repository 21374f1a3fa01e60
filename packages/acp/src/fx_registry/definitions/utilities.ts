/*
 * Declares the helper effects for voice, noise, stereo image and level, built by `fx` at module
 * load. The rows keep the numbers in their own small ranges, and the formatters turn several of
 * them into percentages or words for display. Code that sets a parameter must therefore use the
 * kept range, not the shown one.
 */
import {
  formatter2,
  formatterBool,
  formatterFromMinMaxPercent0,
  formatterHz,
  formatterPercent0,
} from '@quavella/qparam/formatters'
import { paramSlopePow2 } from '@quavella/qparam/ParamSlope'
import { fx } from '../FxDefinition.ts'
import { decibels, hertz, rate, seconds, share, toggle, volume } from '../paramRows.ts'

export const DeEsserFxDefinition = fx(
  'deesserfx',
  'De-Esser',
  'utility',
  {
    cutoff: { displayName: 'Frequency', ...hertz(1000, 12_000, 7000), stepCount: 40 },
    threshold: decibels(-20, 10, 6),
  },
  { releaseDate: '2023-09-28' },
)

export const DoublerFxDefinition = fx(
  'doublerfx',
  'Vocal Doubler',
  'utility',
  {
    strength: {
      displayName: 'Strength',
      max: 0.5,
      value: 0.25,
      // Half of the possible maximum is already full strength: 0.25 reads as 50 % and 0.5 as 100
      // %. The 0.5 here has to match `max`. Values outside the range are held at 0 or 100 %.
      formatter: (value) => formatterPercent0(Math.min(1, Math.max(0, value / 0.5))),
      stepSize: 0.01,
    },
    depth: {
      displayName: 'Modulation',
      max: 0.012,
      value: 0.012,
      formatter: formatterFromMinMaxPercent0(0, 0.012),
      stepCount: 100,
    },
    boost: toggle(false),
  },
  { releaseDate: '2024-03-04' },
)

/**
 * The start is the middle of the exponential travel, as 200 is the geometric mean of 80 and 500.
 */
export const KaraokeFxDefinition = fx('karaokefx', 'Karaoke', 'utility', {
  bass: rate(80, 500, 200),
})

/**
 * `hold` may be 0, while attack and release stay at 1 ms or more.
 */
export const NoiseGateFxDefinition = fx(
  'noisegatefx',
  'Noise Gate',
  'utility',
  {
    attack: { displayName: 'Attack', ...seconds(0.001, 0.1, 0.003) },
    release: { displayName: 'Release', ...seconds(0.001, 1, 0.01), slope: paramSlopePow2 },
    threshold: { displayName: 'Threshold', ...decibels(-100, 0, -40) },
    hold: { displayName: 'Hold', ...seconds(0, 1, 0.04), slope: paramSlopePow2 },
  },
  { releaseDate: '2024-08-01' },
)

export const StereoSpreaderFxDefinition = fx(
  'stereospreaderfx',
  'Stereo Spreader',
  'utility',
  { width: { value: 0.5, formatter: formatter2 } },
  { lifecycle: 'alpha' },
)

/**
 * The first three are switches holding 0 or 1, but `mono` is a continuous amount from 0 to 1.
 */
export const StereoUtilityFxDefinition = fx(
  'stereoutilityfx',
  'Stereo Utility',
  'utility',
  {
    invertphasel: { displayName: 'Invert L', ...toggle(false), formatter: formatterBool },
    invertphaser: { displayName: 'Invert R', ...toggle(false), formatter: formatterBool },
    swaplr: { displayName: 'Swap L/R', ...toggle(false), formatter: formatterBool },
    mono: share(0),
  },
  { releaseDate: '2025-12-02' },
)

/**
 * `frequency` is a continuous range with three named points, and its text gives hertz, not the
 * voice name. `clarity` is kept as 0 to 12, so its start of 6 reads as 50 %.
 */
export const VocalClarityFxDefinition = fx(
  'vocalclarityfx',
  'Vocal Clarity',
  'utility',
  {
    clarity: { max: 12, value: 6, formatter: formatterFromMinMaxPercent0(0, 12) },
    frequency: {
      displayName: 'Voice type',
      min: 150,
      max: 350,
      value: 250,
      formatter: formatterHz,
      options: new Map([
        ['Low', 150],
        ['Medium', 250],
        ['High', 350],
      ]),
    },
    presence: share(0.2),
  },
  { releaseDate: '2024-04-30' },
)

/**
 * Shares its shown name with two hidden effects, so only the id tells them apart.
 */
export const Volume2FxDefinition = fx('volume2fx', 'Volume', 'utility', {
  volume: volume(-18, 18, 0),
})
