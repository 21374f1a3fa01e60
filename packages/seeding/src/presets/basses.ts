/*
 * Builds the drafts of the bass presets as plain data, once, when the module is loaded. Each draft
 * joins a sound (samples, the gliding 808 engine or a synthesizer with its settings) to a list of
 * effects, while its group supplies the category, the phrase and the id. The effect helpers check
 * their control names as the list is built, so a misspelt control stops the import. The settings
 * of the instruments have no such check here.
 */
import { compress, cuts, effect, level, place, tone, warm } from './effects.ts'
import { group } from './PresetDraft.ts'

/**
 * Shared by the electric basses and the upright. Presets spread it first and then name what
 * differs, since the later key wins: 'Slap Pop' keeps the release of 0.07 but has `velsens` 28
 * instead of 22.
 */
const finger = { amprelease: 0.07, velsens: 22, velfilterenv: 9, velfilterfreq: 700 }
/** Harmonics around 700 Hz carry a bass over small loudspeakers. */
const audible = tone({ warmth: [180, -1.5], body: [750, 3, 0.8], presence: [2200, 1.5] })

/** An upright’s body rather than its lowest string: of that, a phone’s own loudspeaker plays nothing. */
const wood = tone({ low: [90, -6], warmth: [330, 5, 0.8], body: [700, 9, 0.7], presence: [1500, 4] })

/**
 * The key must match the preset's name letter for letter, or the id is silently derived from the
 * name instead. 'Pick & Drive' isn't listed and becomes
 * 'bass-and-808s-electric-bass-pick-and-drive', so renaming it changes its id. The bass test
 * selects by the prefix 'Bass & 808s/', which these groups have to share.
 */
const electric = group('Bass & 808s/Electric Bass', 'bass', { 'Finger Bass': 'NIyZok7xR9yA6p0lfWH3og' })
const acoustic = group('Bass & 808s/Acoustic Bass', 'bass')
/**
 * These play the phrase 'sub', where the other groups here play 'bass'.
 */
const subs = group('Bass & 808s/808 Bass', 'sub')
const synths = group('Bass & 808s/Synth Bass', 'bass')

/** Overtones by which a phone’s own loudspeaker plays notes that lie below all it can. */
const overtones = (gain: number) => [
  effect('overdrivefx', { gain, mix: 0.5, lowcut: 0 }),
  tone({ body: [420, 8] }),
  level(),
]

/**
 * Starting point of the four 808s. 'Drill Slide' nearly doubles the time of the slide, from 0.18
 * to 0.35 beats, and 'Tight Knock' shortens the release from 0.09 to 0.05.
 */
const glide = { velsens: 14, amprelease: 0.09, portamentotimebeats: 0.18 }

/**
 * `overtones` returns three effects, hence the spread where another effect stands before it. The
 * synthesizer settings are written as several spread objects merely to group oscillators, filter
 * and envelopes; they merge into one flat record, so a key repeated in a later group would replace
 * the earlier one.
 */
