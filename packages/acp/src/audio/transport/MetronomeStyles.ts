import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import type { TimeSignature } from '@quavella/qtime/TimeSignature'

interface MetronomeStyleInfo {
  readonly name: string
  /** Below the place of the instrument files. The sound has its own pitch at C3. */
  readonly samplePath: string
  readonly downbeatPitch: Pitch
  readonly weakBeatPitch: Pitch
  readonly accentPitch: Pitch
}

export interface MetronomeStyle {
  readonly name: string
  readonly samplePath: string
  /** Of one bar. */
  readonly notes: readonly Note[]
}

const style = (
  name: string,
  file: string,
  downbeatPitch: Pitch,
  weakBeatPitch: Pitch,
  accentPitch: Pitch,
): MetronomeStyleInfo => ({
  name,
  samplePath: `audio/metronome/${file}.ogg`,
  downbeatPitch,
  weakBeatPitch,
  accentPitch,
})

const styleInfos: readonly MetronomeStyleInfo[] = [
  style('Click', 'click', Pitch.G4, Pitch.C3, Pitch.C4),
  style('Tick', 'tick', Pitch.G4, Pitch.G3, Pitch.C4),
  style('Hihat', 'hihat2', Pitch.G3, Pitch.C3, Pitch.Eb3),
  style('Clave', 'clave', Pitch.B3, Pitch.C3, Pitch.G3),
]

function generateNotes(info: MetronomeStyleInfo, { beatsPerBar, beatUnit, feltBeatsPerBar }: TimeSignature) {
  if (beatUnit !== 4 && beatUnit !== 8) {
    throw new RangeError('The metronome only supports beatUnits of 4 and 8')
  }
  // Compound metres stress each group of eighths.
  const group = feltBeatsPerBar === beatsPerBar ? beatsPerBar : beatsPerBar / feltBeatsPerBar
  return Array.from({ length: beatsPerBar }, (_, index) => {
    const beat = (index * 4) / beatUnit
    if (index === 0) return new Note({ beat, pitch: info.downbeatPitch, velocity: 1 })
    return index % group === 0
      ? new Note({ beat, pitch: info.accentPitch, velocity: 0.8 })
      : new Note({ beat, pitch: info.weakBeatPitch, velocity: 0.6 })
  })
}

/** What the metronome plays. */
export const MetronomeStyles = {
  /** By the index that `MetronomeState.style` holds. */
  styleInfos,

  /** Refuses an index without a style, and a metre that is counted neither in quarters nor in eighths. */
  generateStyle(index: number, timeSignature: TimeSignature): MetronomeStyle {
    const info = styleInfos[index]
    if (!info) throw new RangeError(`No metronome style ${index}`)
    const { name, samplePath } = info
    return { name, samplePath, notes: generateNotes(info, timeSignature) }
  },
}
