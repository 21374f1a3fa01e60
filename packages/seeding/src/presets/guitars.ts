/*
 * Builds the drafts of the guitar presets from sampled instruments. Plucked and driven guitars
 * each have shared settings, which presets spread and adjust, and a chain of effects that shapes
 * the tone before echo and room. The group supplies the phrase, except for two leads that replace
 * it.
 */
import { chorus, compress, cuts, echo, effect, place, spring, tone } from './effects.ts'
import { group } from './PresetDraft.ts'

/**
 * Later keys win over these: 'Endless Coast' stretches the release from 0.14 to 0.8 and adds a
 * slow attack, while 'Muted Groove' shortens it to 0.05.
 */
const plucked = { amprelease: 0.14, velsens: 28, velfilterenv: 13, velfilterfreq: 1300 }
/**
 * `velsens` is 8 here against 28 above, so distorted guitars stay nearly as loud however softly
 * they are played.
 */
const driven = { amprelease: 0.07, velsens: 8, velfilterenv: 6, velfilterfreq: 1500 }

/**
 * 'Steel String' keeps the id 'keyboard79', although it is a guitar; 'Campfire' gets
 * 'guitar-acoustic-campfire'.
 */
const acoustic = group('Guitar/Acoustic', 'guitar', { 'Steel String': 'keyboard79' })
const electric = group('Guitar/Electric', 'guitar')
const heavy = group('Guitar/Driven', 'power')
const world = group('Guitar/World', 'mallets')

/**
 * 'Lead Sustain' and 'Blues Bite' are spread into new objects because the group has already set
 * the phrase to 'power'; `phrase` must come after the spread to win. `as const` keeps 'solo' from
 * widening to a plain string in this array, which has no declared type. Where `place` is used it
 * is the last effect, as it has to be.
 */
export const guitars = [
  acoustic.sampled('Steel String', 'steel-guitar', plucked, [
    tone({ warmth: [220, -2], presence: [3500, 1.5], air: [9000, 2] }),
    place('studio', 0.11),
  ]),
  acoustic.sampled('Campfire', 'steel-guitar', { ...plucked, spread: 0.006 }, [
    compress(-24, 3, { gain: 3, attack: 0.008 }),
    tone({ low: [100, -3], air: [8000, 3] }),
    effect('doublerfx', { strength: 0.16 }),
    place('booth', 0.12),
  ]),
  acoustic.sampled('Nylon Fingers', 'nylon-guitar', plucked, [place('studio', 0.095)]),
  acoustic.sampled('Bossa Afternoon', 'nylon-guitar', { ...plucked, velsens: 22 }, [
    tone({ low: [110, 2], presence: [2800, -2] }),
    place('studio', 0.12),
  ]),
  electric.sampled('Clean Sparkle', 'clean-guitar', plucked, [
    compress(-26, 3, { gain: 4 }),
    chorus(0.7, 0.003, 0.6),
    spring('short', 0.07),
  ]),
  electric.sampled('Jazz Archtop', 'jazz-guitar', { ...plucked, velfilterfreq: 900 }, [
    cuts(70, 5000),
    place('booth', 0.16),
  ]),
  electric.sampled('Muted Groove', 'muted-guitar', { ...plucked, amprelease: 0.05 }, [
    compress(-28, 6, { gain: 6, attack: 0.001 }),
    effect('autowahfx', { rate: 1.2, mix: 0.2 }),
    place('booth', 0.095),
  ]),
  electric.sampled('Surf Spring', 'clean-guitar', plucked, [
    effect('tremolofx', { rate: 6, depth: 0.4 }),
    spring('long', 0.16, 250),
  ]),
  electric.sampled('Endless Coast', 'clean-guitar', { ...plucked, ampattack: 0.06, amprelease: 0.8 }, [
    chorus(0.4, 0.005, 0.8),
    echo(0.75, 0.28, 0.45),
    place('cathedral', 0.26),
  ]),
  heavy.sampled('Garage Crunch', 'overdriven-guitar', driven, [
    cuts(90, 5600),
    tone({ body: [900, 2] }),
    place('studio', 0.1),
  ]),
  heavy.sampled('Wall of Amps', 'distorted-guitar', driven, [
    cuts(100, 6000),
    effect('doublerfx', { strength: 0.32 }),
    place('studio', 0.085),
  ]),
  {
    ...heavy.sampled('Lead Sustain', 'distorted-guitar', driven, [
      cuts(160, 6500),
      echo(0.75, 0.16),
      place('hall', 0.11),
    ]),
    phrase: 'solo' as const,
  },
  {
    ...heavy.sampled('Blues Bite', 'overdriven-guitar', driven, [cuts(120, 5200), spring('short', 0.08)]),
    phrase: 'solo' as const,
  },
  world.sampled('Banjo', 'folk-banjo', { ...plucked, amprelease: 0.1 }, [place('booth', 0.11)]),
  world.sampled('Sitar', 'raga-sitar', { ...plucked, amprelease: 0.4 }, [
    tone({ air: [5500, -7] }),
    place('studio', 0.09),
  ]),
  world.sampled('Koto', 'silk-koto', { ...plucked, amprelease: 0.5 }, [place('hall', 0.11)]),
]
