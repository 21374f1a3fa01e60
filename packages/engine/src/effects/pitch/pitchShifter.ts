/*
 * Shifts pitch and formants with a delay that the dry sound shares, so that both can be mixed. For
 * each block the detector listens first and its verdict picks the way of shifting; then come the
 * low-pass, the shifter and the blend.
 */
import { DryWet } from '../../dsp/DryWet.ts'
import { Delay } from '../../dsp/delays/Delay.ts'
import { Band } from '../../dsp/filters/Band.ts'
import { PitchDetector } from '../../dsp/pitch/PitchDetector.ts'
import { PitchShifter } from '../../dsp/pitch/PitchShifter.ts'
import { controlledEffect, type Processor } from '../controlledEffect.ts'

const latencySeconds = 0.01
/** As far as it may fall behind what has no pitch. */
const longestRepetition = 0.042

/** Voices keep their formants, unless these are moved by themselves; everything else is moved as a whole. */
export const pitchShifter = controlledEffect(
  'pitchshifterfx',
  { semitones: [-12, 12, -12, 0.1], formant: [-20, 20, 6.8, 0.1], mix: [0, 1, 0.1] },
  ({ semitones, formant, mix }, { sampleRate }, stock) => {
    const detector = new PitchDetector(stock, sampleRate, longestRepetition)
    const shifter = new PitchShifter(stock, sampleRate, latencySeconds, detector)
    const blend = new DryWet(new Delay(shifter.latency))
    const ratios = new Float32Array(128)
    /** Takes away what would rise beyond all hearing, and fold back. */
    const tops = [new Band(sampleRate), new Band(sampleRate)] as const
    // The speed the filters were last set for. Speeds are powers of two and so above 0, which
    // makes the first call set them.
    let fastest = 0
    // An octave up is speed 2: at 48 kHz the cutoff is 10080 Hz, which the shift raises to 20160.
    const clear = (speed: number) => {
      if (speed === fastest) return
      fastest = speed
      for (const top of tops)
        if (speed <= 1) top.off()
        else top.lowpass((0.42 * sampleRate) / speed)
    }
    return {
      latency: shifter.latency,
      tune() {
        shifter.formants = 2 ** (formant.value / 12)
        blend.setMix(mix.value)
      },
      process(left, right, frames) {
        // Has to come first, as the steps below overwrite both sides.
        blend.keep(left, right, frames)
        let heard = detector.hear(left, right, 0, frames)
        // A result below `frames` is a stop within the block. Listening goes on one frame later
        // until the block is used up, and only then is the verdict read.
        while (heard < frames) heard = detector.hear(left, right, heard + 1, frames)
        shifter.beatByBeat = detector.alone || detector.hisses
        const ratio = 2 ** (semitones.value / 12)
        // Beat by beat, the samples are sped up by the formant ratio, not by the pitch ratio, so
        // the cutoff must follow that.
        clear(shifter.beatByBeat ? shifter.formants : ratio)
        for (const top of tops) top.process(left, right, frames)
        ratios.fill(ratio)
        shifter.process(left, right, ratios, frames)
        blend.blend(left, right, frames)
      },
      reset() {
        for (const part of [detector, shifter, blend, ...tops]) part.reset()
      },
    } satisfies Processor
  },
)
