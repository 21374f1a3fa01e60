import type { SeedPreset } from '@quavella/service/catalogue/Seed'
import { loudnessOf, peakOf } from '@quavella/service/sound/measuring'
import { playPattern } from '@quavella/service/sound/playPattern'
import { instrumentFolder } from './keyMaps.ts'
import type { PresetDraft } from './presets/PresetDraft.ts'
import { phrase } from './presets/phrases.ts'

/** Decibels at which nothing goes to the song's reverb. Without a level all of it would. */
const dry = -20
/** LUFS of every preset's phrase. */
const usual = -20
const exactEnough = 0.2
const mostRounds = 4
const highestPeak = 0.95
const mostGivenUp = 2

const gainRanges = { sampler1: [-18, 18], bass808: [-18, 18], synth78: [-18, 18], synth84: [-60, 6] } as const
/** Controls that change nothing but the loudness, and so are the better place to do it behind a compressor. */
const trims: Readonly<Record<string, string>> = { volume2fx: 'volume', dynamicscompressor: 'gain' }

interface Measured {
  readonly preset: SeedPreset
  readonly loudness: number
  readonly peak: number
}

/**
 * The preset with its gain set so that it is as loud as all others: first the instrument alone, so that its effects get
 * what they were made for, then all of it. High peaks may cost it a little.
 */
export async function matchLoudness(draft: PresetDraft, players: readonly SeedPreset[]): Promise<Measured> {
  const preset = toPreset(draft)
  if (draft.isUntouched) return measure(preset, players)
  const goal = usual + (draft.louder ?? 0)
  const { channelParams } = preset
  const bare = { ...preset, channelParams: { ...channelParams, fx: [] } }
  const played = preset.engine ? louder(bare, goal - (await measure(bare, players)).loudness) : preset
  const whole = await bringTo(goal, { ...played, channelParams }, players)
  const excess = 20 * Math.log10(whole.peak / highestPeak)
  return excess > 0 ? measure(louder(whole.preset, -Math.min(excess, mostGivenUp)), players) : whole
}

async function bringTo(goal: number, preset: SeedPreset, players: readonly SeedPreset[]): Promise<Measured> {
  let measured = await measure(preset, players)
  for (let round = 0; round < mostRounds; round++) {
    const missing = goal - measured.loudness
    if (Math.abs(missing) < exactEnough) break
    measured = await measure(louder(measured.preset, missing), players)
  }
  return measured
}

export async function measure(preset: SeedPreset, players: readonly SeedPreset[]): Promise<Measured> {
  const player = players.find(({ id }) => id === preset.preview?.playedBy) ?? preset
  const { preview } = preset
  if (!preview) throw new Error(`${preset.name} has no phrase`)
  const part = { preset: { ...player, channelParams: preset.channelParams }, semitones: 0, volume: centred }
  const played = await playPattern({
    ...preview,
    instrumentFolder,
    parts: [{ ...part, notes: preview.notes }],
  })
  const loudness = rounded(loudnessOf(played))
  return { preset: { ...preset, preview: { ...preview, loudness } }, loudness, peak: peakOf(played) }
}

/** What a track takes off each side when it sounds from the middle. */
const centred = -20 * Math.log10(Math.SQRT1_2)

function toPreset({
  id,
  name,
  engine,
  instrument,
  params,
  effects,
  phrase: phraseName,
  playedBy,
  isHidden,
}: PresetDraft) {
  return {
    id,
    name,
    ...(engine && { engine, engineParams: { ...params, gain: 0 } }),
    ...(instrument && { sampledInstrumentId: instrument }),
    channelParams: {
      v: 1,
      volume: 0,
      preGain: 0,
      soloed: 0,
      muted: 0,
      pan: 0.5,
      fxBypassed: 0,
      fx: effects ?? [],
      sends: [{ volume: dry }],
      hidden_controls: [],
    },
    preview: { ...phrase(phraseName), loudness: Number.NEGATIVE_INFINITY, ...(playedBy && { playedBy }) },
    ...(isHidden && { isHidden }),
  } satisfies SeedPreset
}

const rounded = (value: number) => Number(value.toFixed(2))

function louder(preset: SeedPreset, decibels: number): SeedPreset {
  const { engine, channelParams } = preset
  const engineParams = preset.engineParams ?? {}
  const { fx } = channelParams
  const trim = fx.findLastIndex(({ name }) => name in trims)
  const effect = fx[trim]
  if (!effect) {
    const [least, most] = gainRanges[engine as keyof typeof gainRanges]
    const gain = rounded(Math.min(most, Math.max(least, (engineParams.gain ?? 0) + decibels)))
    return { ...preset, engineParams: { ...engineParams, gain } }
  }
  const control = trims[effect.name] as string
  const value = Math.min(18, Math.max(-18, (effect.controls[control] ?? 0) + decibels))
  const trimmed = { ...effect, controls: { ...effect.controls, [control]: rounded(value) } }
  return { ...preset, channelParams: { ...channelParams, fx: fx.with(trim, trimmed) } }
}
