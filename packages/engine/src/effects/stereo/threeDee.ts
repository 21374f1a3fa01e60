/*
 * Folds the sound to mono and then makes two ears of it, which differ in delay and in how much the
 * head dulls them. Shelf and peak filters colour it for behind, above and below before the ears
 * part. A reverberation is fed from both ears and added at the end, with gains of its own for
 * direct and reflected sound.
 */
import { MovingDelay } from '../../dsp/delays/MovingDelay.ts'
import { Band } from '../../dsp/filters/Band.ts'
import { Biquad } from '../../dsp/filters/Biquad.ts'
import { GlidingGain } from '../../dsp/GlidingGain.ts'
import { FeedbackDelayNetwork } from '../../dsp/reverbs/FeedbackDelayNetwork.ts'
import { Swing } from '../../dsp/Swing.ts'
import { copy, mix } from '../../dsp/sound.ts'
import { controlledEffect } from '../controlledEffect.ts'

/** Seconds from one ear to the other. */
const headWidth = 0.00066
/** Frames of delay at the near ear. */
const earliest = 4

/** How loud sound and room are, and whether the outer ear brightens or dulls what comes from that height. */
const places = [
  { name: 'near', direct: 1, room: 0.12, height: 0 },
  { name: 'far', direct: 0.6, room: 0.5, height: 0 },
  { name: 'above', direct: 0.9, room: 0.25, height: 7 },
  { name: 'below', direct: 0.9, room: 0.25, height: -7 },
] as const

/** Places the sound around the head: 180 degrees are in front, 90 at the left, 0 and 360 behind. */
export const threeDee = controlledEffect(
  'threedeefx',
  { type: [0, 4, 0], position: [0, 360, 180, 0.1] },
  ({ type, position }, { sampleRate }, stock) => {
    const side = new Swing(sampleRate)
    const sides = new Float32Array(128)
    const delays = new Float32Array(128)
    const width = headWidth * sampleRate
    // The longest delay that is asked for, when the sound is right at the other ear: at 48000 Hz
    // about 4 + 31.7 frames.
    const leftEar = new MovingDelay(stock, earliest + width)
    const rightEar = new MovingDelay(stock, earliest + width)
    const shade = new Biquad(sampleRate)
    shade.lowpass(1100, 0.5)
    const back = new Band(sampleRate)
    const height = new Band(sampleRate)
    const room = new FeedbackDelayNetwork(stock, sampleRate)
    room.tune(0.35, 0.5, 0.4)
    const direct = new GlidingGain()
    const reflected = new GlidingGain()
    // Used twice in a block: first for the shaded copy, then for the room.
    const spare = [new Float32Array(128), new Float32Array(128)] as const

    /** `towards` is 1 for the ear that a sound from the right shades. */
    const hear = (ear: MovingDelay, samples: Float32Array, towards: 1 | -1, frames: number) => {
      for (let i = 0; i < frames; i++) {
        // From -1 at the near ear to 1 at the far one. At 1 the sample is 85 % shaded and the
        // delay is longest; at 0 both ears get the same delay and no shade.
        const away = (sides[i] as number) * towards
        const sample = samples[i] as number
        samples[i] = sample + ((spare[0][i] as number) - sample) * Math.max(0, away) * 0.85
        delays[i] = earliest + (width * (1 + away)) / 2
      }
      ear.process(samples, delays, frames)
    }
    return {
      tune() {
        // There are four places for types from 0 to 4, so type 4 falls back on the last one.
        const place = places[type.choice] ?? places[3]
        const angle = ((position.value - 180) * Math.PI) / 180
        // At 90 degrees this is -1, the left, and at 270 it is 1, the right. In front and behind
        // it is 0 alike, so only the shelf below tells them apart: up to 7 dB less treble behind,
        // nothing in front.
        side.centre = Math.sin(angle)
        back.highShelf(3500, -7 * Math.max(0, -Math.cos(angle)))
        height.peak(7500, 1.5, place.height)
        direct.gain = place.direct
        reflected.gain = place.room
      },
      process(left, right, frames) {
        // From here until the ears, both channels are equal, which is why one shaded channel can
        // serve both ears.
        for (let i = 0; i < frames; i++) left[i] = right[i] = ((left[i] as number) + (right[i] as number)) / 2
        back.process(left, right, frames)
        height.process(left, right, frames)
        copy(left, spare[0], frames)
        copy(right, spare[1], frames)
        shade.process(spare[0], spare[1], frames)
        side.fill(sides, frames)
        hear(leftEar, left, 1, frames)
        hear(rightEar, right, -1, frames)
        // Only now may the shaded copy be overwritten, as both ears have read it.
        copy(left, spare[0], frames)
        copy(right, spare[1], frames)
        room.process(spare[0], spare[1], frames)
        // Comes after the room has been fed, so that the direct gain doesn't change how loud the
        // room is.
        direct.process(left, right, frames)
        reflected.process(spare[0], spare[1], frames)
        mix(spare[0], left, frames, 1, 1)
        mix(spare[1], right, frames, 1, 1)
      },
      reset() {
        for (const part of [side, leftEar, rightEar, shade, back, height, room, direct, reflected])
          part.reset()
      },
    }
  },
)
