/*
 * Chains parts into one processor. They share the same buffers, so each hears what the one before
 * it wrote. Latencies add up, whereas the longest pause is the largest single one.
 */
import type { Processor } from './controlledEffect.ts'

export type Part = Pick<Processor, 'process' | 'reset' | 'latency' | 'longestPause'>

/** An effect whose sound goes through one part after the other. */
export function inSeries(parts: readonly Part[], tune?: () => void): Processor {
  return {
    latency: parts.reduce((sum, part) => sum + (part.latency ?? 0), 0),
    longestPause: Math.max(...parts.map((part) => part.longestPause ?? 0)),
    ...(tune && { tune }),
    process(left, right, frames) {
      for (let i = 0; i < parts.length; i++) parts[i]?.process(left, right, frames)
    },
    reset() {
      for (let i = 0; i < parts.length; i++) parts[i]?.reset()
    },
  }
}
