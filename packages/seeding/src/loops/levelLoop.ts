import type { Notes } from '@quavella/qv_api_client/contract/content'
import type { SeedLoop, SeedPreset } from '@quavella/service/catalogue/Seed'
import { playPattern } from '@quavella/service/sound/playPattern'
import { instrumentFolder } from '../keyMaps.ts'
import { findPreset } from '../presets/findPreset.ts'
import { gainOf, mostTamed } from './gainOf.ts'
import type { LoopDraft } from './LoopDraft.ts'
import { beatsOfBar } from './playing.ts'
import { toRow } from './toRow.ts'

/** Notes that are only a little late or early stand in the grid, where people edit them. */
const tidy = ({ v, data }: Notes): Notes => ({
  v,
  data: data.map((note) => {
    const [beat = '0', ...rest] = note.split(',')
    const nearest = Math.round(Number(beat) * 4) / 4
    return [Math.abs(Number(beat) - nearest) < 0.02 ? nearest : beat, ...rest].join(',')
  }),
})

const highestFader = 6
const rounded = (value: number) => Number(value.toFixed(1))

/** A loop of presets whose parts together are as loud as its kind should be. */
export async function levelLoop(draft: LoopDraft, presets: readonly SeedPreset[]): Promise<SeedLoop> {
  const { isNotes, isNew, tempo, bars, metre, tags } = draft
  const beats = bars * beatsOfBar(metre)
  const loop = { row: toRow({ ...draft, beats }), ...(isNew && { isNew }) }
  const parts = draft.parts.map(({ preset, notes, volume = 0, ...place }) => ({
    ...place,
    preset: findPreset(presets, preset),
    notes: isNotes ? tidy(notes) : notes,
    volume,
  }))
  const played = parts.map((part) => ({ ...part, semitones: 0 }))
  const sound = await playPattern({ tempo, beats, instrumentFolder, parts: played })
  // Notes come with a track, whose fader does it, and whose peaks nobody turns down.
  const needed = gainOf(sound, tags, isNotes ? 0 : mostTamed)
  const gain = isNotes ? Math.min(needed, highestFader) : needed
  return {
    ...loop,
    parts: parts.map(({ preset, notes, volume, ...place }) => ({
      presetId: preset.id,
      notes,
      volume: rounded(volume + gain),
      ...place,
    })),
  }
}
