/*
 * Defines the synthesizer presets as one flat list, each made by calling `synth84` or `synth78` on
 * a group with a title, a settings object and a list of effects. The two methods take different
 * vocabularies: `synth84` is given hyphenated names such as 'freq-cutoff' and plain `attack`,
 * `synth78` run-together ones such as `filterfrequency` and `ampattack`. A few names, `velgain`
 * and `filterkbt` among them, appear with both. Settings therefore can't be copied from one kind
 * to the other without translating their names.
 */
import { chorus, compress, cuts, echo, effect, place, pump, tone, warm, widen, wobble } from './effects.ts'
import { group } from './PresetDraft.ts'

/**
 * The key in the third argument repeats the title of the first pad, so both have to change
 * together. Two pads get their movement from detuning. Northern Sky sets its oscillators 9 cents
 * below and above the key, which at 440 Hz means about 437.7 and 442.3 Hz, beating between four
 * and five times a second. Glass Cathedral puts the second one 12 semitones and 6 cents up,
 * slightly off a pure octave. Changing only one side of a symmetric pair such as -9 and 9 would
 * also shift the pitch that is heard.
 */
const pads = group('Synths/Pads', 'pad', { 'Slow Sunrise': '7J1ek9dYQ9CseTPzMfad4g' })
/**
 * Settings that depend on a switch are written next to it: `lfo1enabled` comes with type,
 * destination, rate and amount, and 'glide-enabled' with 'glide-rate'. Silver Whistle states
 * 'saw-enabled': 0 instead of leaving it out, so its sound doesn't hang on the synth's default.
 * Arcade Hero turns the second oscillator off and so gives no type, tuning or mix for it. Hyper
 * Bite tunes its second oscillator 7 semitones up, a fifth, so that A3 at 220 Hz also sounds near
 * 330 Hz.
 */
const leads = group('Synths/Leads', 'lead')
/**
 * The notes of the 'pluck' phrase last 0.3 beats at tempo 116, about 0.16 seconds, which is
 * shorter than the amplitude decay of every preset in this group. The key is up before the decay
 * has run out, so the release shapes much of what is heard and matters as much as the sustain. The
 * `synth78` plucks start the filter envelope with no attack and let it decay faster than the
 * amplitude, 0.12 against 0.5 in Raindrops, so a note turns dull before it turns quiet.
 */
const plucks = group('Synths/Plucks', 'pluck')
/**
 * The chords of the 'stab' phrase are mostly 0.3 beats long at tempo 124, about 0.15 seconds, so
 * an attack has to stay well below that or the chord ends before it reaches full level; the
 * slowest here is 0.035, in Eighties Brass. Organ House has a `filterenvamount` of 0, which leaves
 * the filter envelope without effect, and so it gives no times for that envelope.
 */
const poly = group('Synths/Keys & Brass', 'stab')
/**
 * The 'effect' phrase holds each of its two notes for 3.9 beats at tempo 100, about 2.3 seconds,
 * which leaves room for slow movement. Rising Tide has a filter attack of 2.6, so its filter is
 * still opening when the key is let go, and a shorter phrase would cut off more of the rise. All
 * three presets sustain at 1, so the level holds while the filter or an LFO does the moving.
 */
const textures = group('Synths/Textures', 'effect')

/**
 * The small objects spread into each settings object merge into one. A name repeated in two of
 * them raises no error and the later value silently wins: a `release` added to the first part of
 * Warm Blanket would lose to the 1.4 in the second. Look through all parts before adding a
 * setting. In the effect lists `place` comes last wherever it is used, with `echo` right before it
 * if there is one. No entry sets a `phrase` of its own, so changing a group's second argument
 * concerns all of its presets.
 */
