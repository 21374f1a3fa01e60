/*
 * Builds the drafts of pianos, electric pianos, organs and mallets from sampled instruments. Each
 * kind has shared settings for release and for its answer to velocity, which presets spread and
 * adjust. Every chain ends in `place`, so these presets can share their rooms with other tracks;
 * anything added to a chain belongs before it.
 */
import { chorus, cuts, echo, effect, place, tone, warm, wobble } from './effects.ts'
import { group } from './PresetDraft.ts'

/**
 * 'Moonlit Hall' overrides only the release, 0.7 for 0.28, and keeps the rest. 'Harpsichord'
 * doesn't spread this at all but lists three settings of its own, so a change here doesn't reach
 * it.
 */
const piano = { amprelease: 0.28, velsens: 34, velfilterenv: 9, velfilterfreq: 900 }
const tine = { amprelease: 0.16, velsens: 30, velfilterenv: 8, velfilterfreq: 1500 }
/**
 * The longest release of the four, so that bells ring on after the key is let go. Drier
 * instruments shorten it, such as 'Marimba' with 0.4, and 'Frosted Bells' extends it to 1.4.
 */
const bell = { amprelease: 0.9, velsens: 30, velfilterenv: 10, velfilterfreq: 2200 }
/**
 * Velocity hardly matters to an organ: `velsens` is 8 against 34 for the piano, and no velocity
 * filter is set. 'Cathedral' and 'Street Accordion' have settings of their own.
 */
const organ = { amprelease: 0.06, velsens: 8 }

/**
 * 'Concert Grand' keeps 'keyboard1' whatever its category is called. 'Felt & Dust' has no fixed id
 * and becomes 'keys-pianos-felt-and-dust', so a new name means a new id. `findPreset` goes by the
 * last part alone and throws if two presets share the one it is asked for.
 */
const pianos = group('Keys/Pianos', 'keys', { 'Concert Grand': 'keyboard1' })
const electric = group('Keys/Electric Pianos', 'keys', { 'Tine Suitcase': 'keyboard3' })
const organs = group('Keys/Organs', 'organ')
const mallets = group('Keys/Mallets & Bells', 'mallets')

/**
 * One instrument often serves several presets that differ in settings and effects: 'concert-grand'
 * is heard in three pianos and 'tine-piano' in three electric ones. The second argument of `place`
 * sets the distance, from 0.075 for 'Concert Grand' to 0.21 for 'Music Box'. Its third, where
 * given, moves the low cut of the room: 200 lets in more warmth than the usual 280, and 400 in
 * 'Chart Piano' keeps the low notes clear.
 */
