import { t } from '../../i18n/strings.ts'

interface SheetTraits {
  /** In pixels. */
  readonly height: number
  /** Its opening is a usage event. */
  readonly tracksOpening?: boolean
  readonly pausesPlayback?: boolean
  /** The selected region floats above its lane. */
  readonly liftsSelectedRegion?: boolean
  /** Works on something else than what is selected. */
  readonly ignoresSelection?: boolean
  /** Whoever has used it has done with what is selected. */
  readonly endsSelection?: boolean
  /** What it sets. */
  readonly name?: () => string
  /** What the user does to the timeline while it is open. */
  readonly help?: () => string
}

const inspector = { height: 64 }
const turnsWheel = { height: 144, tracksOpening: true }
const scrolls = { height: 132, tracksOpening: true, pausesPlayback: true }
const scrollsRegion = { ...scrolls, liftsSelectedRegion: true }
const trimsRegion = { ...scrollsRegion, help: () => t.studio.scrollToTrim }
const scrollsCycle = {
  ...scrolls,
  ignoresSelection: true,
  endsSelection: true,
  help: () => t.studio.scrollToResize,
}

/** The sheets at the foot of the studio: two inspectors, and tools. */
export const studioSheets = {
  trackInspector: inspector,
  regionInspector: inspector,
  moveTool: { ...scrollsRegion, help: () => t.studio.scrollToMove },
  changeVolumeTool: { ...turnsWheel, name: () => t.studio.volume },
  fadeInTool: { ...turnsWheel, name: () => t.studio.fadeIn },
  fadeOutTool: { ...turnsWheel, name: () => t.studio.fadeOut },
  repeatTool: { ...scrollsRegion, help: () => t.studio.scrollToRepeat },
  trimStartTool: trimsRegion,
  trimEndTool: trimsRegion,
  cycleStartTool: scrollsCycle,
  cycleEndTool: scrollsCycle,
  renameTrackTool: { ...turnsWheel, endsSelection: true, name: () => t.studio.renameTrack },
} satisfies Record<string, SheetTraits>
export type StudioSheet = keyof typeof studioSheets

export const traitsOf = (sheet: StudioSheet | undefined): Partial<SheetTraits> =>
  sheet ? studioSheets[sheet] : {}

export const isTool = (sheet: StudioSheet | undefined): boolean =>
  sheet !== undefined && sheet !== 'trackInspector' && sheet !== 'regionInspector'
