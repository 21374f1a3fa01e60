import { FxDefinitionsState } from '@quavella/acp/fx_registry/FxDefinitionsState'
import type { Preset1 } from '@quavella/qv_api_client/contract/catalogue'

export type Effect = Preset1['channelParams']['fx'][number]

/** An effect with all its controls; those that aren't given have their usual values. */
export function effect(name: string, controls: Readonly<Record<string, number>> = {}): Effect {
  const params = FxDefinitionsState.empty.get(name)?.params
  if (!params) throw new Error(`No effect ${name}`)
  const usual = Object.fromEntries(params.map((param) => [param.name, param.value]))
  for (const control in controls) if (!(control in usual)) throw new Error(`No control ${control} in ${name}`)
  return { name, controls: { ...usual, ...controls } }
}

/** Room and damping of where a band plays: the engine reverberates what stands in the same place once for all tracks. */
const places = {
  booth: [0, 0.6],
  studio: [0.39, 0.4],
  hall: [0.64, 0.4],
  cathedral: [0.83, 0.4],
} as const

/** Only levels may follow it, or the preset has the place for itself. To `send` 0.1 is a hint of it, 0.3 a lot. */
export function place(name: keyof typeof places, send: number, lowcut = 280): Effect {
  const [room, damp] = places[name]
  return effect('reverbprofx', { mix: send, room, damp, width: 1, lowcut, highcut: 20_000 })
}

/** A hall for one preset alone, as long as one likes; up to a mix of 0.5 the sound itself stays as it is. */
export const hall = (mix: number, size: number, more: Readonly<Record<string, number>> = {}): Effect =>
  effect('reverbprofx', { mix, room: size, damp: 0.35, width: 0.85, highcut: 9000, lowcut: 260, ...more })

const springs = { short: 9, long: 10 } as const

/** The springs of an amplifier. */
export const spring = (length: keyof typeof springs, level: number, lowcut = 300, highcut = 9000): Effect =>
  effect('roomfx', { type: springs[length], level, mix: 0.5, lowcut, highcut })

/** Echoes that change sides, in beats. */
export const echo = (
  beats: number,
  mix: number,
  feedback = 0.3,
  more: Readonly<Record<string, number>> = {},
): Effect =>
  effect('stereodelayfx', {
    time: beats,
    bpmsync: 1,
    drywetmix: mix,
    mix: feedback,
    lowcut: 350,
    highcut: 5000,
    ...more,
  })

export const compress = (
  threshold: number,
  ratio: number,
  { gain = 0, attack = 0.01, release = 0.1, knee = 0.5, mix = 1 }: Readonly<Record<string, number>> = {},
): Effect => effect('dynamicscompressor', { threshold, ratio, gain, attack, release, knee, mix })

type Band = readonly [frequency: number, decibels: number, q?: number]

/** Shelves at both ends, and bells between them. */
export function tone(bands: {
  readonly low?: Band
  readonly warmth?: Band
  readonly body?: Band
  readonly presence?: Band
  readonly air?: Band
}): Effect {
  const names = {
    low: 'lowshelf',
    warmth: 'low',
    body: 'mid',
    presence: 'high',
    air: 'highshelf',
  } as const
  const controls: Record<string, number> = {}
  for (const [band, [frequency, gain, q = 1]] of Object.entries(bands)) {
    const name = names[band as keyof typeof names]
    controls[`${name}_frequency`] = frequency
    controls[`${name}_gain`] = gain
    controls[`${name}_q`] = q
  }
  return effect('visualequalizerfx', controls)
}

export const cuts = (low: number, high = 20000, slope = 12): Effect =>
  effect('filterfx', { low, high, DB: slope })
export const chorus = (rate = 0.6, depth = 0.003, mix = 0.6): Effect =>
  effect('stereochorusfx', { rate, depth, mix })
export const warm = (gain = 0.4, mix = 0.5, lowpass = 16000): Effect =>
  effect('tubesaturationfx', { gain, mix, lowpass, bias: 0.08 })
export const widen = (width: number): Effect => effect('stereospreaderfx', { width })
export const wobble = (wow = 0.004, flutter = 0.0012): Effect =>
  effect('tapefx', { wowrate: 0.5, wowdepth: wow, flutterrate: 7, flutterdepth: flutter })
export const softenS = (threshold = 2, cutoff = 6000): Effect => effect('deesserfx', { threshold, cutoff })
export const pump = (strength: number, curve = 1): Effect =>
  effect('instantsidechainfx', { strength, duration: 0.25, curve })
/** Where a preset without an instrument is made as loud as the others. */
export const level = (): Effect => effect('volume2fx')
