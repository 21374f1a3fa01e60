/*
 * Builds presets that have no instrument of their own: chains of effects for voices, for guitar
 * and bass amplifiers, and for whole loops. Each is heard through another preset, named in
 * `playedBy`, while its group supplies the category, the phrase and the id. The order of a list is
 * the order of the chain, with tone and dynamics mostly ahead of echo and room. Chains that change
 * the sound end in `level()`, where their loudness is evened out, and it has to stay behind
 * everything that alters loudness.
 */
import {
  chorus,
  compress,
  cuts,
  type Effect,
  echo,
  effect,
  hall,
  level,
  place,
  softenS,
  spring,
  tone,
  warm,
  widen,
  wobble,
} from './effects.ts'
import { group } from './PresetDraft.ts'

/**
 * These strings end up in `playedBy`. Who is heard is chosen for each preset and not for each
 * group: 'Trap Melodics' is a rap preset heard with `singer`, and 'Podcast Desk' a clean one heard
 * with `rapper`. A misspelt value is still a string, so the compiler lets it pass.
 */
const singer = 'mastering-previews-singer'
const rapper = 'mastering-previews-rapper'
const guitar = 'mastering-previews-guitar-cable'
const bass = 'mastering-previews-bass-cable'
const acoustic = 'mastering-previews-acoustic-pickup'

/**
 * Names listed here keep their id even when the category is renamed; the key has to equal the
 * preset's name exactly. 'Podcast Desk' isn't listed, so its id follows from its full name:
 * 'voice-and-mic-clean-podcast-desk'. Renaming such a preset gives it a new id.
 */
const clean = group('Voice & Mic/Clean', 'voice', {
  'Natural Mic': 'FZ9ueH6lSou5VCuZGPxYtA',
  'A Little Less': 'NphKmPpuSmKrnaA7zKiqUw',
})
const pop = group('Voice & Mic/Pop & RnB', 'voice', {
  'Loud and Clear': '-CgQdX0iQOykPY-kKoVwCQ',
  Heartbreaker: 'F2Sv8NrcRz24qrdAIg37oA',
  'Dancing Shoes': '_KWCL0QGRsaFA2MvO_QuGQ',
  'Vintage Heat': 'oTO49oD9R8_P-gR8vlxdIA',
})
const rap = group('Voice & Mic/Rap & Hip Hop', 'voice', {
  'Bright Rap': 'qvvFRmQ_TjGnlZBcgB17xg',
  'Lo-fi': 'IH6Re65IT8SkaFzyt01Q5A',
})
/**
 * Ids need not resemble names: 'Church' is asked for as 'vocals2'. The unlisted 'Robot Radio'
 * becomes 'voice-and-mic-spaces-and-effects-robot-radio'.
 */
const spaces = group('Voice & Mic/Spaces & Effects', 'voice', {
  Church: 'vocals2',
  Dizzy: 'h9K2WnbWTaeWP41DXtcCNQ',
  Maggot: '95dh1A9fRy_mmHtOTSwZpA',
})

/**
 * What every voice gets first: no rumble, less mud, softer "s", and a gentle hand on its loudest and its softest
 * words. The space comes last, with the bass and the hiss kept out of it.
 */
const strip = ({
  mud = -2.5,
  presence = 2,
  air = 2.5,
  threshold = -26,
  ratio = 2.5,
  s = 1,
} = {}): Effect[] => [
  cuts(85),
  tone({ warmth: [260, mud, 0.9], presence: [3400, presence, 0.8], air: [10000, air] }),
  compress(threshold, ratio, { attack: 0.008, release: 0.12, knee: 0.7, gain: 3 }),
  softenS(s),
]

/**
 * Most voices begin with `strip`, naming only what differs. For 'A Little Less' that gives a cut
 * below 85, -2 at 260, compression from -30 at a ratio of 3, and `softenS(1)` from the default.
 * Others, such as 'Telephone' and 'Lo-fi', build the whole chain themselves, because they want a
 * narrow or dirty sound. Where `place` is used, only `level()` follows it, so that the room can be
 * shared between tracks. 'Endless Dream' takes `hall` instead, for a longer room of its own.
 */
