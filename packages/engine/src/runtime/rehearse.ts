import type { Stock } from '../dsp/Stock.ts'
import type { ControlledEffectType } from '../effects/controlledEffect.ts'
import type { ControlValues } from '../effects/Effect.ts'
import { effectTypes } from '../effects/effectTypes.ts'
import { type NetworkPlace, stockNetworks } from '../kernels/networks.ts'
import { RuntimeClock } from '../time/RuntimeClock.ts'
import { MadeEffect } from '../workshop/MadeEffect.ts'
import type { Supplier } from '../workshop/Supplier.ts'
import { rehearseSongs } from './rehearseSongs.ts'

interface Part {
  readonly type: ControlledEffectType
  readonly values: ControlValues
  readonly blocks: number
}

/**
 * How many blocks each effect plays, first and once more. What is compiled for the only effect of its kind has to be
 * compiled anew for the next one, and after so many more blocks it is as fast as it gets. Calls count for that, not frames:
 * most blocks may be short.
 */
const rounds = [600, 6000]
const shortBlock = 4
/** To build an effect is fast from the ninth time on. */
const builds = 10
// What was compiled for speed is thrown away with the last object that uses it, so one of each kind stays.
const rehearsed = new Map<string, MadeEffect>()
let songs: Iterator<void> | undefined
const left = new Float32Array(128)
const right = new Float32Array(128)
let phase = 0

/**
 * Plays every effect for a moment, and with them little songs, unheard. Code takes up to fifty times as long when it runs
 * for the first time, and to compile it for speed takes half a block, which would tear a hole in the sound of whoever tries
 * effects during playback. `whenIdle` gives the time for each piece.
 */
export function rehearse(sampleRate: number, supplier: Supplier, whenIdle: (play: () => void) => void): void {
  // What is compiled for other clocks than those of a song would be thrown away with its first sound.
  const clock = new RuntimeClock(sampleRate)
  const parts = rounds.flatMap((blocks, round) =>
    Array.from(effectTypes.values(), (type) => ({ type, values: controlsOf(type, (round + 1) / 3), blocks })),
  )
  songs = rehearseSongs(sampleRate, supplier)
  const next = () => {
    const part = parts.shift()
    if (!part) return
    supplier.order(part.type.name, part.values, (stock) =>
      whenIdle(() => {
        // It is prepared while this one plays.
        next()
        songs?.next()
        const effect = playPart(part, stock, clock)
        if (!supplier.keep?.(effect)) effect.release()
        rehearsed.set(effect.kind, effect)
      }),
    )
  }
  whenIdle(() => {
    stockNetworks(sampleRate)
    next()
  })
}

/** Every control at this share of its range, but for those that decide what the effect is made of. */
function controlsOf({ ranges, choices }: ControlledEffectType, share: number): ControlValues {
  const controls = Object.entries(ranges).filter(([name]) => !choices.includes(name))
  return Object.fromEntries(controls.map(([name, [min, max]]) => [name, min + share * (max - min)]))
}

function playPart({ type, values, blocks }: Part, stock: Stock, clock: RuntimeClock): MadeEffect {
  const memory: Float32Array[] = []
  let place: NetworkPlace | undefined
  const build = () => {
    let piece = 0
    const again: Stock = {
      ...stock,
      memory: (length) => (memory[piece++] ??= stock.memory(length)),
      network: (sampleRate) => (place ??= stock.network(sampleRate)),
    }
    return new MadeEffect(type, again, values)
  }
  for (let i = 1; i < builds; i++) build().begin(clock, values)
  const made = build()
  for (let i = 1; i < builds; i++) made.begin(clock, values)
  const effect = made.begin(clock, values)
  for (let i = 0; i < blocks; i++) {
    const frames = i % 16 === 0 ? 128 : shortBlock
    clock.set(128 * i, frames)
    playPhrase(i, frames)
    effect.process(left, right, frames)
  }
  return made
}

/** Loud, soft and silent, alike on both sides or not: code that meets any of this for the first time is compiled anew. */
function playPhrase(block: number, frames: number): void {
  const level = [0.5, 0.02, 0, 0.9][(block >> 7) & 3] as number
  const rightLevel = (block >> 6) & 1 ? 0.7 : 1
  const step = 0.02 + (block >> 8) / 200
  for (let at = 0; at < frames; at++) {
    phase += step
    left[at] = level * (Math.sin(phase) + Math.sin(2 * phase) / 2)
    right[at] = rightLevel * (left[at] as number)
  }
}
