/*
 * Builds a synthesizer of two oscillators, a filter and two slow waves, whose voices all read one
 * shared sound. Controls take two ways into it: adjust works out what depends on them alone, and
 * move adds the slow waves on top and returns the overall gain. Choices of waveform, filter or
 * destination can't glide, so they wait until the level has been brought down to 0. A fresh start
 * takes them over directly.
 */
import type { Control } from '../dsp/Control.ts'
import { decibelsToGain } from '../dsp/decibels.ts'
import type { Clock } from '../time/Clock.ts'
import {
  inverse,
  Lfo,
  type LfoShape,
  pluck,
  sampleAndHold,
  slowNoise,
  slowSaw,
  slowSine,
  slowSquare,
  slowTriangle,
} from './Lfo.ts'
import { Synth78Sound, Synth78Voice, waveforms } from './Synth78Voice.ts'
import { Synthesizer, tickFrames, velocityRanges } from './Synthesizer.ts'
import type { ControlledInstrumentType } from './VoicedInstrument.ts'

const highestLfoRate = 523.2511306011972

const ranges = {
  ...velocityRanges,
  oscmix: [0, 1, 0.5],
  osc1type: [0, 4, 0],
  osc1kbt: [0, 1, 1],
  osc1semitones: [-36, 36, 0],
  osc1cents: [-50, 50, 0],
  osc2type: [0, 4, 0],
  osc2kbt: [0, 1, 1],
  osc2semitones: [-36, 36, 0],
  osc2cents: [-50, 50, 0],
  osc2enabled: [0, 1, 1],
  filterattack: [0, 40, 0.05],
  filterdecay: [0, 40, 1],
  filtersustain: [0, 1, 0],
  filterrelease: [0, 40, 1],
  filtertype: [0, 4, 0],
  /** Decibels at the filter's frequency. */
  filterresonance: [-3.01, 30, 5],
  filterfrequency: [15, 10_000, 130.8127826502993],
  /** Octaves. */
  filterenvamount: [-6, 6, 2],
  filterkbt: [0, 1, 1],
  ampattack: [0.0017, 40, 0.01],
  ampdecay: [0.0017, 40, 0.1],
  ampsustain: [0, 1, 0.8],
  amprelease: [0.0017, 8, 0.05],
  lfo1type: [0, 10, 6],
  lfo1enabled: [0, 1, 0],
  lfo1dest: [0, 5, 2],
  lfo1rate: [0.03, highestLfoRate, 4],
  lfo1amount: [-1, 1, 0.01],
  lfo1clocksync: [0, 1, 0],
  lfo2type: [0, 10, 6],
  lfo2enabled: [0, 1, 0],
  lfo2dest: [0, 5, 2],
  lfo2rate: [0.03, highestLfoRate, 4],
  lfo2amount: [-1, 1, 0.01],
  lfo2clocksync: [0, 1, 0],
  gain: [-18, 18, 0],
} as const

type Name = keyof typeof ranges

/**
 * The order is that of the choice in lfo1type and lfo2type, 0 to 10, so a shape added or moved
 * here changes what stored settings mean.
 */
const lfoShapes: readonly LfoShape[] = [
  slowSaw,
  pluck(3),
  pluck(10),
  inverse(slowSaw),
  inverse(pluck(3)),
  inverse(pluck(10)),
  slowTriangle,
  slowSquare,
  slowSine,
  sampleAndHold,
  slowNoise,
]

/** What a slow wave can move, in the order of the choice. */
const destinations = ['pitch1', 'pitch2', 'pitch', 'mix', 'filter', 'level'] as const
type Destination = (typeof destinations)[number]

/** How far a full slow wave bends the pitch, in semitones, and the filter, in octaves. */
const pitchReach = 12
const filterReach = 4

type LfoControl = 'type' | 'enabled' | 'dest' | 'rate' | 'amount' | 'clocksync'

/** A slow wave with its controls. */
class Modulator {
  private readonly lfo: Lfo
  private readonly controls: Readonly<Record<LfoControl, Control>>
  private destination: Destination = 'pitch'
  private amount = 0