export const voices = [
  clean.effects('Natural Mic', singer, [
    ...strip({ presence: 1, air: 1.5, ratio: 2 }),
    place('booth', 0.04),
    level(),
  ]),
  clean.effects('A Little Less', singer, [
    ...strip({ mud: -2, presence: 0.5, air: 0, threshold: -30, ratio: 3 }),
    place('booth', 0.06, 400),
    level(),
  ]),
  clean.effects('Podcast Desk', rapper, [
    cuts(75),
    tone({ low: [140, 1.5], warmth: [320, -3], presence: [4000, 2.5] }),
    effect('noisegatefx', { threshold: -52, hold: 0.15, release: 0.15, attack: 0.002 }),
    compress(-28, 4, { attack: 0.005, release: 0.1, gain: 4 }),
    softenS(0),
    level(),
  ]),
  clean.effects('Choir Blend', singer, [
    ...strip({ presence: -1, air: 1 }),
    effect('doublerfx', { strength: 0.3 }),
    place('hall', 0.085),
    level(),
  ]),

  pop.effects('Loud and Clear', singer, [
    ...strip({ presence: 3, air: 3.5, threshold: -28, ratio: 3.5, s: 0 }),
    compress(-18, 4, { attack: 0.002, release: 0.08, gain: 2 }),
    effect('doublerfx', { strength: 0.08 }),
    place('cathedral', 0.055, 450),
    level(),
  ]),
  pop.effects('Heartbreaker', singer, [
    ...strip({ presence: 1.5, air: 3 }),
    echo(0.5, 0.09, 0.3, { lowcut: 500, highcut: 3800 }),
    place('hall', 0.11, 350),
    level(),
  ]),
  pop.effects('Dancing Shoes', singer, [
    ...strip({ mud: -4, presence: 3, air: 4, threshold: -30, ratio: 4, s: -1 }),
    chorus(0.5, 0.0025, 0.25),
    echo(0.25, 0.07, 0.2, { lowcut: 600 }),
    place('studio', 0.095, 500),
    level(),
  ]),
  pop.effects('Vintage Heat', singer, [
    cuts(95, 11000),
    warm(0.9, 0.6, 10000),
    tone({ warmth: [220, 1], presence: [2600, 2] }),
    compress(-28, 3.5, { attack: 0.015, release: 0.2, gain: 4 }),
    softenS(1),
    spring('short', 0.06, 400, 5000),
    level(),
  ]),
  pop.effects('Silk Falsetto', singer, [
    ...strip({ mud: -3, presence: 0, air: 5, s: -1 }),
    effect('doublerfx', { strength: 0.2 }),
    place('hall', 0.12, 400),
    level(),
  ]),
  pop.effects('Stacked Harmonies', singer, [
    ...strip({ mud: -5, presence: 1, air: 4, threshold: -32, ratio: 4, s: -1 }),
    effect('doublerfx', { strength: 0.4, boost: 1 }),
    widen(0.1),
    place('hall', 0.11),
    level(),
  ]),

  rap.effects('Bright Rap', rapper, [
    ...strip({ mud: -3, presence: 3.5, air: 4, threshold: -30, ratio: 5, s: -1 }),
    effect('clipfx', { mix: 0.15, amount: 3, makeupfactor: 0.3 }),
    place('booth', 0.065, 500),
    level(),
  ]),
  rap.effects('Lo-fi', rapper, [
    cuts(260, 3600, 24),
    effect('bitcrusherfx', { bitdepth: 9, downsampling: 2 }),
    warm(1.2, 0.6, 5000),
    wobble(0.004, 0.0015),
    compress(-24, 4, { gain: 3 }),
    place('booth', 0.11),
    level(),
  ]),
  rap.effects('Ad-lib Wide', rapper, [
    ...strip({ mud: -6, presence: 4, air: 3, threshold: -30, ratio: 5 }),
    effect('slapbackfx', { mix: 0.14, delay: 0.09 }),
    widen(0.8),
    echo(0.5, 0.12, 0.25, { lowcut: 700, highcut: 3500 }),
    level(),
  ]),
  rap.effects('Trap Melodics', singer, [
    ...strip({ presence: 3, air: 4, threshold: -32, ratio: 5, s: -1 }),
    effect('doublerfx', { strength: 0.15 }),
    echo(0.5, 0.12, 0.35, { lowcut: 600, highcut: 4000 }),
    place('hall', 0.085, 450),
    level(),
  ]),

  spaces.effects('Church', singer, [...strip({ presence: 1 }), place('cathedral', 0.13, 300), level()]),
  spaces.effects('Dizzy', singer, [
    ...strip(),
    effect('phaserfx', { rate: 0.35, depth: 0.6, mix: 0.4 }),
    effect('autopanfx', { rate: 0.5, depth: 0.4 }),
    echo(0.75, 0.2, 0.45),
    place('hall', 0.13),
    level(),
  ]),
  spaces.effects('Maggot', rapper, [
    cuts(120),
    effect('pitchshifterfx', { semitones: -12, formant: -5, mix: 0.45 }),
    effect('overdrivefx', { gain: 16, tone: 0.5, mix: 0.4 }),
    compress(-26, 4, { gain: 3 }),
    softenS(0),
    place('studio', 0.12),
    level(),
  ]),
  spaces.effects('Telephone', singer, [
    cuts(380, 3200, 24),
    effect('overdrivefx', { gain: 12, tone: 0.6, mix: 0.5 }),
    compress(-24, 4, { gain: 2 }),
    level(),
  ]),
  spaces.effects('Robot Radio', rapper, [
    cuts(150),
    effect('spaceshifterfx', { mode: 1, frequency: 48, mix: 0.45, lfo_sync: 0 }),
    effect('bitcrusherfx', { bitdepth: 9, downsampling: 3 }),
    echo(0.25, 0.1),
    level(),
  ]),
  spaces.effects('Endless Dream', singer, [
    ...strip({ mud: -4, air: 3 }),
    echo(1, 0.24, 0.5, { highcut: 3500 }),
    hall(0.32, 0.92, { lowcut: 400 }),
    level(),
  ]),
]

