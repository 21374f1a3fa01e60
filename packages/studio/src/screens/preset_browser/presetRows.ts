import type { Preset } from '@quavella/qproject/presets/Preset'
import type { PresetGroup } from '../../song/presets/searchPresets.ts'
import { textScale } from '../../ui/themes/textScale.ts'

/** In pixels. The texts in them may be larger than usual. */
const [titleHeight, presetHeight] = [44 * textScale, 16 + 40 * textScale]

/** The title of a group, or one of its presets, or what lets the last group go up to the top of the list. */
export interface PresetRow {
  readonly key: string
  readonly height: number
  readonly title?: string
  readonly preset?: Preset
}

const heightOf = ({ presets }: PresetGroup): number => titleHeight + presetHeight * presets.length

export function toPresetRows(groups: readonly PresetGroup[], listHeight: number): readonly PresetRow[] {
  const lastGroup = groups.at(-1)
  const end = {
    key: 'end',
    height: Math.max(0, listHeight - (lastGroup ? heightOf(lastGroup) : titleHeight)),
  }
  return [
    ...groups.flatMap(({ name, presets }): PresetRow[] => [
      { key: `group ${name}`, height: titleHeight, title: name },
      ...presets.map((preset) => ({ key: preset.id, height: presetHeight, preset })),
    ]),
    end,
  ]
}

/** Where each group begins in the list. */
export function placesOf(groups: readonly PresetGroup[]): readonly number[] {
  let place = 0
  return groups.map((group) => {
    const start = place
    place += heightOf(group)
    return start
  })
}

export function placeOfPreset(groups: readonly PresetGroup[], preset: Preset): number {
  const index = groups.findIndex(({ name }) => name === (preset.meta?.subCategoryName ?? ''))
  const position = groups[index]?.presets.findIndex(({ id }) => id === preset.id) ?? -1
  return position < 0 ? 0 : (placesOf(groups)[index] as number) + titleHeight + presetHeight * position
}

/** The group that lies at the top of the list. Offsets of lists have fractions. */
export const groupAt = (groups: readonly PresetGroup[], offset: number): string | undefined =>
  groups[
    Math.max(
      0,
      placesOf(groups).findLastIndex((place) => place <= offset + 0.5),
    )
  ]?.name