export const synths = [
  pads.synth84(
    'Slow Sunrise',
    {
      ...{ 'saw-enabled': 1, 'pulse-enabled': 1, 'pwm-level': 0.5, 'pwm-mode': 1, 'sub-osc-enabled': 1 },
      ...{ 'sub-osc-level': 0.35, 'lfo-rate': 0.45, 'freq-cutoff': 2600, 'env-level': 1.4, resonance: 1 },
      ...{ filterkbt: 0.5, attack: 0.06, decay: 1.4, sustain: 0.75, release: 0.7, 'chorus-1-enabled': 1 },
      ...{ velgain: 14, velfreq: 1.2 },
    },
    [place('hall', 0.14)],
  ),
  pads.synth84(
    'Warm Blanket',
    {
      ...{
        'saw-enabled': 1,
        'sub-osc-enabled': 1,
        'sub-osc-level': 0.5,
        'freq-cutoff': 900,
        'env-level': 0.8,
      },
      ...{ filterkbt: 0.6, attack: 0.5, decay: 2, sustain: 0.85, release: 1.4, 'chorus-2-enabled': 1 },
      ...{ velgain: 12, velfreq: 1 },
    },
    [place('cathedral', 0.19)],
  ),
  pads.synth78(
    'Glass Cathedral',
    {
      ...{ osc1type: 1, osc2type: 3, osc2semitones: 12, osc2cents: 6, oscmix: 0.45, filtertype: 0 },
      ...{
        filterfrequency: 2400,
        filterresonance: 0,
        filterenvamount: 0.6,
        filterattack: 0.8,
        filtersustain: 0.8,
      },
      ...{ ampattack: 0.45, ampdecay: 1, ampsustain: 0.9, amprelease: 1.8, velgain: 12 },
      ...{ lfo1enabled: 1, lfo1type: 8, lfo1dest: 2, lfo1rate: 0.25, lfo1amount: 0.004 },
    },
    [chorus(0.3, 0.005, 0.7), place('cathedral', 0.31)],
  ),
  pads.synth78(
    'Northern Sky',
    {
      ...{ osc1type: 0, osc1cents: -9, osc2type: 0, osc2cents: 9, oscmix: 0.5, filtertype: 1 },
      ...{
        filterfrequency: 480,
        filterresonance: 4,
        filterenvamount: 1.6,
        filterattack: 2.2,
        filterdecay: 4,
      },
      ...{
        filtersustain: 0.5,
        filterrelease: 2,
        ampattack: 0.6,
        ampsustain: 1,
        amprelease: 1.6,
        velgain: 10,
      },
    },
    [chorus(0.25, 0.005, 0.7), echo(1.5, 0.14, 0.4), place('cathedral', 0.25)],
  ),
  pads.synth84(
    'Pumping Heart',
    {
      ...{ 'saw-enabled': 1, 'pulse-enabled': 1, 'pwm-level': 0.3, 'freq-cutoff': 4200, 'env-level': 1 },
      ...{ attack: 0.02, decay: 1, sustain: 0.9, release: 0.4, 'chorus-2-enabled': 1, velgain: 8 },
    },
    [pump(0.85), place('hall', 0.11)],
  ),
  pads.synth84(
    'Tape Strings',
    {
      ...{
        'saw-enabled': 1,
        'freq-cutoff': 3600,
        'hpf-cutoff': 180,
        'env-level': 0.4,
        attack: 0.16,
        decay: 1,
      },
      ...{ sustain: 0.9, release: 0.5, 'chorus-1-enabled': 1, 'chorus-2-enabled': 1, velgain: 12 },
    },
    [wobble(0.007, 0.002), place('hall', 0.2)],
  ),

  leads.synth78(
    'Festival Saw',
    {
      ...{ osc1type: 0, osc1cents: -11, osc2type: 0, osc2cents: 11, oscmix: 0.5, filtertype: 0 },
      ...{
        filterfrequency: 6500,
        filterresonance: 1,
        filterenvamount: 0.5,
        filtersustain: 0.8,
        filterkbt: 0.4,
      },
      ...{ ampattack: 0.003, ampsustain: 0.95, amprelease: 0.14, velgain: 10, velfreq: 0.8 },
      ...{ lfo1enabled: 1, lfo1type: 8, lfo1dest: 2, lfo1rate: 5.4, lfo1amount: 0.006 },
    },
    [widen(0.5), echo(0.75, 0.17, 0.35), place('hall', 0.12)],
  ),
  leads.synth84(
    'Silver Whistle',
    {
      ...{ 'saw-enabled': 0, 'pulse-enabled': 1, 'freq-cutoff': 2200, 'env-level': 0.6, resonance: 3 },
      ...{ filterkbt: 0.7 },
      ...{ attack: 0.012, decay: 0.5, sustain: 0.85, release: 0.16, 'glide-enabled': 1, 'glide-rate': 0.09 },
      ...{ 'lfo-rate': 5.2, 'lfo-delay-time': 0.5, 'lfo-type': 0, 'pitch-mod-lfo-level': 0.018, velgain: 12 },
    },
    [echo(0.75, 0.16), place('hall', 0.13)],
  ),
  leads.synth84(
    'Midnight Mono',
    {
      ...{
        'saw-enabled': 1,
        'sub-osc-enabled': 1,
        'sub-osc-level': 0.8,
        'freq-cutoff': 1800,
        'env-level': 2,
      },
      ...{ resonance: 11, attack: 0.004, decay: 0.6, sustain: 0.55, release: 0.12, 'glide-enabled': 1 },
      ...{ 'glide-rate': 0.07, velgain: 12, velenv: 0.4, 'amplifier-level': 4 },
    },
    [echo(0.5, 0.13), place('studio', 0.11)],
  ),
  leads.synth78(
    'Sine Diary',
    {
      ...{
        osc1type: 3,
        osc2type: 1,
        osc2semitones: 12,
        oscmix: 0.2,
        filterfrequency: 5000,
        filterenvamount: 0,
      },
      ...{
        filterresonance: -3,
        ampattack: 0.006,
        ampdecay: 0.8,
        ampsustain: 0.7,
        amprelease: 0.22,
        velgain: 16,
      },
      ...{ lfo1enabled: 1, lfo1type: 8, lfo1dest: 2, lfo1rate: 4.8, lfo1amount: 0.008 },
    },
    [echo(0.75, 0.18, 0.4), place('hall', 0.14)],
  ),
  leads.synth78(
    'Arcade Hero',
    {
      ...{ osc1type: 2, osc2enabled: 0, filterfrequency: 8000, filterenvamount: 0, filterresonance: -3 },
      ...{ ampattack: 0.002, ampsustain: 0.8, amprelease: 0.05, velgain: 10 },
      ...{ lfo1enabled: 1, lfo1type: 6, lfo1dest: 2, lfo1rate: 6, lfo1amount: 0.012 },
    },
    [effect('bitcrusherfx', { bitdepth: 7, downsampling: 3 }), echo(0.5, 0.12)],
  ),
  leads.synth78(
    'Hyper Bite',
    {
      ...{ osc1type: 0, osc2type: 2, osc2semitones: 7, oscmix: 0.3, filtertype: 0, filterfrequency: 3600 },
      ...{ filterresonance: 6, filterenvamount: 1.4, filterdecay: 0.3, filtersustain: 0.4, ampattack: 0.002 },
      ...{ ampsustain: 0.85, amprelease: 0.08, velgain: 10 },
    },
    [effect('juicydistfx', { gain: 0.35, tone: 0.7, mix: 0.6 }), place('studio', 0.14)],
  ),

  plucks.synth84(
    'Tropic Drop',
    {
      ...{ 'saw-enabled': 1, 'pulse-enabled': 1, 'freq-cutoff': 5200, 'env-level': 4.2, resonance: 2 },
      ...{ attack: 0.001, decay: 0.34, sustain: 0.04, release: 0.24, velgain: 16, velenv: 0.5 },
    },
    [widen(0.4), echo(0.75, 0.2, 0.35), place('hall', 0.12)],
  ),
  plucks.synth78(
    'Raindrops',
    {
      ...{
        osc1type: 3,
        osc2type: 1,
        osc2semitones: 12,
        oscmix: 0.4,
        filterfrequency: 1600,
        filterenvamount: 2,
      },
      ...{
        filterattack: 0,
        filterdecay: 0.12,
        ampattack: 0.002,
        ampdecay: 0.5,
        ampsustain: 0,
        amprelease: 0.5,
      },
      ...{ velgain: 18, velenv: 0.5 },
    },
    [echo(0.75, 0.26, 0.45), place('hall', 0.19)],
  ),
  plucks.synth78(
    'Marble Arp',
    {
      ...{ osc1type: 2, osc2type: 0, osc2cents: 8, oscmix: 0.45, filtertype: 1, filterfrequency: 900 },
      ...{
        filterresonance: 8,
        filterenvamount: 2.4,
        filterattack: 0,
        filterdecay: 0.16,
        filtersustain: 0.05,
      },
      ...{ ampattack: 0.002, ampdecay: 0.3, ampsustain: 0.1, amprelease: 0.16, velgain: 16, velenv: 0.6 },
    },
    [chorus(0.6, 0.003, 0.5), echo(0.75, 0.2)],
  ),
  plucks.synth84(
    'Sidechain Candy',
    {
      ...{ 'saw-enabled': 1, 'pulse-enabled': 1, 'sub-osc-enabled': 1, 'sub-osc-level': 0.5 },
      ...{ 'freq-cutoff': 8000, 'env-level': 2.6, attack: 0.001, decay: 0.8, sustain: 0.45 },
      ...{ release: 0.35, 'chorus-2-enabled': 1, velgain: 10, velenv: 0.3 },
    },
    [pump(0.5, 0), echo(0.5, 0.14), place('hall', 0.15)],
  ),
  plucks.synth78(
    'Bamboo Garden',
    {
      ...{ osc1type: 1, osc2type: 4, oscmix: 0.08, filtertype: 1, filterfrequency: 1100, filterresonance: 4 },
      ...{
        filterenvamount: 1.2,
        filterattack: 0,
        filterdecay: 0.1,
        ampattack: 0.002,
        ampdecay: 0.45,
        ampsustain: 0.05,
      },
      ...{ amprelease: 0.25, velgain: 14 },
    },
    [echo(0.75, 0.12), place('hall', 0.17)],
  ),

  poly.synth84(
    'Eighties Brass',
    {
      ...{
        'saw-enabled': 1,
        'freq-cutoff': 3800,
        'env-level': 2.6,
        filterkbt: 0.5,
        attack: 0.035,
        decay: 0.7,
      },
      ...{ sustain: 0.75, release: 0.16, 'chorus-1-enabled': 1, velgain: 12, velenv: 0.3 },
    },
    [place('hall', 0.15)],
  ),
  poly.synth78(
    'Club Stab',
    {
      ...{ osc1type: 0, osc1cents: -8, osc2type: 0, osc2cents: 8, oscmix: 0.5, filtertype: 1 },
      ...{
        filterfrequency: 1300,
        filterresonance: 6,
        filterenvamount: 2,
        filterattack: 0,
        filterdecay: 0.22,
      },
      ...{ ampattack: 0.002, ampdecay: 0.35, ampsustain: 0.25, amprelease: 0.14, velgain: 12, velenv: 0.4 },
    },
    [chorus(0.6, 0.003, 0.5), echo(0.75, 0.16), place('hall', 0.13)],
  ),
  poly.synth78(
    'Organ House',
    {
      ...{
        osc1type: 3,
        osc2type: 3,
        osc2semitones: 12,
        oscmix: 0.45,
        filterfrequency: 4000,
        filterenvamount: 0,
      },
      ...{ filterresonance: -3, ampattack: 0.002, ampdecay: 0.25, ampsustain: 0.55, amprelease: 0.07 },
      ...{ velgain: 10 },
    },
    [warm(1.2, 0.6, 9000), compress(-20, 3, { gain: 2 }), chorus(0.8, 0.002, 0.5), place('booth', 0.16)],
  ),
  poly.synth84(
    'Velour Keys',
    {
      ...{ 'saw-enabled': 0, 'pulse-enabled': 1, 'pwm-level': 0.25, 'freq-cutoff': 1700, 'env-level': 1.6 },
      ...{ attack: 0.003, decay: 0.9, sustain: 0.4, release: 0.25, 'chorus-1-enabled': 1, velgain: 16 },
      ...{ velfreq: 1.5 },
    },
    [effect('tremolofx', { rate: 4.4, depth: 0.2 }), place('studio', 0.12)],
  ),

  textures.synth78(
    'Distant Radio',
    {
      ...{ osc1type: 0, osc2type: 4, oscmix: 0.35, filtertype: 3, filterfrequency: 900, filterresonance: 8 },
      ...{ filterenvamount: 0, filterkbt: 0.3, lfo1enabled: 1, lfo1type: 9, lfo1dest: 4, lfo1rate: 4 },
      ...{ lfo1clocksync: 1, lfo1amount: 0.3, ampattack: 0.1, ampsustain: 1, amprelease: 0.6, velgain: 8 },
    },
    [cuts(300, 5000), chorus(0.4, 0.004, 0.7), echo(0.75, 0.24, 0.45), place('cathedral', 0.2)],
  ),
  textures.synth78(
    'Rising Tide',
    {
      ...{ osc1type: 4, osc2type: 0, oscmix: 0.25, filtertype: 0, filterfrequency: 260, filterresonance: 7 },
      ...{ filterenvamount: 4.4, filterattack: 2.6, filterdecay: 1, filtersustain: 1, filterkbt: 0.3 },
      ...{ ampattack: 0.9, ampsustain: 1, amprelease: 0.8, velgain: 6 },
    },
    [tone({ air: [8000, -3] }), chorus(0.3, 0.005, 0.8), place('cathedral', 0.22)],
  ),
  textures.synth84(
    'Slow Machinery',
    {
      ...{ 'saw-enabled': 1, 'noise-level': 0.25, 'freq-cutoff': 900, resonance: 14, 'env-level': 0.5 },
      ...{ 'filter-lfo-level': 0.35, 'lfo-rate': 0.3, 'lfo-sync-enabled': 0, attack: 0.3, sustain: 1 },
      ...{ release: 1, velgain: 6 },
    },
    [chorus(0.3, 0.005, 0.8), echo(1, 0.2, 0.5), place('hall', 0.22)],
  ),
]