/**
 * Clean and crunchy amplifiers share the phrase 'picked', high gain has 'power' and the bass
 * amplifiers have 'bass', so the phrase suits how hard the amplifier is driven and what is plugged
 * into it.
 */
const cleanAmps = group('Guitar and Bass Amps/Clean', 'picked', { 'Open Window': 'guitar38' })
const crunch = group('Guitar and Bass Amps/Crunch', 'picked')
/**
 * Inside the calls below, `gain: 3` is a property of its own and has nothing to do with this
 * constant. The shorthand `{ gain }` would pass this group instead of a number.
 */
const gain = group('Guitar and Bass Amps/High Gain', 'power')
const bassAmps = group('Guitar and Bass Amps/Bass', 'bass')

/**
 * Where there is a noise gate, it stands before the amplifier: it must judge the plain guitar,
 * since heavy drive lifts the quiet noise towards the level of the notes. Controls aren't on one
 * scale across amplifiers. 'Modern Metal' has a drive of 0.6 where 'Arena Lead' has 24, and `bass`
 * is 0.55 in 'Round Valve' but 2 in 'Rock Stack'. Values therefore can't be carried from one
 * amplifier to another, and `effect` wouldn't notice, as it checks names and not ranges. Controls
 * left out keep their usual values.
 */
