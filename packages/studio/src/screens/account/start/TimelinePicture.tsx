/*
 * Draws a timeline of made-up tracks as one SVG, with a ruler of numbered bars above them. Each
 * track pairs its regions with a function that turns a region into a single path, either strokes
 * like a recording or notes of a repeated phrase. All positions are computed from beats. One round
 * is drawn in full and then repeated three times by reference, which makes a strip four rounds
 * long.
 */
import type { ReactNode } from 'react'
import styles from './TimelinePicture.module.css'
import { type Note, tune } from './tune.ts'

const beats = 64
const beatWidth = 24
const rulerHeight = 32
const trackHeight = 56
const regionHeight = 48
/**
 * 64 beats of 24 make 1536 for one round.
 */
const width = beats * beatWidth

/** Start and length in beats. */
type Region = readonly [number, number]

/** Between 0 and 1, and always the same for the same seed. */
const noise = (seed: number) => Math.abs(Math.sin(seed * 12.9898) * 43758.5453) % 1

/** Upright strokes that swell and fade with each word. */
const recording =
  (wordsPerBeat: number) =>
  ([start, length]: Region) => {
    // Six strokes to a beat, less three, which leaves a third of a beat free at both ends: 8 beats
    // from beat 8 on give 45 strokes, from 8.33 to 15.67.
    const strokes = Array.from({ length: length * 6 - 3 }, (_, index) => {
      const beat = start + (index + 2) / 6
      // Counted from the start of the round, not of the region: at 0.75 words per beat a word
      // lasts 1.33 beats, and beat 8 begins word 6.
      const word = Math.floor(beat * wordsPerBeat)
      // The root moves the peak to a quarter of the word, so it swells quickly and fades slowly.
      const swell = Math.sin(Math.PI * Math.sqrt(beat * wordsPerBeat - word))
      // Stays between 0 and 1, so a stroke is 1 to 37 high and fits into the region's 48. Each
      // word has its own loudness, and each stroke varies within it.
      const loudness = swell * (0.3 + 0.7 * noise(word)) * (0.5 + 0.5 * noise(index))
      // Finer steps would only make the page longer that this comes with.
      const size = 1 + Math.round(loudness * (regionHeight - 12))
      return `M${beat * beatWidth} ${(regionHeight - size) / 2}v${size}`
    })
    return <path className={styles.recording} d={strokes.join('')} />
  }

/** Level strokes, high notes above low ones; the phrase begins again as soon as it ends. */
const notes =
  (phrase: readonly Note[]) =>
  ([start, length]: Region) => {
    // The end of the note that ends last. Only whole rounds are drawn: a phrase of 8 beats would
    // fit twice into 20 and leave 4 empty.
    const phraseLength = Math.max(...phrase.map(([beat, , long]) => beat + long))
    const pitches = phrase.map(([, pitch]) => pitch)
    const highest = Math.max(...pitches)
    // Spreads the pitches from 10 down to 38 within the region's 48. The phrase needs at least two
    // different pitches, or this divides by zero.
    const step = (regionHeight - 20) / (highest - Math.min(...pitches))
    const strokes = phrase.flatMap(([beat, pitch, long]) =>
      Array.from({ length: length / phraseLength }, (_, round) => {
        const x = (start + round * phraseLength + beat) * beatWidth + 5
        // Starts 5 after the beat and ends 4 before the next, so notes in a row stay apart: one
        // beat of 24 gives a stroke of 15. A note has to be longer than 9, that is 0.375 beats.
        return `M${x} ${10 + (highest - pitch) * step}h${long * beatWidth - 9}`
      }),
    )
    return <path className={styles.notes} d={strokes.join('')} />
  }

interface Track {
  colour: string
  /**
   * The start is also the React key, so no two regions of a track may begin on the same beat. They
   * may touch, as [0, 16] and [16, 16] do: each is drawn 1 narrower on both sides.
   */
  regions: Region[]
  draw: (region: Region) => ReactNode
}

// biome-ignore format: a line for each track
const tracks: Track[] = [
  { colour: 'simplyRed', regions: [[8, 24], [40, 16]], draw: recording(0.75) },
  { colour: 'orangeSoda', regions: [[0, 16], [32, 32]], draw: notes(tune.melody) },
  { colour: 'goldFrapp', regions: [[0, 32], [32, 16]], draw: notes(tune.chords) },
  { colour: 'forest', regions: [[16, 16], [32, 16]], draw: recording(1) },
  { colour: 'royalBlue', regions: [[0, 16], [16, 16], [48, 16]], draw: notes(tune.bass) },
  { colour: 'ironWine', regions: [[8, 8], [16, 32], [48, 16]], draw: notes(tune.drums) },
]

/**
 * 32 for the ruler and 56 for each of the six tracks make 368.
 */
const height = rulerHeight + tracks.length * trackHeight

export function TimelinePicture() {
  return (
    <div className={styles.picture}>
      <svg className={styles.strip} aria-hidden="true" width={width * 4} height={height}>
        <g id="round">
          {Array.from({ length: beats / 4 }, (_, bar) => (
            <g key={bar} transform={`translate(${bar * 4 * beatWidth})`}>
              <path className={styles.bar} d={`M0 ${rulerHeight - 8}V${height}`} />
              <text className={styles.number} x="6" y="20" fontSize="11">
                {bar + 1}
              </text>
            </g>
          ))}
          {tracks.map(({ colour, regions, draw }, row) => (
            <g
              key={colour}
              data-theme-set={colour}
              transform={`translate(0 ${rulerHeight + row * trackHeight})`}
            >
              {regions.map((region) => (
                <g key={region[0]}>
                  <rect
                    className={styles.region}
                    x={region[0] * beatWidth + 1}
                    width={region[1] * beatWidth - 2}
                    height={regionHeight}
                    rx="8"
                  />
                  {draw(region)}
                </g>
              ))}
            </g>
          ))}
        </g>
        {[1, 2, 3].map((round) => (
          <use key={round} href="#round" x={round * width} />
        ))}
      </svg>
      <div className={styles.coming} />
      <div className={styles.playhead} />
    </div>
  )
}
