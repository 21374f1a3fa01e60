import type { AudioContent } from '../audio/AudioContent.ts'
import type { AudioContents } from '../audio/AudioContents.ts'
import type { Range } from '../dsp/Control.ts'
import { decibelsToGain } from '../dsp/decibels.ts'
import { clear, mix } from '../dsp/sound.ts'
import type { Clock } from '../time/Clock.ts'
import { KeyMap, type Sample, takes } from './KeyMap.ts'
import { SampleVoice } from './SampleVoice.ts'
import { type Ranges, VoicedInstrument } from './VoicedInstrument.ts'
import { velocityGain } from './velocityGain.ts'

/** The controls that all instruments with recordings have. */
export const sampledRanges = {
  gain: [-18, 18, 0],
  velsens: [0, 60, 40],
  octavetranspose: [-2, 2, 0],
} as const satisfies Record<string, Range>

type Shared = keyof typeof sampledRanges

/** An instrument that plays recordings by a key map. */
export abstract class SampledInstrument<Name extends string> extends VoicedInstrument<
  Name | Shared,
  SampleVoice
> {
  protected keyMap = KeyMap.parse('')
  private keyMapText = ''
  private audio: Readonly<Record<string, number>> = {}
  private readonly contents: AudioContents
  private readonly left = new Float32Array(128)
  private readonly right = new Float32Array(128)

  constructor(
    { sampleRate }: Clock,
    contents: AudioContents,
    ranges: Ranges<Name | Shared>,
    polyphony: number,
  ) {
    super(sampleRate, ranges, polyphony, () => new SampleVoice(sampleRate))
    this.contents = contents
  }

  /** Voices keep the recordings that they play. */
  setData(data: string, samples: Readonly<Record<string, number>>): void {
    this.audio = samples
    if (data === this.keyMapText) return
    this.keyMap = KeyMap.parse(data)
    this.keyMapText = data
  }

  want(): void {
    for (const file in this.audio) this.contents.want(this.audio[file] as number)
  }

  render(left: Float32Array, right: Float32Array, from: number, to: number): void {
    if (this.silent) return
    const { gain } = this.controls
    const frames = to - from
    clear(this.left, this.right, frames)
    for (let i = 0; i < this.voices.length; i++) this.voices[i]?.render(this.left, this.right, frames)
    const before = decibelsToGain(gain.value)
    const after = gain.advance(frames) ? decibelsToGain(gain.value) : before
    mix(this.left, left, frames, before, after, from)
    mix(this.right, right, frames, before, after, from)
  }

  protected abstract play(
    voice: SampleVoice,
    sample: Sample,
    content: AudioContent,
    pitch: number,
    velocity: number,
    gain: number,
  ): void

  /** Starts a voice for each recording that the key map has for the note. `pitch` is already transposed. */
  protected startVoices(id: number, pitch: number, velocity: number): void {
    const { controls, keyMap, contents } = this
    if (this.silent) controls.gain.settle()
    const zones = keyMap.zonesAt(pitch)
    const gain = keyMap.gain * velocityGain(controls.velsens.goal * keyMap.velocitySensibility, velocity)
    for (const zone of zones) if (takes(zone, velocity)) this.choke(zone.group)
    for (const zone of zones) {
      const audio = this.audio[zone.sample.file]
      const content = audio === undefined ? undefined : contents.get(audio)
      if (!content || !takes(zone, velocity)) continue
      const voice = this.claim(id)
      voice.group = zone.group
      this.play(voice, zone.sample, content, pitch, velocity, gain)
    }
  }

  /** The pitch in the octave that is set, within the keyboard. */
  protected transpose(pitch: number): number {
    return Math.min(Math.max(pitch + 12 * this.controls.octavetranspose.choice, 0), 127)
  }

  private choke(group: string | undefined): void {
    if (group === undefined) return
    for (const voice of this.voices) if (voice.group === group && !voice.idle) voice.cut()
  }
}