  constructor(sampleRate: number, seed: number, controls: Readonly<Record<LfoControl, Control>>) {
    // One step lasts a tick, so move has to be called once a tick for the rate to be right. The
    // seed differs between the two waves.
    this.lfo = new Lfo(tickFrames / sampleRate, seed)
    this.controls = controls
  }

  choose(): void {
    this.lfo.shape = lfoShapes[this.controls.type.choice] as LfoShape
    this.destination = destinations[this.controls.dest.choice] as Destination
  }

  restart(): void {
    this.lfo.restart()
  }

  move({ beatsPerSecond, playing }: Clock, beat: number): void {
    const { lfo } = this
    const { enabled, rate, amount, clocksync } = this.controls
    this.amount = enabled.value * amount.value
    // An unused wave stands still. Since the amount is 0, on gives 0 whatever value the wave was
    // left with.
    if (this.amount === 0) return
    // At 120 beats a minute, a rate of 4 a second is 2 periods a beat. The goal is used because a
    // gliding rate would jump from one division to the next.
    const perBeat = clocksync.on ? nearestDivision(rate.goal / beatsPerSecond) : 0
    lfo.rate = clocksync.on ? perBeat * beatsPerSecond : rate.value
    // While the transport plays, the phase follows from the beat itself, so the same place in the
    // song gives the same phase. Otherwise the wave runs on at the synced rate.
    if (clocksync.on && playing) lfo.moveTo(beat * perBeat)
    else lfo.advance()
  }

  on(destination: Destination): number {
    return this.destination === destination ? this.amount * this.lfo.value : 0
  }

  /** Only ever lowers the level. */
  get tremolo(): number {
    // For a wave between -1 and 1 and an amount of 0.5, the level moves between 1 and 0.5. The
    // absolute value keeps a negative amount from raising it above 1.
    return this.destination === 'level' ? 1 - (Math.abs(this.amount) - this.on('level')) / 2 : 1
  }
}

/** The nearest number of periods a beat that fits a rhythm: halves, doubles and their triplets. */
function nearestDivision(perBeat: number): number {
  // Needs a number above 0, which the lowest rate ensures. The rest lies from 1 up to 2, and the
  // limits are near the geometric middles: 2.6 is 2 times 1.3 and becomes 3, 3.6 is 2 times 1.8
  // and becomes 4.
  const whole = 2 ** Math.floor(Math.log2(perBeat))
  const rest = perBeat / whole
  return whole * (rest < 1.225 ? 1 : rest < 1.73 ? 1.5 : 2)
}

/** Seconds in which the sound gives way to another choice of waves or filter, and comes back. */
const changeSeconds = 0.004
/** Leaves room for chords. */
const voiceGain = 0.14

class Synth78 extends Synthesizer<Name, Synth78Voice> {
  private readonly sound: Synth78Sound
  private readonly modulators: readonly [Modulator, Modulator]
  private semitones1 = 0
  private semitones2 = 0
  private cutoff = 0
  private gain = 0
  private choosing = false
  private presence = 1

  /**
   * The sound is a default parameter because the voices made during super need it, when this can't
   * be used yet.
   */
  constructor(clock: Clock, sound = new Synth78Sound()) {
    super(clock, ranges, 12, (index) => new Synth78Voice(clock.sampleRate, sound, index))
    this.sound = sound
    const { controls: c } = this
    const modulator = (n: 1 | 2) =>
      new Modulator(clock.sampleRate, n, {
        type: c[`lfo${n}type`],
        enabled: c[`lfo${n}enabled`],
        dest: c[`lfo${n}dest`],
        rate: c[`lfo${n}rate`],
        amount: c[`lfo${n}amount`],
        clocksync: c[`lfo${n}clocksync`],
      })
    this.modulators = [modulator(1), modulator(2)]
  }

  override setParam(name: string, value: number): void {
    const control: Control | undefined = this.controls[name as Name]
    const before = control?.choice
    super.setParam(name, value)
    // Only a choice that really changed asks for the dip, so setting the same value again is not
    // heard. An unknown name has no control and changes nothing here.
    if (/(type|dest)$/.test(name) && control?.choice !== before) this.choosing = true
  }

