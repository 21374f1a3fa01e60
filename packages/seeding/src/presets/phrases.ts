/*
 * Keeps the short pieces of music that presets are previewed with, written as compact text, and
 * turns them into the note data of a seed preview. `phrase` looks a piece up by name and has
 * `notes` parse its text on each call. The names come from the table's own keys, so a new entry
 * there is at once a valid `PhraseName`.
 */
import type { SeedPreview } from '@quavella/service/catalogue/Seed'

/** Of the sung phrase that presets for voices are heard with. */
export const previewTempo = 96

/** Notes as "beat pitch length velocity", the last two for as long as nothing else is said. */
const notes = (text: string): SeedPreview['notes'] => {
  // Kept outside the loop so that values carry over from one entry to the next, and as strings
  // because that is what splitting yields: after "0 C4 2", a bare "1 E4" also lasts 2 beats.
  let [length, velocity] = ['1', '0.8']
  // Trimming comes first because a drum bar starts with a line break, which would otherwise give
  // an empty first entry. A bar sign followed by a line break counts as one separator, but a break
  // followed by a bar sign would count as two and leave an empty note between them.
  const data = text
    .trim()
    .split(/\s*\n\s*|\s*\|\s*/)
    .flatMap((line) => {
      // The values go by position, so a velocity can only be given after a length.
      const [beat, pitches = '', newLength = length, newVelocity = velocity] = line.split(/\s+/)
      length = newLength
      velocity = newVelocity
      // A chord becomes one entry per pitch, and velocity moves ahead of length: "1 E3+A3 0.4 0.6"
      // gives "1,E3,0.600,0.400000" and "1,A3,0.600,0.400000".
      return pitches
        .split('+')
        .map((pitch) => `${beat},${pitch},${Number(velocity).toFixed(3)},${Number(length).toFixed(6)}`)
    })
  // Entries stay in the order they were written; the drums end with a note on beat 4.
  return { v: 3, data }
}

/**
 * Only the fixed pattern is shifted by `at`; `fill` needs beats counted from the start of the
 * phrase, such as 7.5 in the second bar.
 */
const drumBar = (at: number, fill: string) => `
${at} C1+Gb1 0.25 0.95|${at + 0.5} Gb1 0.25 0.5|${at + 1} D1 0.25 0.92|${at + 1} Gb1 0.25 0.75|${at + 1.5} Gb1 0.25 0.5
${at + 1.75} D1 0.25 0.3|${at + 2} Gb1 0.25 0.75|${at + 2.25} C1 0.25 0.7|${at + 2.5} C1 0.25 0.9|${at + 2.5} Gb1 0.25 0.5
${at + 3} D1 0.25 0.95|${at + 3} Gb1 0.25 0.75|${fill}`

/**
 * No note runs past its phrase's number of beats: the last chord of `keys` ends at 6 + 1.9 = 7.9
 * of 8. `satisfies` checks the tuples yet keeps the literal keys, which a type annotation would
 * widen to string.
 */
