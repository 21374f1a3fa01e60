/*
 * Turns sampled orchestral instruments into one flat list of presets. A group holds a path and a
 * phrase name, and its `sampled` calls add a title, a recording, playing settings and a list of
 * effects. Three shared settings objects are passed as they are or spread and overridden, so an
 * edit to one reaches the presets that don't replace that value.
 */
import { chorus, place, tone } from './effects.ts'
import { group } from './PresetDraft.ts'

/**
 * Overrides go after the spread because the later value wins: Slow Horizon gets 0.45 and 0.9 for
 * attack and release but keeps 22, 9 and 1200 from here.
 */
const ensemble = { ampattack: 0.05, amprelease: 0.38, velsens: 22, velfilterenv: 9, velfilterfreq: 1200 }
const bowed = { ampattack: 0.025, amprelease: 0.2, velsens: 24, velfilterenv: 10, velfilterfreq: 1500 }
const blown = { ampattack: 0.006, amprelease: 0.13, velsens: 22, velfilterenv: 16, velfilterfreq: 1000 }
/**
 * Many presets are handed this same array, so it must not be changed in place. A list of an
 * entry's own replaces it whole: Alto Sax gets 'studio' at 0.12 and no 'hall'.
 */
const stage = [place('hall', 0.085)]

/**
 * The key in the third argument repeats the title of a preset below, so the two have to be renamed
 * together.
 */
const sections = group('Orchestral/String Sections', 'strings', { 'String Ensemble': 'keyboard4' })
const solos = group('Orchestral/Solo Bows & Harp', 'solo')
const brass = group('Orchestral/Brass & Saxes', 'solo')
const woodwinds = group('Orchestral/Woodwinds', 'high')
const choirs = group('Orchestral/Choirs', 'strings')
const percussion = group('Orchestral/Percussion', 'low')

/**
 * `phrase` stands after the spread so that it wins over the draft's own, and `as const` keeps its
 * type from widening to string.
 */
export const orchestral = [
  sections.sampled('String Ensemble', 'string-ensemble', ensemble, stage),
  sections.sampled('Slow Horizon', 'string-ensemble', { ...ensemble, ampattack: 0.45, amprelease: 0.9 }, [
    place('cathedral', 0.18),
  ]),
  sections.sampled('Disco Velvet', 'string-ensemble', { ...ensemble, ampattack: 0.02, amprelease: 0.2 }, [
    tone({ low: [200, -4], presence: [2500, 3] }),
    chorus(0.6, 0.004, 0.5),
    place('hall', 0.14),
  ]),
  sections.sampled('Tremolo Tension', 'tremolo-strings', ensemble, stage),
  {
    ...sections.sampled(
      'Pizzicato',
      'pizzicato-strings',
      { amprelease: 0.3, velsens: 26, velfilterenv: 10 },
      stage,
    ),
    phrase: 'short' as const,
  },
  solos.sampled('Violin', 'solo-violin', bowed, stage),
  { ...solos.sampled('Viola', 'solo-viola', bowed, stage), phrase: 'solo' as const },
  { ...solos.sampled('Cello', 'solo-cello', bowed, stage), phrase: 'low' as const },
  {
    ...solos.sampled('Harp', 'concert-harp', { amprelease: 0.8, velsens: 28, velfilterenv: 10 }, stage),
    phrase: 'mallets' as const,
  },
  brass.sampled('Trumpet', 'trumpet', blown, stage),
  { ...brass.sampled('Trombone', 'trombone', blown, stage), phrase: 'low' as const },
  {
    ...brass.sampled('French Horns', 'french-horns', { ...blown, ampattack: 0.03 }, stage),
    phrase: 'low' as const,
  },
  {
    ...brass.sampled('Brass Section', 'brass-section', { ...blown, amprelease: 0.18 }, [
      place('studio', 0.12),
    ]),
    phrase: 'short' as const,
  },
  brass.sampled('Alto Sax', 'alto-sax', blown, [place('studio', 0.12)]),
  { ...brass.sampled('Tenor Sax', 'tenor-sax', blown, [place('studio', 0.16)]), phrase: 'solo' as const },
  woodwinds.sampled('Flute', 'concert-flute', { ...blown, ampattack: 0.02 }, stage),
  woodwinds.sampled('Oboe', 'concert-oboe', blown, stage),
  woodwinds.sampled('Clarinet', 'clarinet', blown, stage),
  { ...woodwinds.sampled('Bassoon', 'bassoon', blown, stage), phrase: 'low' as const },
  woodwinds.sampled('Pan Flute', 'pan-flute', { ...blown, amprelease: 0.25 }, [place('cathedral', 0.11)]),
  choirs.sampled('Full Choir', 'voice-choir', { ...ensemble, ampattack: 0.08 }, [place('cathedral', 0.09)]),
  choirs.sampled('Soft Voices', 'soft-voices', { ...ensemble, ampattack: 0.12 }, [place('cathedral', 0.15)]),
  percussion.sampled('Timpani', 'timpani', { amprelease: 1.2, velsens: 30, velfilterenv: 14 }, stage),
]
