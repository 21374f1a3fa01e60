/*
 * Builds two lists of sampled presets: playable ones made from voices, glass tones and chords, and
 * plain recordings to hear effects with. Both go through `group` and its `sampled` calls, and an
 * entry that needs another phrase than its group's sets it after the spread. The recordings take
 * no effects of their own, and a final `map` puts the same `louder` and `isHidden` on all of them,
 * over whatever an entry says.
 */
import { chorus, cuts, echo, effect, place, wobble } from './effects.ts'
import { group } from './PresetDraft.ts'

const voices = group('Sampler/Voices', 'pluck')
const textures = group('Sampler/Textures', 'effect')
const chords = group('Sampler/Chords', 'stab')
/**
 * The 'voice' phrase is a single long note, which suits the singer and the rapper; the guitars and
 * the bass replace it with phrases of several notes.
 */
const previews = group('Mastering/Previews', 'voice')

/**
 * Has no attack or release, so the entries bring their own: the chops add a release of 0.06 or
 * 0.05, the sustained voices an attack as well.
 */
const sung = { velsens: 20, velfilterenv: 8, velfilterfreq: 2000 }

/**
 * Two presets may share a recording: both chop presets play 'vocal-chops' and differ in release
 * and effects.
 */
export const samplers = [
  voices.sampled('Vocal Chops', 'vocal-chops', { ...sung, amprelease: 0.06 }, [
    effect('doublerfx', { strength: 0.2 }),
    echo(0.75, 0.14),
    place('hall', 0.085),
  ]),
  voices.sampled('Chopped & Pitched', 'vocal-chops', { ...sung, amprelease: 0.05, octavetranspose: 0 }, [
    effect('pitchshifterfx', { semitones: 0, formant: 7, mix: 1 }),
    cuts(220, 9000),
    echo(0.5, 0.2, 0.4),
    place('hall', 0.12),
  ]),
  {
    ...voices.sampled('Ah Layers', 'singer-ah', { ...sung, ampattack: 0.05, amprelease: 0.35 }, [
      effect('doublerfx', { strength: 0.4, boost: 1 }),
      place('cathedral', 0.17),
    ]),
    phrase: 'pad' as const,
  },
  {
    ...voices.sampled('Ooh Cloud', 'singer-ooh', { ...sung, ampattack: 0.14, amprelease: 0.7 }, [
      chorus(0.4, 0.005, 0.7),
      place('cathedral', 0.27),
    ]),
    phrase: 'pad' as const,
  },
  {
    ...voices.sampled('Low Chant', 'low-singer', { ...sung, ampattack: 0.04, amprelease: 0.3 }, [
      effect('doublerfx', { strength: 0.3 }),
      place('cathedral', 0.085),
    ]),
    phrase: 'low' as const,
  },
  textures.sampled('Glass Harmonica', 'glass-tone', { ampattack: 0.2, amprelease: 0.9, velsens: 16 }, [
    place('cathedral', 0.23),
  ]),
  textures.sampled('Humming Wires', 'glass-chord', { ampattack: 0.3, amprelease: 0.8, velsens: 16 }, [
    wobble(0.006, 0.001),
    chorus(0.3, 0.005, 0.7),
    place('cathedral', 0.2),
  ]),
  chords.sampled('Minor Memory', 'minor-chord', { amprelease: 0.15, velsens: 20 }, [
    echo(0.75, 0.2),
    place('hall', 0.14),
  ]),
  chords.sampled('Wide Awake', 'wide-chord', { amprelease: 0.2, velsens: 20 }, [
    cuts(120),
    place('hall', 0.14),
  ]),
  {
    ...chords.sampled('Bitter Bell', 'bitter-key', { amprelease: 0.2, velsens: 24 }, [echo(0.75, 0.16)]),
    phrase: 'pluck' as const,
  },
]

/** What the presets of effects are heard with: recordings as they come from a microphone or a cable. */
export const recordings = [
  previews.sampled('Singer', 'preview-singer', { velsens: 0 }),
  previews.sampled('Rapper', 'preview-rapper', { velsens: 0 }),
  {
    ...previews.sampled('Guitar Cable', 'clean-guitar', { velsens: 24, amprelease: 0.1 }),
    phrase: 'picked' as const,
  },
  {
    ...previews.sampled('Bass Cable', 'finger-bass', { velsens: 22, amprelease: 0.07 }),
    phrase: 'bass' as const,
  },
  {
    ...previews.sampled('Acoustic Pickup', 'steel-guitar', { velsens: 26, amprelease: 0.12 }),
    phrase: 'picked' as const,
  },
].map((recording) => ({ ...recording, louder: -5, isHidden: true as const }))
