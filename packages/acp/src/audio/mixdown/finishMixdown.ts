/*
 * Brings a rendered mix to a fixed peak and fades its ends, each on request. Both need the whole
 * mix, so the pieces are joined first and the joined samples are then edited before they are
 * passed on. The gain and the fades share one helper that multiplies a span of samples.
 */
import type { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { type Observable, tap } from 'rxjs'
import { joinStream, type ProjectMixdownEvent } from '../state/ProjectMixdownEvent.ts'
import type { ProjectMixdownOptions } from '../state/ProjectMixdownOptions.ts'

const decibels = (level: number): number => 10 ** (level / 20)
/**
 * About 0.032 as a sample value; the target peak below is about 0.891.
 */
const quietest = decibels(-30)
const targetPeak = decibels(-1)
const fadeSeconds = 0.01

/** Does what the options ask for once a mix is rendered; its samples are changed in place. */
export function finishMixdown(
  pieces: Observable<ProjectMixdownEvent>,
  { normalize, fade }: Pick<ProjectMixdownOptions, 'normalize' | 'fade'>,
): Observable<ProjectMixdownEvent> {
  // With nothing to do the pieces pass through unjoined, so a caller may get several events
  // instead of one.
  if (!normalize && !fade) return pieces
  return joinStream(pieces).pipe(
    tap(({ blob }) => {
      if (normalize) normalizePeak(blob)
      if (fade) fadeEnds(blob)
    }),
  )
}

/** A mix that is nearly silent stays so. */
function normalizePeak({ channels }: BufferAudioBlob): void {
  let peak = 0
  for (const samples of channels) {
    for (const sample of samples) peak = Math.max(peak, Math.abs(sample))
  }
  // This also keeps a silent mix, whose peak is 0, from a division by zero.
  if (peak <= quietest) return
  scale(channels, 0, Number.POSITIVE_INFINITY, () => targetPeak / peak)
}

function fadeEnds({ channels, frames, sampleRate }: BufferAudioBlob): void {
  const count = Math.min(frames, Math.floor(fadeSeconds * sampleRate))
  // With a single frame the ramp would divide by count - 1, which is 0.
  if (count < 2) return
  scale(channels, 0, count, (index) => index / (count - 1))
  scale(channels, frames - count, frames, (index) => 1 - index / (count - 1))
}

function scale(
  channels: readonly Float32Array[],
  from: number,
  to: number,
  factor: (index: number) => number,
): void {
  for (const samples of channels) {
    // subarray shares memory with the samples, so writing to it changes the mix. An infinite end
    // is cut to the length, and the factor's index counts from the start of the span.
    const span = samples.subarray(from, to)
    for (let index = 0; index < span.length; index++) {
      span[index] = (span[index] as number) * factor(index)
    }
  }
}
