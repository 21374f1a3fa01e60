import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { debianFile } from './packages.ts'
import { type Hit, type Kit, keyOf, type Pad } from './pads.ts'
import { readBank } from './SoundBank.ts'
import { cut, fadeOut, highPass, lowPass, normalize, roundOff } from './shaping.ts'

/** Two drum kits that were recorded stroke by stroke, each drum at five strengths. */
const files = { pearl: 'Black_Pearl_4_LV2.sf2', zeppelin: 'Red_Zeppelin_4_LV2.sf2' }
type DrumSet = keyof typeof files

/** Cymbals ring on for ten, which no song needs and every phone would have to hold. */
const longestRing = 3.6

type Strokes = ReadonlyMap<number, readonly BufferAudioBlob[]>
const opened = new Map<DrumSet, Promise<Strokes>>()

/** The recordings of a drum, from soft to hard. */
async function strokesOf(set: DrumSet, key: number): Promise<readonly BufferAudioBlob[]> {
  const opening = opened.get(set) ?? readStrokes(files[set])
  opened.set(set, opening)
  const strokes = (await opening).get(key)
  if (!strokes) throw new Error(`Nothing was recorded at ${key}`)
  return strokes
}

async function readStrokes(file: string): Promise<Strokes> {
  const { presets } = await readBank(debianFile('avldrums.lv2-soundfont', `sounds/sf2/${file}`))
  const zones = presets[0]?.zones ?? []
  return new Map(
    zones.map(({ keyRange, instrument }) => [
      keyRange.min,
      instrument.zones.map(({ sample }) => {
        const sound = new BufferAudioBlob([sample.getAudioData()], sample.sampleRate)
        return sound.duration > longestRing ? fadeOut(cut(sound, 0, longestRing), longestRing / 2) : sound
      }),
    ]),
  )
}

interface StruckPad {
  /** LUFS of the hardest stroke. */
  readonly loudness: number
  /** The keys at which its drum was recorded and sounds as it is, where several pads share one. */
  readonly drum?: number
  readonly root?: number
  /** How far its highest peaks are rounded off. */
  readonly drive?: number
  /** Hertz below which a microphone that hangs over it only takes in its hum. */
  readonly floor?: number
  /** Nobody hears five strengths of a crash. */
  readonly isRare?: true
}

export const skins: Partial<Record<Pad, StruckPad>> = {
  kick: { loudness: -10.5, drive: 2.2 },
  snare: { loudness: -11.8, drive: 2.2 },
  second: { loudness: -12.5, drive: 2.2 },
  floorTom: { loudness: -10.5, drum: 41, root: 43, drive: 1 },
  lowTom: { loudness: -10.7, drum: 41, root: 43, drive: 1 },
  middleTom: { loudness: -11.2, drum: 45, root: 47 },
  upperTom: { loudness: -11.4, drum: 45, root: 47 },
  highTom: { loudness: -11.7, drum: 45, root: 47 },
  topTom: { loudness: -12, drum: 45, root: 47 },
}

const metals: Partial<Record<Pad, StruckPad>> = {
  rim: { loudness: -22.5, drive: 1.5 },
  closedHat: { loudness: -24.3, floor: 400 },
  pedalHat: { loudness: -26.5, floor: 400, drive: 2 },
  crash: { loudness: -14, floor: 300, isRare: true },
  ride: { loudness: -25, floor: 600, drive: 2 },
  bell: { loudness: -23.5, floor: 500, isRare: true, drive: 2 },
  secondCrash: { loudness: -14.5, floor: 300, isRare: true },
  splash: { loudness: -17, floor: 300, isRare: true },
  cowbell: { loudness: -21, isRare: true },
}

interface Tuning {
  /** Decibels. */
  readonly louder?: number
  /** Semitones. */
  readonly higher?: number
  /** Hertz from which on it gets softer. */
  readonly ceiling?: number
}

/** Drums that answer the hand with up to five strengths. */
export const struck = (
  pads: Partial<Record<Pad, StruckPad>>,
  set: DrumSet,
  { louder = 0, higher = 0, ceiling }: Tuning = {},
): Partial<Kit> =>
  Object.fromEntries(
    Object.entries(pads).map(([pad, { loudness, drum, root, drive, floor, isRare }]) => {
      const key = keyOf(pad as Pad)
      const makeHit = async (): Promise<Hit> => {
        const recorded = await strokesOf(set, drum ?? key)
        const kept = isRare ? recorded.filter((_, i) => i % 2 === 0) : recorded
        const open = floor ? kept.map((stroke) => withoutHum(stroke, floor)) : kept
        const strokes = ceiling ? open.map((stroke) => soften(stroke, ceiling)) : open
        return {
          strokes: drive ? strokes.map((stroke) => roundOff(normalize(stroke, 1), drive)) : strokes,
          root: (root ?? key) - higher,
          loudness: loudness + louder,
        }
      }
      return [pad, makeHit]
    }),
  )

/** Microphones right above them take in more of their hiss than anybody hears from where they sit. */
export const cymbals = (set: DrumSet): Partial<Kit> => struck(metals, set, { ceiling: 10_000 })

const soften = ({ channels, sampleRate }: BufferAudioBlob, ceiling: number) =>
  new BufferAudioBlob(
    channels.map((samples) => lowPass(samples, ceiling, sampleRate)),
    sampleRate,
  )

const withoutHum = ({ channels, sampleRate }: BufferAudioBlob, floor: number) =>
  new BufferAudioBlob(
    channels.map((samples) => highPass(highPass(samples, floor, sampleRate), floor, sampleRate)),
    sampleRate,
  )
