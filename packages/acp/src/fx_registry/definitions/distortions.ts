/*
 * Declares the distortion, clipping and bit reduction effects as static data: each constant is the
 * result of one `fx` call made when the module loads. The rows hold only ranges, starting values
 * and text formatters, with no signal processing. Gains in decibels come from `decibels` and
 * output levels mostly from `volume`, which differ only in how the number is written.
 */
import {
  formatter2,
  formatter3,
  formatterBit,
  formatterFromMinMaxPercent0,
  formatterLinearGainToDb,
  formatterMultiplier,
} from '@quavella/qparam/formatters'
import { fx } from '../FxDefinition.ts'
import { choice, decibels, hertz, share, volume } from '../paramRows.ts'

/**
 * Bounds and starts left out fall back to 0 to 1, starting at 0. So `gain` runs from -1 to 1 and
 * `volume` from -5 to 5, both starting at their centre.
 */
export const BigFuzzFxDefinition = fx(
  'bigfuzzfx',
  'Big Fuzz',
  'distortion',
  {
    gain: { min: -1, formatter: formatter2 },
    tone: { value: 0.5, formatter: formatter2 },
    volume: { min: -5, max: 5, formatter: formatter2 },
    mix: { value: 1, formatter: formatter2 },
  },
  { lifecycle: 'alpha' },
)

export const BitcrusherFxDefinition = fx(
  'bitcrusherfx',
  'Bitcrusher',
  'distortion',
  {
    bitdepth: { displayName: 'Crush', min: 2, max: 12, value: 8, formatter: formatterBit, stepSize: 1 },
    downsampling: {
      displayName: 'Downsampling',
      min: 1,
      max: 60,
      value: 20,
      formatter: formatterMultiplier,
      stepSize: 1,
    },
  },
  { releaseDate: '2024-08-30' },
)

export const ClassicDistFxDefinition = fx('classicdistfx', 'Classic Dist', 'distortion', {
  gain: decibels(0, 48, 15),
  tone: share(0.65),
  volume: volume(-12, 36, 8.64),
  lowcut: { displayName: 'Low Cut', ...hertz(0, 200, 55.2) },
})

/**
 * The percentage is measured from 0, not from the minimum of 0.0005, so a start of 10 reads as
 * about 24 % (10 / 42). `type` names no start and so begins at index 0, 'Soft'.
 */
export const ClipFxDefinition = fx('clipfx', 'Clipper', 'distortion', {
  mix: share(0.5),
  amount: { min: 0.0005, max: 42, value: 10, formatter: formatterFromMinMaxPercent0(0, 42) },
  makeupfactor: { displayName: 'Makeup', ...decibels(0, 1, 0.18) },
  type: choice('Soft', 'Hard'),
})

export const ClipperProFxDefinition = fx(
  'clipperprofx',
  'Clipper Pro',
  'distortion',
  {
    pentode: { displayName: 'Pentode', ...share(0.4) },
    triode: { displayName: 'Triode', ...share(0.4) },
    tilt: { displayName: 'Tilt', ...decibels(-3, 3, 0) },
    inputgain: { displayName: 'In', ...decibels(-20, 12, 0) },
    outputgain: { displayName: 'Out', ...decibels(-20, 12, 0) },
    mix: { displayName: 'Mix', ...share(1) },
  },
  { releaseDate: '2026-04-20' },
)

/**
 * The id says `tubesaturationfx` while the shown name is Crusher, and `bitcrusherfx` is a separate
 * effect. `gain` is kept as a linear factor and only shown in decibels: 1 is 0 dB and 3 about 9.5
 * dB. The minimum stays above 0 because the logarithm of 0 has no finite value.
 */
export const CrusherFxDefinition = fx('tubesaturationfx', 'Crusher', 'distortion', {
  gain: { min: 0.001, max: 3, value: 1, formatter: formatterLinearGainToDb },
  highpass: { displayName: 'High Pass', ...hertz(0, 800, 0) },
  lowpass: { displayName: 'Low Pass', ...hertz(500, 24_000, 16_000) },
  mix: share(0.6),
  bias: { max: 0.2, value: 0.1, formatter: formatter3 },
})

export const FuzzFxDefinition = fx('fuzzfx', 'Fuzz', 'distortion', {
  gain: decibels(0, 48, 28.8),
  tone: share(0.52),
  volume: volume(-12, 36, 8.64),
  lowcut: { displayName: 'Low Cut', ...hertz(0, 200, 62) },
})

export const JuicyDistortionFxDefinition = fx('juicydistfx', 'Juicy Distortion', 'distortion', {
  gain: { displayName: 'Dist', ...share(0.75) },
  tone: share(0.75),
  volume: volume(-12, 12, -1),
  mix: share(1),
  lowcut: { displayName: 'Low Cut', ...hertz(0, 500, 80) },
})

export const OverdriveFxDefinition = fx('overdrivefx', 'Overdrive', 'distortion', {
  gain: decibels(0, 36, 20),
  tone: share(0.6),
  volume: volume(-12, 36, 3.36),
  mix: share(1),
  lowcut: { displayName: 'Low Cut', ...hertz(0, 200, 46.6) },
})

export const HardClipperFxDefinition = fx('hardclipper', 'Hard Clipper', 'hidden', {
  threshold: decibels(-18, 18, 0),
})
