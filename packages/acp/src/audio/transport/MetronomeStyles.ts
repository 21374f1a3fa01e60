import { Pitch } from '@quavella/qpitch/Pitch'
import { Note } from '@quavella/qproject/content/Note'
import type { TimeSignature } from '@quavella/qtime/TimeSignature'

/** A sound, which has its own pitch at C3, and the keys at which it clicks. */
interface MetronomeStyleInfo {
  readonly name: string
  readonly downbeatPitch: Pitch
  readonly weakBeatPitch: Pitch
  readonly accentPitch: Pitch
}

const style = (
  name: string,
  downbeatPitch: Pitch,
  weakBeatPitch: Pitch,
  accentPitch: Pitch,
): MetronomeStyleInfo => ({ name, downbeatPitch, weakBeatPitch, accentPitch })

const styleInfos: readonly MetronomeStyleInfo[] = [
  style('Click', Pitch.G4, Pitch.C3, Pitch.C4),
  style('Tick', Pitch.G4, Pitch.G3, Pitch.C4),
  style('Hihat', Pitch.G3, Pitch.C3, Pitch.Eb3),
  style('Clave', Pitch.B3, Pitch.C3, Pitch.G3),
]

/** What the metronome plays. */
export const MetronomeStyles = {
  /** By the index that `MetronomeState.style` holds. */
  styleInfos,

  /** The notes of one bar. Refuses an index without a style. */
  generateStyle(index: number, { beatsPerBar, beatUnit, feltBeatsPerBar }: TimeSignature): readonly Note[] {
    const info = styleInfos[index]
    if (!info) throw new RangeError(`No metronome style ${index}`)
    // Compound metres stress each group of eighths.
    const group = feltBeatsPerBar === beatsPerBar ? beatsPerBar : beatsPerBar / feltBeatsPerBar
    return Array.from({ length: beatsPerBar }, (_, place) => {
      const beat = (place * 4) / beatUnit
      if (place === 0) return new Note({ beat, pitch: info.downbeatPitch, velocity: 1 })
      return place % group === 0
        ? new Note({ beat, pitch: info.accentPitch, velocity: 0.8 })
        : new Note({ beat, pitch: info.weakBeatPitch, velocity: 0.6 })
    })
  },
}