export const basses = [
  electric.sampled('Finger Bass', 'finger-bass', finger, [
    compress(-24, 3.5, { gain: 3, attack: 0.004 }),
    audible,
  ]),
  electric.sampled('Pick & Drive', 'picked-bass', finger, [
    effect('bassampfx3', { drive: 5, bass: 1, mid: 3, treble: 4 }),
    compress(-22, 4, { gain: 2 }),
  ]),
  electric.sampled('Slap Pop', 'slap-bass', { ...finger, velsens: 28 }, [
    compress(-24, 4, { gain: 3, attack: 0.004 }),
    tone({ low: [90, 2], body: [500, -3], air: [5000, 3] }),
  ]),
  electric.sampled('Fretless Glide', 'fretless-bass', finger, [
    effect('chorusfx', { depth: 0.001, rate: 0.5 }),
    audible,
    place('booth', 0.055, 400),
  ]),
  electric.sampled('Motor Town', 'finger-bass', { ...finger, ampdecay: 0.8, ampsustain: 0.3 }, [
    cuts(40, 2400),
    warm(0.9, 0.6, 4000),
    compress(-22, 4, { gain: 3 }),
  ]),
  acoustic.sampled('Upright Walk', 'upright-bass', { ...finger, velfilterfreq: 900 }, [
    wood,
    compress(-24, 3, { attack: 0.012, release: 0.15 }),
  ]),
  subs.gliding('Long 808', 'long-808', glide, overtones(28)),
  subs.gliding('Drill Slide', 'long-808', { ...glide, portamentotimebeats: 0.35, disableretrigger: 1 }, [
    effect('bassshaperfx', { resonance: 1, frequency: 38, lowend: 1, gain: 0 }),
    ...overtones(32),
  ]),
  subs.gliding('Blown Speaker', 'driven-808', glide, overtones(30)),
  subs.gliding('Tight Knock', 'short-808', { ...glide, amprelease: 0.05 }, overtones(24)),

  synths.synth84(
    'Rubber Line',
    {
      ...{
        'saw-enabled': 1,
        'pulse-enabled': 1,
        'sub-osc-enabled': 1,
        'sub-osc-level': 0.7,
        'pwm-level': 0.3,
      },
      ...{ 'freq-cutoff': 1500, resonance: 8, 'env-level': 2.6, filterkbt: 0.5 },
      ...{ attack: 0.008, decay: 0.32, sustain: 0.35, release: 0.08, velenv: 0.5, velgain: 14 },
    },
    [compress(-20, 3, { gain: 2, attack: 0.002 })],
  ),
  synths.synth84(
    'Deep House Sub',
    {
      ...{ 'saw-enabled': 0, 'pulse-enabled': 1, 'sub-osc-enabled': 1, 'sub-osc-level': 1 },
      ...{ 'freq-cutoff': 520, resonance: 2, 'env-level': 1.6, filterkbt: 0.4 },
      ...{ attack: 0.003, decay: 0.4, sustain: 0.7, release: 0.09, velgain: 12, velfreq: 1 },
    },
    [warm(0.8, 0.5, 5000)],
  ),
  synths.synth78(
    'Acid Rain',
    {
      ...{ osc1type: 0, osc2enabled: 0, filtertype: 1, filterfrequency: 260, filterresonance: 17 },
      ...{
        filterenvamount: 3.2,
        filterattack: 0.001,
        filterdecay: 0.22,
        filtersustain: 0.1,
        filterrelease: 0.1,
      },
      ...{ ampattack: 0.002, ampdecay: 0.4, ampsustain: 0.6, amprelease: 0.05, velenv: 0.7, velgain: 12 },
    },
    [effect('classicdistfx', { gain: 4, tone: 0.7, lowcut: 0, volume: 8.64 })],
  ),
  synths.synth78(
    'Growl Reese',
    {
      ...{ osc1type: 0, osc1cents: -13, osc2type: 0, osc2cents: 13, oscmix: 0.5 },
      ...{
        filtertype: 1,
        filterfrequency: 620,
        filterresonance: 3,
        filterenvamount: 0.6,
        filtersustain: 0.6,
      },
      ...{ lfo1enabled: 1, lfo1type: 8, lfo1dest: 4, lfo1rate: 0.35, lfo1amount: 0.16 },
      ...{ ampattack: 0.004, ampsustain: 1, amprelease: 0.08, velgain: 10 },
    },
    [warm(1.4, 0.7, 7000)],
  ),
  synths.synth78(
    'Neon Octaves',
    {
      ...{ osc1type: 0, osc2type: 2, osc2semitones: 12, oscmix: 0.35, filtertype: 1, filterfrequency: 700 },
      ...{
        filterresonance: 5,
        filterenvamount: 2,
        filterattack: 0.001,
        filterdecay: 0.18,
        filtersustain: 0.15,
      },
      ...{ ampattack: 0.002, ampdecay: 0.3, ampsustain: 0.5, amprelease: 0.06, velgain: 14, velenv: 0.4 },
    },
    [effect('chorusfx', { depth: 0.001, rate: 0.6 })],
  ),
  synths.sampled('Thick Analog', 'thick-bass', { amprelease: 0.08, velsens: 18 }),
  synths.sampled('Wooden Pulse', 'wooden-bass', { amprelease: 0.08, velsens: 18 }, [warm(1.4, 0.6, 7000)]),
]
