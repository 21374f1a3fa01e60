/*
 * Lists the parameters of the two synthesizer engines. Neither gives an update function, so
 * incoming data replaces the old as it is. The helpers take the lowest value, the highest and the
 * default, in this order, and a slope written after a spread helper wins over the helper's own.
 * Row names become part of the parameter paths, so a renamed row is no longer found under its old
 * key.
 */
import {
  formatter3,
  formatter03,
  formatterFromMinMaxPercent0,
  formatterPercent0,
} from '@quavella/qparam/formatters'
import {
  paramSlope40s,
  paramSlopeExpFrom,
  paramSlopePow2,
  paramSlopePow3,
  paramSlopePow4,
} from '@quavella/qparam/ParamSlope'
import { Pitch } from '@quavella/qpitch/Pitch'
import { Engine } from '@quavella/qproject/instruments/Engine'
import {
  decibels,
  glideBeats,
  hertz,
  indexOf,
  rate,
  seconds,
  share,
  toggle,
} from '../fx_registry/paramRows.ts'
import { SoftwareInstrumentDefinition } from './SoftwareInstrumentDefinition.ts'

/** How much a note's velocity changes loudness, filter envelope and filter frequency. */
const velocity = {
  velgain: decibels(0, 60, 0),
  velenv: { formatter: formatter03 },
  velfreq: { max: 12, formatter: formatter03 },
}

/**
 * By default only the saw sounds: pulse and sub oscillator are off and the noise level is 0. The
 * filters start wide open, with hpf-cutoff at its lowest and freq-cutoff at its highest value. The
 * formatters of resonance and env-level repeat the limits of their rows, so both places have to
 * change together. The pitch wheel rests at 8192, half of its maximum.
 */
export const Synth84Definition = new SoftwareInstrumentDefinition(Engine.synth84, {
  'lfo-rate': rate(0.3, 20, 0.3),
  'lfo-delay-time': seconds(0, 2, 0),
  'lfo-sync-enabled': toggle(true),
  'lfo-type': indexOf(['sine', 'saw', 'triangle'], 'triangle'),
  'pitch-mod-lfo-level': { ...share(0), slope: paramSlopePow3 },
  'pwm-level': share(0),
  'pwm-mode': {},
  'pulse-enabled': toggle(false),
  'saw-enabled': toggle(true),
  'sub-osc-enabled': toggle(false),
  'sub-osc-level': share(1),
  'noise-level': share(0),
  'hpf-cutoff': { ...hertz(20, 800, 20), slope: paramSlopePow4 },
  'freq-cutoff': rate(20, 24_000, 24_000),
  resonance: {
    min: -3.01,
    max: 35,
    value: -3.01,
    slope: paramSlopePow2,
    formatter: formatterFromMinMaxPercent0(-3.01, 35),
  },
  'filter-mode': {},
  'env-level': { max: 6, value: 6, formatter: formatterFromMinMaxPercent0(0, 6) },
  'filter-lfo-level': share(0),
  filterkbt: share(1),
  'amplifier-level': decibels(0, 60, 0),
  'amplifier-mode': {},
  attack: { ...seconds(0.001, 3, 0.001), slope: paramSlopePow3 },
  decay: { ...seconds(0.002, 12, 0.002), slope: paramSlopePow3 },
  sustain: share(1),
  release: { ...seconds(0.002, 6, 0.002), slope: paramSlopePow3 },
  'chorus-1-enabled': toggle(false),
  'chorus-2-enabled': toggle(false),
  'glide-enabled': toggle(false),
  'glide-rate': glideBeats,
  /** The 14-bit position of the wheel. */
  pitchwheel: { max: 16_384, value: 8192 },
  gain: decibels(-60, 6, 0),
  ...velocity,
})

/**
 * The number goes into the names: oscillator(2) gives osc2type, osc2kbt, osc2semitones and
 * osc2cents. The semitones reach three octaves either way, the cents half a semitone.
 */
const oscillator = (number: number) => ({
  [`osc${number}type`]: indexOf(['saw', 'triangle', 'square', 'sine', 'noise'], 'saw'),
  [`osc${number}kbt`]: toggle(true),
  [`osc${number}semitones`]: { min: -36, max: 36 },
  [`osc${number}cents`]: { min: -50, max: 50 },
})

// The numbered saws differ in their shape, those with a "b" run the other way.
const lfoTypes = [
  'saw 1',
  'saw 2',
  'saw 3',
  'saw 1b',
  'saw 2b',
  'saw 3b',
  'triangle',
  'square',
  'sine',
  's-n-hold',
  'noise',
]

/**
 * Named by number like the oscillators, with six rows for each LFO, which starts switched off. The
 * rate goes from 0.03 up to the frequency of C4, about 523 Hz, and so well into the audible range.
 */
const lfo = (number: number) => ({
  [`lfo${number}type`]: indexOf(lfoTypes, 'triangle'),
  [`lfo${number}enabled`]: toggle(false),
  [`lfo${number}dest`]: indexOf(['osc1', 'osc2', 'osc12', 'mix', 'filter', 'amp'], 'osc12'),
  [`lfo${number}rate`]: rate(0.03, Pitch.C4.frequency, 4),
  [`lfo${number}amount`]: { min: -1, value: 0.01, formatter: formatterPercent0 },
  [`lfo${number}clocksync`]: toggle(false),
})

/**
 * The numbered rows are spread into one flat table, where a later row would silently replace an
 * earlier one of the same name. Only the second oscillator has a switch; the first has no such
 * parameter. Filter times may be 0, while those of the amplifier start at 0.0017 seconds.
 */
export const Synth78Definition = new SoftwareInstrumentDefinition(Engine.synth78, {
  oscmix: share(0.5),
  ...oscillator(1),
  ...oscillator(2),
  osc2enabled: toggle(true),
  filterattack: { ...seconds(0, 40, 0.05), slope: paramSlope40s },
  filterdecay: { ...seconds(0, 40, 1), slope: paramSlope40s },
  filtersustain: {},
  filterrelease: { ...seconds(0, 40, 1), slope: paramSlope40s },
  filtertype: indexOf(['lp12', 'lp24', 'hp12', 'bp', 'peak'], 'lp12'),
  filterresonance: { min: -3.01, max: 30, value: 5, slope: paramSlopePow2, formatter: formatter03 },
  filterfrequency: rate(15, 10_000, Pitch.C2.frequency),
  filterenvamount: { min: -6, max: 6, value: 2, formatter: formatter03 },
  filterkbt: { value: 1, formatter: formatter3 },
  ampattack: { ...seconds(0.0017, 40, 0.01), slope: paramSlope40s },
  ampdecay: { ...seconds(0.0017, 40, 0.1), slope: paramSlope40s },
  ampsustain: { value: 0.8, slope: paramSlopeExpFrom(1, 2) },
  amprelease: { ...seconds(0.0017, 8, 0.05), slope: paramSlope40s },
  ...lfo(1),
  ...lfo(2),
  gain: decibels(-18, 18, 0),
  ...velocity,
})