export const keys = [
  pianos.sampled('Concert Grand', 'concert-grand', piano, [place('studio', 0.075, 200)]),
  pianos.sampled('Studio Grand', 'studio-grand', { ...piano, velfilterenv: 7 }, [place('studio', 0.14)]),
  pianos.sampled('Chart Piano', 'concert-grand', { ...piano, velsens: 22, velfilterenv: 8 }, [
    tone({ low: [120, -2], warmth: [320, -3], presence: [3200, 3], air: [9000, 3] }),
    effect('compressortwo', { preset: 0, amount: 45, range: 35 }),
    place('studio', 0.11, 400),
  ]),
  pianos.sampled(
    'Felt & Dust',
    'studio-grand',
    { ...piano, ampattack: 0.008, velsens: 26, velfilterenv: 22, velfilterfreq: 700 },
    [cuts(60, 2600), wobble(0.002, 0.0006), place('booth', 0.19, 200)],
  ),
  pianos.sampled('Cassette Piano', 'studio-grand', piano, [
    cuts(140, 4200),
    warm(0.9, 0.6, 6000),
    wobble(0.012, 0.003),
    place('studio', 0.14),
  ]),
  pianos.sampled('Moonlit Hall', 'concert-grand', { ...piano, amprelease: 0.7 }, [
    tone({ presence: [2600, -2], air: [8000, -2] }),
    place('cathedral', 0.19),
  ]),
  pianos.sampled('Harpsichord', 'harpsichord', { amprelease: 0.12, velsens: 14, velfilterenv: 4 }, [
    place('hall', 0.12),
  ]),

  electric.sampled('Tine Suitcase', 'tine-piano', tine, [
    effect('autopanfx', { depth: 0.35, rate: 4.2 }),
    place('studio', 0.075),
  ]),
  electric.sampled('Velvet Soul', 'tine-piano', tine, [
    effect('phaserfx', { rate: 0.32, depth: 0.45, mix: 0.4 }),
    chorus(0.5, 0.003, 0.5),
    place('hall', 0.1),
  ]),
  electric.sampled('Driven Tines', 'tine-piano', { ...tine, velsens: 36 }, [
    warm(1.6, 0.75, 9000),
    effect('tremolofx', { rate: 5.1, depth: 0.3 }),
    place('hall', 0.18),
  ]),
  electric.sampled('Glass FM', 'glass-piano', { ...tine, amprelease: 0.3 }, [
    chorus(0.7, 0.003, 0.7),
    place('hall', 0.075),
  ]),
  electric.sampled('Ballad Glass', 'glass-piano', { ...tine, amprelease: 0.5, ampattack: 0.004 }, [
    chorus(0.35, 0.004, 0.8),
    echo(0.75, 0.12),
    place('hall', 0.17),
  ]),
  electric.sampled('Clavinet Funk', 'clavinet', { amprelease: 0.05, velsens: 26, velfilterenv: 14 }, [
    effect('envelopefilterfx', { threshold: -30, frequency: 620, resonance: 3, modulation: 0.4, mix: 0.55 }),
    warm(0.7, 0.5),
    place('booth', 0.15),
  ]),

  organs.sampled('Gospel Drawbars', 'drawbar-organ', organ, [
    effect('rotaryprofx', { treblerate: 5.8, bassrate: 1.9, treblebassmix: 50, mix: 1 }),
    place('studio', 0.12),
  ]),
  organs.sampled('Sunday Slow', 'drawbar-organ', organ, [
    effect('rotaryprofx', { treblerate: 0.9, bassrate: 0.5, treblebassmix: 45, mix: 0.9 }),
    place('studio', 0.15),
  ]),
  organs.sampled('Arena Rock', 'rock-organ', organ, [warm(1.5, 0.6, 7000), place('studio', 0.12)]),
  organs.sampled('Cathedral', 'church-organ', { amprelease: 0.25, velsens: 6 }, [place('cathedral', 0.15)]),
  organs.sampled('Street Accordion', 'accordion', { amprelease: 0.09, velsens: 16 }, [place('hall', 0.09)]),

  mallets.sampled('Vibraphone', 'vibraphone', bell, [
    effect('tremolofx', { rate: 4.6, depth: 0.25 }),
    place('hall', 0.11),
  ]),
  mallets.sampled('Marimba', 'marimba', { ...bell, amprelease: 0.4 }, [place('booth', 0.17)]),
  mallets.sampled('Kalimba', 'kalimba', { ...bell, amprelease: 0.5 }, [
    echo(0.75, 0.1),
    place('booth', 0.15),
  ]),
  mallets.sampled('Steel Drum', 'steel-drum', { ...bell, amprelease: 0.4 }, [place('studio', 0.14)]),
  mallets.sampled('Celesta', 'celesta', bell, [place('studio', 0.13)]),
  mallets.sampled('Music Box', 'music-box', bell, [wobble(0.004, 0.001), place('studio', 0.21)]),
  mallets.sampled('Frosted Bells', 'glockenspiel', { ...bell, amprelease: 1.4, octavetranspose: 0 }, [
    echo(0.75, 0.14, 0.4),
    place('hall', 0.2),
  ]),
]
