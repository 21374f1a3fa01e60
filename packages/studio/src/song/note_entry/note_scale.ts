import { MusicKey } from '@quavella/qpitch/MusicKey'
import { Pitch } from '@quavella/qpitch/Pitch'
import type { Note } from '@quavella/qproject/content/Note'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { t } from '../../i18n/strings.ts'
import type { TamaroIconName } from '../../ui/themes/TamaroIconName.ts'

interface Degrees {
  readonly major: readonly number[]
  readonly minor: readonly number[]
}

const chromatic = Array.from({ length: 12 }, (_, semi) => semi)

/** Which pitches the note editors offer, in semitones above the tonic; drums have pitches of their own. */
const scales = {
  pentatonic: { major: [0, 2, 4, 7, 9], minor: [0, 3, 5, 7, 10] },
  diatonic: { major: [0, 2, 4, 5, 7, 9, 11], minor: [0, 2, 3, 5, 7, 8, 10] },
  chromatic: { major: chromatic, minor: chromatic },
  drum: undefined,
} satisfies Record<string, Degrees | undefined>

export type NoteScale = keyof typeof scales

export const scaleNames: Readonly<Record<NoteScale, () => string>> = {
  pentatonic: () => t.contributor.scalePentatonic,
  diatonic: () => t.contributor.scaleProjectKey,
  chromatic: () => t.contributor.scaleChromatic,
  drum: () => 'Drum',
}

/** From the lowest row of the sequencer up to its top. */
const drumPitches = 'G1 B1 D2 A2 E2 E1 Db1 Ab1 F2 F1 A1 C2 Eb2 Db2 Bb1 Gb1 D1 C1'
  .split(' ')
  .map((name) => Pitch.getByName(name))

const drumIcons: readonly (readonly [TamaroIconName, string])[] = [
  ['instrumentTom', 'C1 C2 D2 A1 B1 F1 G1'],
  ['instrumentDrums', 'Db1 D1 E1'],
  ['instrumentHihat', 'Gb1 Ab1 Bb1'],
  ['instrumentCymbal', 'Eb2 F2 Db2 E2 A2'],
]
const iconOfDrum = new Map(
  drumIcons.flatMap(([icon, names]) =>
    names.split(' ').map((name) => [Pitch.getByName(name), icon] as const),
  ),
)

export const drumIconNameForPitch = (pitch: Pitch): TamaroIconName | undefined => iconOfDrum.get(pitch)

const cMajor = MusicKey.values[0] as MusicKey

interface PitchOptions {
  readonly musicKey?: MusicKey | undefined
  readonly octaves?: number
  readonly startOctave?: number
}

/** The pitches of the scale from below, as far as there are any. */
export function pitchesOf(
  scale: NoteScale,
  { musicKey = cMajor, octaves = 11, startOctave = 0 }: PitchOptions = {},
): readonly Pitch[] {
  const degrees = scales[scale]
  if (!degrees) return drumPitches
  const { tonic, majMin } = musicKey
  // Tonics lie around C, so that an octave of every key is about as high.
  const transposition = scale === 'chromatic' ? 0 : tonic.semi > 6 ? tonic.semi - 12 : tonic.semi
  const steps = degrees[majMin === 'minor' ? 'minor' : 'major']
  return Array.from({ length: octaves }, (_, octave) =>
    steps.flatMap((step) => {
      const midiPitch = (octave + startOctave) * 12 + transposition + step
      return midiPitch >= 0 && midiPitch <= 127 ? Pitch.fromMidi(midiPitch) : []
    }),
  ).flat()
}

/** The narrowest scale that has all the notes. */
export function detectScale(
  musicKey: MusicKey | undefined,
  notes: readonly Note[],
  { type }: Pick<Track, 'type'>,
): NoteScale {
  if (type === TrackType.drums) return 'drum'
  const fits = (scale: NoteScale) => {
    const semitones = new Set(pitchesOf(scale, { musicKey }).map(({ midiPitch }) => midiPitch % 12))
    return notes.every(({ pitch }) => semitones.has(pitch.midiPitch % 12))
  }
  return (['pentatonic', 'diatonic'] as const).find(fits) ?? 'chromatic'
}
