/** A constant tempo, at which beats and frames of a project meet. Frames count from 0 seconds. */
export class Timeline {
  readonly sampleRate: number
  readonly bpm: number
  readonly startBeat: number
  readonly framesPerBeat: number

  constructor(sampleRate: number, bpm: number, startBeat: number) {
    this.sampleRate = sampleRate
    this.bpm = bpm
    this.startBeat = startBeat
    this.framesPerBeat = (60 * sampleRate) / bpm
  }

  /** Not rounded. */
  frameAt(beat: number): number {
    return (beat - this.startBeat) * this.framesPerBeat
  }

  beatAt(frame: number): number {
    return frame / this.framesPerBeat + this.startBeat
  }
}