  protected shape({ envelope, filterEnvelope }: Synth78Voice): void {
    const c = this.controls
    envelope.shape(c.ampattack.goal, c.ampdecay.goal, c.ampsustain.goal, c.amprelease.goal)
    filterEnvelope.shape(c.filterattack.goal, c.filterdecay.goal, c.filtersustain.goal, c.filterrelease.goal)
  }

  protected adjust(): void {
    const { controls: c, sound } = this
    this.semitones1 = Math.round(c.osc1semitones.goal) + c.osc1cents.value / 100
    this.semitones2 = Math.round(c.osc2semitones.goal) + c.osc2cents.value / 100
    sound.tone1.tracking = c.osc1kbt.value
    sound.tone2.tracking = c.osc2kbt.value
    // In octaves, so that move can simply add the swing of the slow waves.
    this.cutoff = Math.log2(c.filterfrequency.value)
    sound.filterTracking = c.filterkbt.value
    sound.envelopeOctaves = c.filterenvamount.value
    // The higher the resonance, the weaker the damping: 20 decibels give 0.1, and -3.01 give about
    // 1.41.
    sound.damping = 1 / decibelsToGain(c.filterresonance.value)
    this.gain = voiceGain * decibelsToGain(c.gain.value)
  }

  protected move(beat: number, fresh: boolean): number {
    const { sound, clock } = this
    const { oscmix, osc2enabled } = this.controls
    const [lfo1, lfo2] = this.modulators
    if (fresh) {
      // Takes over waiting choices without a dip, and before the slow waves restart and move, so
      // that they already use the new shapes and destinations.
      this.choose()
      lfo1.restart()
      lfo2.restart()
    }
    lfo1.move(clock, beat)
    lfo2.move(clock, beat)
    const pitch = lfo1.on('pitch') + lfo2.on('pitch')
    // An amount of 0.01 bends by at most 0.12 semitones with a wave that reaches 1.
    sound.tone1.semitones = this.semitones1 + pitchReach * (pitch + lfo1.on('pitch1') + lfo2.on('pitch1'))
    sound.tone2.semitones = this.semitones2 + pitchReach * (pitch + lfo1.on('pitch2') + lfo2.on('pitch2'))
    const mix = Math.min(Math.max(oscmix.value + lfo1.on('mix') + lfo2.on('mix'), 0), 1)
    // Cosine and sine keep the summed power constant: a mix of 0.5 gives both about 0.71. With the
    // second oscillator off the angle is 0, and the first plays at full gain whatever the mix.
    const angle = (mix * osc2enabled.value * Math.PI) / 2
    sound.tone1.gain = Math.cos(angle)
    sound.tone2.gain = Math.sin(angle)
    sound.cutoff = this.cutoff + filterReach * (lfo1.on('filter') + lfo2.on('filter'))
    return this.gain * lfo1.tremolo * lfo2.tremolo * this.makeRoom()
  }

  /** Falls to 0 for a moment whenever something was chosen that can't be blended. */
  private makeRoom(): number {
    // At 48,000 samples a second the way down takes 192 frames, and the way back as many.
    const step = tickFrames / (changeSeconds * this.clock.sampleRate)
    this.presence = Math.min(Math.max(this.presence + (this.choosing ? -step : step), 0), 1)
    // Switches only in silence. Choices made on the way down are taken over together here, and one
    // made on the way up turns the level round from where it is.
    if (this.presence === 0 && this.choosing) this.choose()
    return this.presence
  }

  private choose(): void {
    const { osc1type, osc2type, filtertype } = this.controls
    // Lets makeRoom rise again from the next tick on.
    this.choosing = false
    this.sound.tone1.waveform = waveforms[osc1type.choice]
    this.sound.tone2.waveform = waveforms[osc2type.choice]
    this.sound.filterType = filtertype.choice
    for (const modulator of this.modulators) modulator.choose()
  }
}

export const synth78: ControlledInstrumentType = {
  name: 'synth78',
  ranges,
  create: (clock) => new Synth78(clock),
}
