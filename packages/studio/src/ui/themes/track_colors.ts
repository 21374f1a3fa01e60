import { TrackType } from '@quavella/qproject/TrackType'
import { type Brightness, tamaroColor } from './tamaroColor.ts'
import type { TokenOf } from './tamaroTokens.ts'

const themeSets = [
  'simplyRed',
  'maroon',
  'ironWine',
  'purpleRain',
  'royalBlue',
  'oceanEyes',
  'forest',
  'greenLight',
  'goldFrapp',
  'orangeSoda',
] as const

type TrackThemeSet = (typeof themeSets)[number]

/** The colour index of a new track. */
export function getColorIndexByTrackType(type: TrackType): number {
  if (type === TrackType.drums) return 4
  if (type === TrackType.sampler) return 6
  return type.dataType === 'AudioBased' ? 3 : 2
}

export const getTrackThemeSetByColorIndex = (index: number | undefined): TrackThemeSet | undefined =>
  index === undefined ? undefined : themeSets[index]

/** A track without a colour of its own has that of the page. */
export const getTrackColorByColorIndex = (
  position: Element | Brightness,
  index: number | undefined,
  token: TokenOf<TrackThemeSet> = 'backgroundBase',
): string => tamaroColor(position, token, getTrackThemeSetByColorIndex(index))
