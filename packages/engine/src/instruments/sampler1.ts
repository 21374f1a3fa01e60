/*
 * Turns notes into voices that play recordings chosen by a key map. A started note is transposed,
 * struck on a shared stroke and handed to the voices; shape and play then set a voice's envelope,
 * darkness, speed, gain and place from the controls. Notes that find no recording are remembered
 * by id, and each call of want tries again those that would still make sense late. Stopping or
 * resetting has to clear that memory too, or a note that was let go would start afterwards.
 */
import type { AudioContent } from '../audio/AudioContent.ts'
import type { AudioContents } from '../audio/AudioContents.ts'
import { decibelsToGain } from '../dsp/decibels.ts'
import { straight } from '../dsp/waves/Envelope.ts'
import type { Clock } from '../time/Clock.ts'
import type { Instrument, NoteEnd } from './Instrument.ts'
import type { Sample } from './KeyMap.ts'
import { SampledInstrument, sampledRanges } from './SampledInstrument.ts'
import type { SampleVoice } from './SampleVoice.ts'
import { type Sounding, Stroke } from './Stroke.ts'
import type { ControlledInstrumentType } from './VoicedInstrument.ts'

const ranges = {
  ...sampledRanges,
  ampattack: [0, 40, 0],
  ampdecay: [0, 40, 0],
  ampsustain: [0, 1, 1],
  amprelease: [0, 8, 0.03],
  /** By how much each key sounds further to the right than the one below it. */
  spread: [0, 0.03, 0],
  transposable: [0, 1, 1],
  /** Decibels that the softest note lacks above the filter's frequency. */
  velfilterenv: [0, 60, 0],
  velfilterfreq: [440, 10_000, 880],
  velfilterkbt: [0, 1, 1],
  /** 0 decays gently, 1 falls steeply at first. */
  expdecay: [0, 1, 0],
  lineardecayandrelease: [0, 1, 0],
} as const

type Name = keyof typeof ranges

/** Plays a recorded instrument with many voices. */
class Sampler1 extends SampledInstrument<Name> {
  private readonly stroke = new Stroke()
  /** Notes that are held while their recordings are on their way, by their ids. */
  private readonly awaited = new Map<number, Parameters<Instrument['startNote']>>()

  constructor(clock: Clock, contents: AudioContents) {
    super(clock, contents, ranges, 32)
  }

  startNote(id: number, pitch: number, velocity: number, beat?: number): void {
    const { stroke } = this
    const key = this.transpose(pitch)
    stroke.strike(beat, key, velocity, this.controls.velfilterenv.goal, this.soundingAt(key))
    const sounds = this.startVoices(id, key, velocity, stroke.strength)
    // Keeps the pitch as it came, not the transposed key, because a later try goes through
    // startNote and transposes again.
    if (!sounds) this.awaited.set(id, [id, pitch, velocity, beat])
  }

  override want(frames: number): void {
    if (this.awaited.size > 0) this.startAwaited()
    super.want(frames)
  }

  override stopNote(id: number, end: NoteEnd): void {
    this.awaited.delete(id)
    super.stopNote(id, end)
  }

  override stopAll(end: NoteEnd): void {
    this.awaited.clear()
    super.stopAll(end)
  }

  override reset(): void {
    this.awaited.clear()
    super.reset()
  }

  /** What lasts comes in late. What is struck would only disturb the beat. */
  private startAwaited(): void {
    // Goes through a copy: startNote puts a note back under its id when it still can't sound, and
    // a loop over the map itself would meet it again without end.
    for (const note of [...this.awaited.values()]) {
      if (this.soundingAt(this.transpose(note[1])) !== 'held') continue
      this.awaited.delete(note[0])
      this.startNote(...note)
    }
  }

  private soundingAt(key: number): Sounding {
    // Only the first zone at the key decides. A loop that fades out counts as struck, and so does
    // a key without a zone.
    const sample = this.keyMap.zonesAt(key)[0]?.sample
    if (sample?.oneShot) return 'drum'
    return sample?.loop && sample.fadeOut === 0 ? 'held' : 'struck'
  }

  /** The key map's own envelope is the least: times add up. */
  protected shape({ envelope }: SampleVoice): void {
    const { controls, keyMap } = this
    const { attack, decay, sustain, release } = keyMap.envelope
    const linear = controls.lineardecayandrelease.on
    // Sustain is multiplied, so the control can only lower it. The curve runs from 10 ** -0.5,
    // about 0.32, to 10 ** -4.5, about 0.00003; linear leaves expdecay without effect.
    envelope.shape(
      attack + controls.ampattack.goal,
      decay + controls.ampdecay.goal,
      sustain * controls.ampsustain.goal,
      release + controls.amprelease.goal,
      linear ? straight : 10 ** (-0.5 - 4 * controls.expdecay.goal),
      linear ? straight : undefined,
    )
  }

  protected play(
    voice: SampleVoice,
    sample: Sample,
    content: AudioContent,
    pitch: number,
    velocity: number,
    gain: number,
  ): void {
    const { spread, transposable, velfilterenv, velfilterfreq, velfilterkbt } = this.controls
    const { level, colour, cents } = this.stroke
    const keys = pitch - 60
    // With velfilterenv at 60, a velocity of 0.5 gives -30 decibels before the colour is added;
    // velocities above 1 count as 1. With full key tracking, 880 Hz at key 60 becomes 1760 at key
    // 72.
    voice.darken(
      decibelsToGain(velfilterenv.goal * (Math.min(velocity, 1) - 1) + colour),
      velfilterfreq.goal * 2 ** ((velfilterkbt.goal * keys) / 12),
    )
    // Without transposing, each key plays the recording at its root, and so at its own speed.
    const played = transposable.on ? pitch : (sample.root ?? pitch)
    const pan = sample.pan + spread.goal * keys
    voice.play(sample, content, played + cents / 100, gain * decibelsToGain(level), pan)
  }
}

export const sampler1: ControlledInstrumentType = {
  name: 'sampler1',
  ranges,
  create: (clock, contents) => new Sampler1(clock, contents),
}