const phrases = {
  keys: [
    92,
    8,
    `0 A1 3.8 0.7|0 E3+A3+C4 0.9 0.62|1 E4 0.5 0.75|1.5 C4 0.5 0.6|2 A3+E4 0.9 0.8|3 B3 0.5 0.5|3.5 C4 0.5 0.65
4 F1 3.8 0.8|4 C3+F3+A3 0.9 0.66|5 C4 0.5 0.8|5.5 A3 0.5 0.6|6 G3+C4+E4 1.9 0.95`,
  ],
  mallets: [
    104,
    8,
    `0 A3 0.5 0.8|0.5 C4 0.5 0.6|1 E4 0.5 0.75|1.5 A4 1 0.9|2.5 G4 0.5 0.65|3 E4 1 0.75|4 F3+C4 0.5 0.8|4.5 A3 0.5 0.6
5 C4 0.5 0.7|5.5 F4 1 0.9|6.5 E4 0.5 0.7|7 C4 1 0.6`,
  ],
  organ: [
    96,
    8,
    '0 A2+E3+A3+C4 1.75 0.8|2 G3+C4+E4 1.5 0.8|3.5 A3+C4+F4 0.25 0.7|4 F2+F3+A3+C4 2 0.8|6 G2+G3+B3+D4 2 0.85',
  ],
  guitar: [
    96,
    8,
    `0 A1 2 0.8|0.05 E2 2 0.6|0.1 A2 2 0.65|0.5 C3 0.9 0.7|1 E3 0.9 0.8|1.5 C3 0.5 0.6|2 A2 0.9 0.7|2.5 E3 0.5 0.75|3 C3 0.9 0.65
4 F1 2 0.85|4.05 C2 2 0.6|4.1 F2 2 0.65|4.5 A2 0.9 0.7|5 C3 0.9 0.8|5.5 A2 0.5 0.6|6 C2+G2+C3+E3 2 0.95`,
  ],
  power: [
    108,
    8,
    '0 A1+E2+A2 1.4 0.9|1.5 A1+E2+A2 0.4 0.8|2 C2+G2+C3 1.9 0.9|4 F1+C2+F2 2.9 0.95|7 G1+D2+G2 1 0.9',
  ],
  bass: [
    96,
    8,
    `0 A0 0.9 0.9|1.5 A0 0.4 0.7|2 A1 0.45 0.85|2.5 G1 0.45 0.7|3 E1 0.9 0.8|4 F0 0.9 0.9|5.5 F0 0.4 0.7|6 C1 0.9 0.85
7 E1 0.45 0.75|7.5 G1 0.45 0.8`,
  ],
  sub: [140, 8, '0 A0 1.4 0.95|1.5 A0 1.4 0.8|3 C1 0.9 0.85|4 F0 2.4 0.95|6.5 F1 0.5 0.8|7 G0 1 0.9'],
  strings: [80, 8, '0 A1+E2+A2+C3+E3 3.9 0.7|4 F1+C2+A2+C3+F3 1.95 0.8|6 G1+D2+B2+D3+G3 2 0.95'],
  solo: [
    84,
    8,
    '0 E3 1.5 0.7|1.5 G3 0.5 0.75|2 A3 1.9 0.9|4 C4 0.95 0.85|5 B3 0.5 0.7|5.5 A3 0.5 0.7|6 G3 0.9 0.75|7 E3 1 0.7',
  ],
  high: [
    92,
    8,
    '0 E4 1 0.75|1 G4 0.5 0.75|1.5 A4 1.4 0.9|3 C5 0.9 0.9|4 B4 0.5 0.7|4.5 A4 0.5 0.7|5 G4 0.9 0.75|6 E4 2 0.8',
  ],
  low: [
    84,
    8,
    '0 A1 1.4 0.8|1.5 C2 0.5 0.75|2 E2 1.9 0.9|4 F2 0.9 0.85|5 E2 0.5 0.7|5.5 C2 0.5 0.7|6 A1 2 0.85',
  ],
  short: [
    104,
    8,
    '0 A2+E3+C4 0.4 0.8|1 E3+A3 0.4 0.6|1.5 C4 0.4 0.7|2 E4 0.4 0.85|3 C4 0.4 0.7|4 F2+C3+A3 0.4 0.85|5 F3+A3 0.4 0.6|5.5 C4 0.4 0.7|6 G3+B3+D4 0.4 0.95',
  ],
  pad: [84, 8, '0 A1+E3+A3+C4 3.9 0.75|4 F1+F3+A3+C4 1.95 0.8|6 G1+G3+B3+D4 1.9 0.85'],
  pluck: [
    116,
    8,
    `0 A2 0.3 0.9|0 C4 0.3 0.8|0.75 E4 0.3 0.7|1.5 A4 0.3 0.9|2 G4 0.3 0.75|2.75 E4 0.3 0.7|3.5 C4 0.3 0.8
4 F2 0.3 0.9|4 A3 0.3 0.8|4.75 C4 0.3 0.7|5.5 F4 0.3 0.9|6 E4 0.3 0.8|6.75 C4 0.3 0.7|7.25 A3 0.3 0.8`,
  ],
  lead: [
    112,
    8,
    '0 A3 0.9 0.85|1 C4 0.45 0.8|1.5 E4 1.4 0.95|3 D4 0.45 0.8|3.5 C4 0.45 0.8|4 A3 1.9 0.9|6 G3 0.45 0.8|6.5 A3 1.4 0.9',
  ],
  stab: [
    124,
    8,
    '0.5 A3+C4+E4 0.3 0.9|1.5 A3+C4+E4 0.3 0.75|2.75 G3+C4+E4 0.3 0.85|4.5 F3+A3+C4 0.3 0.9|5.5 F3+A3+C4 0.3 0.75|6.75 G3+B3+D4 0.5 0.9',
  ],
  effect: [100, 8, '0 A2 3.9 0.85|4 E3 3.9 0.9'],
  drums: [
    94,
    8,
    `${drumBar(0, '3.5 Bb1 0.5 0.7')}|${drumBar(4, '7.5 C2 0.25 0.8|7.75 A1 0.25 0.85|4 Db2 1 0.7')}`,
  ],
  hands: [
    100,
    8,
    `0 C1 1 0.9|0.5 D1 0.5 0.6|0.75 Gb1 0.5 0.5|1 D1 0.5 0.8|1.5 E1 0.5 0.7|2 C1 0.5 0.8|2.5 Gb1 0.5 0.6|2.75 Ab1 0.5 0.5|3 D1 0.5 0.85
3.5 B1 0.5 0.8|4 F1 1 0.9|4.5 D1 0.5 0.6|5 E1 0.5 0.8|5.5 Gb1 0.25 0.6|5.75 Gb1 0.25 0.5|6 C1 1 0.85|6.5 D1 0.5 0.7|7 C2 0.5 0.85|7.5 D2 0.5 0.8`,
  ],
  voice: [previewTempo, 10, '0 C3 9.5 1'],
  picked: [
    100,
    8,
    `0 E1 1.8 0.85|0 B1+E2 1.8 0.7|0.5 G2 0.9 0.75|1 B2 0.9 0.8|1.5 E3 0.9 0.85|2 D3 0.4 0.7|2.5 B2 0.9 0.7|3 G2 0.9 0.75
4 C2+G2+C3+E3 1.4 0.9|5.5 C2+G2+C3+E3 0.4 0.7|6 D2+A2+D3+Gb3 2 0.95`,
  ],
} as const satisfies Record<string, readonly [tempo: number, beats: number, text: string]>

export type PhraseName = keyof typeof phrases

/** What a preset is tried and measured with. */
export function phrase(name: PhraseName): Omit<SeedPreview, 'playedBy' | 'loudness'> {
  const [tempo, beats, text] = phrases[name]
  // For 'voice' this gives tempo 96, 10 beats and the one note "0,C3,1.000,9.500000"; the player
  // and the loudness are left to the caller.
  return { tempo, beats, notes: notes(text) }
}
