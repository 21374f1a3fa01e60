import { interpolate, kernelSamples } from '../kernels/kernels.ts'
import { type AudioContent, sectionFrames } from './AudioContent.ts'
import { type Curve, places, sharpCurves } from './Curve.ts'
import { gentleHalver, sharpHalver } from './Halver.ts'

const mostHalvings = 3
/** Samples at the lowest rate that halving looks at beyond those that it gives. */
const halvingMargin = 32
const windowFrames = 4096
/** What `provide` has found. */
const foundLeft = kernelSamples(windowFrames)
const foundRight = kernelSamples(windowFrames)

/**
 * Reads audio at any speed; up to sixteen times its own, nothing folds back. Writes `count` samples to `left` and `right`
 * from index `at` on, beginning at frame `position` of the content and going on by `speed` frames a sample. Mono goes to
 * both sides.
 */
export function resample(
  content: AudioContent,
  position: number,
  speed: number,
  count: number,
  left: Float32Array,
  right: Float32Array,
  at: number,
): void {
  if (speed === 1 && Number.isInteger(position)) {
    content.read(0, position, count, left, at)
    content.read(content.channels - 1, position, count, right, at)
    return
  }
  // What is played much faster leaves less of the treble: at half the rate it takes half the work.
  let halvings = 0
  while (speed >= 2 ** (halvings + 1) && halvings < mostHalvings) halvings++
  const step = speed / 2 ** halvings
  const sharp = sharpCurveFor(step)
  const room = windowFrames / 2 ** halvings - sharp.taps - halvingMargin
  const longest = Math.min(128, Math.max(1, (room / step) | 0))
  for (let done = 0, part = 0; done < count; done += part) {
    part = Math.min(count - done, longest)
    let curve = sharp
    if (halvings === 0) {
      const place = position + done * speed
      const section = Math.floor(place / sectionFrames)
      part = Math.min(part, Math.ceil(((section + 1) * sectionFrames - place) / speed))
      const light = content.lightCurve(section)
      if (light && speed <= light.speed) curve = light
    }
    const { taps, weights } = curve
    const from = (position + done * speed) / 2 ** halvings
    const frame = Math.floor(from)
    provide(content, halvings, frame - taps / 2 + 1, ((part * step) | 0) + taps + 1)
    const start = (from - frame) * places + 0.5
    interpolate(foundLeft, weights, taps, start, step * places, part, left, at + done)
    if (content.channels > 1)
      interpolate(foundRight, weights, taps, start, step * places, part, right, at + done)
    else for (let i = at + done; i < at + done + part; i++) right[i] = left[i] as number
  }
}

function sharpCurveFor(speed: number): Curve {
  let index = 0
  while (index < sharpCurves.length - 1 && (sharpCurves[index] as Curve).speed < speed) index++
  return sharpCurves[index] as Curve
}

/** Finds `count` samples of the content, at an ever lower rate with each of the halvings. */
function provide(
  content: AudioContent,
  halvings: number,
  first: number,
  count: number,
  { reach, halve } = sharpHalver,
): void {
  const isStereo = content.channels > 1
  if (halvings === 0) {
    content.read(0, first, count, foundLeft)
    if (isStereo) content.read(1, first, count, foundRight)
    return
  }
  provide(content, halvings - 1, 2 * first - reach, 2 * (count + reach), gentleHalver)
  halve(foundLeft, count)
  if (isStereo) halve(foundRight, count)
}
