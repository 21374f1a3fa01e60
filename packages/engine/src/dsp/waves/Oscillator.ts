import { tableFrames, tableIndex, type Waveform, type WaveTable } from './waveforms.ts'

/** Plays a waveform at any frequency without harmonics that would fold back. */
export class Oscillator {
  /** Where in its period the wave stands, from 0 to 1. */
  phase = 0
  private readonly sampleRate: number
  private waveform: Waveform
  private table: WaveTable
  private step = 0

  constructor(sampleRate: number, waveform: Waveform) {
    this.sampleRate = sampleRate
    this.waveform = waveform
    this.table = waveform[0] as WaveTable
  }

  play(waveform: Waveform): void {
    this.waveform = waveform
    this.table = waveform[tableIndex(this.step)] as WaveTable
  }

  tune(frequency: number): void {
    this.step = Math.min(Math.abs(frequency) / this.sampleRate, 0.5)
    this.table = this.waveform[tableIndex(this.step)] as WaveTable
  }

  next(): number {
    const value = this.at(this.phase)
    this.phase += this.step
    if (this.phase >= 1) this.phase -= 1
    return value
  }

  /** A pulse wave of that width (0 to 1) when the waveform is the saw: two saws apart, their mean taken out. */
  nextPulse(width: number): number {
    const shifted = this.phase + width
    const value = this.at(this.phase) - this.at(shifted >= 1 ? shifted - 1 : shifted)
    this.phase += this.step
    if (this.phase >= 1) this.phase -= 1
    return value
  }

  private at(phase: number): number {
    const position = phase * tableFrames
    const index = Math.floor(position)
    const a = this.table[index] as number
    return a + ((this.table[index + 1] as number) - a) * (position - index)
  }
}