export const amps = [
  cleanAmps.effects('Open Window', guitar, [
    compress(-26, 2.5, { attack: 0.015, gain: 2 }),
    effect('guitarampfx2', { drive: -6, bass: 0.55, mid: 0.55, treble: 0.45, presence: 4 }),
    spring('short', 0.05),
    level(),
  ]),
  cleanAmps.effects('Shimmering Chorus', guitar, [
    compress(-28, 3, { gain: 3 }),
    effect('guitarampfx2', { drive: -9, bass: 0.5, mid: 0.5, treble: 0.5, presence: 8 }),
    chorus(0.7, 0.0035, 0.8),
    echo(0.5, 0.1),
    place('hall', 0.095),
    level(),
  ]),
  cleanAmps.effects('Tremolo Diner', guitar, [
    effect('guitarampfx2', { drive: 2, bass: 0.55, mid: 0.6, treble: 0.45, presence: 4 }),
    effect('tremolofx', { rate: 5.2, depth: 0.5 }),
    spring('long', 0.09),
    level(),
  ]),
  cleanAmps.effects('Acoustic Stage', acoustic, [
    cuts(75),
    effect('acousticguitarampfx', { bass: 0.48, mid: 0.44, treble: 0.58 }),
    compress(-24, 2.5, { attack: 0.01, gain: 2 }),
    tone({ warmth: [200, -2], air: [9000, 2] }),
    place('hall', 0.08),
    level(),
  ]),
  crunch.effects('British Edge', guitar, [
    effect('guitarampfx4', { drive: 9, bass: 0.46, mid: 0.56, treble: 0.54, presence: 14 }),
    place('studio', 0.085),
    level(),
  ]),
  crunch.effects('Blues Breaker', guitar, [
    effect('overdrivefx', { gain: 14, tone: 0.55, mix: 0.9 }),
    effect('guitarampfx2', { drive: 4, bass: 0.55, mid: 0.6, treble: 0.45, presence: 6 }),
    spring('short', 0.05),
    level(),
  ]),
  crunch.effects('Indie Jangle', guitar, [
    compress(-28, 4, { attack: 0.006, gain: 3 }),
    effect('guitarampfx3', { drive: 2, bass: 0.42, mid: 0.5, treble: 0.56, presence: 10 }),
    effect('slapbackfx', { mix: 0.1, delay: 0.11 }),
    place('studio', 0.09),
    level(),
  ]),
  gain.effects('Arena Lead', guitar, [
    effect('noisegatefx', { threshold: -56, hold: 0.1, release: 0.1, attack: 0.001 }),
    effect('guitarampfx', { drive: 24, bass: 0.42, mid: 0.56, treble: 0.5, presence: 14 }),
    echo(0.5, 0.11),
    place('hall', 0.1),
    level(),
  ]),
  gain.effects('Modern Metal', guitar, [
    effect('noisegatefx', { threshold: -50, hold: 0.05, release: 0.06, attack: 0.001 }),
    effect('guitarampfx5', { drive: 0.6, bass: 0.58, mid: 0.4, treble: 0.54, presence: 13 }),
    cuts(80, 9000),
    level(),
  ]),
  gain.effects('Fuzz Garden', guitar, [
    effect('bigfuzzfx', { gain: -0.3, tone: 0.5, mix: 0.9 }),
    effect('guitarampfx2', { drive: -6, bass: 0.46, mid: 0.55, treble: 0.5, presence: 8 }),
    place('studio', 0.1),
    level(),
  ]),
  bassAmps.effects('Round Valve', bass, [
    effect('bassampfx', { drive: -6, bass: 0.55, treble: 0.62 }),
    compress(-22, 3, { attack: 0.02, gain: 2 }),
    level(),
  ]),
  bassAmps.effects('Rock Stack', bass, [
    compress(-24, 4, { attack: 0.01, gain: 3 }),
    effect('bassampfx3', { drive: 6, bass: 2, mid: 3, treble: 6 }),
    level(),
  ]),
  bassAmps.effects('Grind', bass, [
    effect('bassampfx4', { drive: 6, bass: 3, mid: 0, treble: 4 }),
    compress(-20, 3, { gain: 1 }),
    level(),
  ]),
]

/**
 * Only 'As Recorded' has a fixed id; 'Old Vinyl', for one, becomes 'mastering-loops-old-vinyl'.
 */
const loops = group('Mastering/Loops', 'drums', { 'As Recorded': 'backing1' })
/**
 * This is the id that drums.ts fixes for 'Studio Kit'. The two strings have to change together, or
 * the loops lose the kit they are heard with.
 */
const beat = 'drum5'

/**
 * 'As Recorded' has an empty chain, without even `level()`, since it must give back its input
 * unchanged. Its flag is spread on from outside because `effects()` has no argument for it. The
 * compressors differ mainly in attack: 0.03 in 'Glue' and 'Punch' lets the start of a stroke
 * through, while 0.001 in 'Crushed' catches it. By its ratio of 10 and threshold of -34, a peak at
 * -14 is 20 above and comes out only 2 above, at -32, before any gain.
 */
export const masters = [
  { ...loops.effects('As Recorded', beat, []), isUntouched: true },
  loops.effects('Glue', beat, [
    compress(-18, 2, { attack: 0.03, release: 0.1, gain: 1 }),
    warm(0.3, 0.3),
    level(),
  ]),
  loops.effects('Punch', beat, [
    compress(-22, 4, { attack: 0.03, release: 0.06, gain: 2, mix: 0.6 }),
    tone({ low: [80, 2], body: [400, -2], presence: [3500, 2] }),
    level(),
  ]),
  loops.effects('Crushed', beat, [
    compress(-34, 10, { attack: 0.001, release: 0.06, gain: 6 }),
    warm(1.4, 0.5),
    level(),
  ]),
  loops.effects('Old Vinyl', beat, [cuts(110, 6000), wobble(0.004, 0.0012), warm(0.8, 0.5, 7000), level()]),
  loops.effects('Next Door', beat, [cuts(20, 420, 24), level()]),
  loops.effects('Wide Open', beat, [widen(0.6), tone({ air: [9000, 2.5] }), place('studio', 0.09), level()]),
]
