/*
 * Maps each sheet to a function that draws its content from the session. The record is typed over
 * `StudioSheet`, so a new sheet without an entry doesn't compile. Inspectors get action objects,
 * while tools get the session's `tools`.
 */
import type { ReactNode } from 'react'
import { type StudioSheet, traitsOf } from '../../../song/workspace/sheets.ts'
import { ScrollToolSheet } from '../../arranger/tools/ScrollToolSheet.tsx'
import { FadeSheet, RenameSheet, VolumeSheet } from '../../arranger/tools/ValueToolSheets.tsx'
import type { StudioSession } from '../../studio_session/StudioSession.ts'
import { RegionInspector } from './RegionInspector.tsx'
import { TrackInspector } from './TrackInspector.tsx'

type Screen = (session: StudioSession, sheet: StudioSheet) => ReactNode

/**
 * The title comes from the help of whichever sheet is passed in, which lets one function serve six
 * entries below. A sheet without help gets an empty title.
 */
const scrollTool: Screen = ({ tools }, sheet) => (
  <ScrollToolSheet title={traitsOf(sheet).help?.() ?? ''} tools={tools} />
)

const fadeTool =
  (isFadeIn: boolean): Screen =>
  ({ tools }) => <FadeSheet tools={tools} isFadeIn={isFadeIn} />

/** What each sheet shows. */
export const sheetScreens: Readonly<Record<StudioSheet, Screen>> = {
  // Pasting goes to the region actions even from a track, as the clipboard holds a region.
  trackInspector: ({ trackActions, regionActions, needs }) => (
    <TrackInspector
      actions={trackActions}
      snackBarService={needs.snackBarService}
      offersJam={needs.experimentationService.getBool('mobile-studio-jam-feature.enabled')}
      onPaste={() => regionActions.paste()}
      onImport={() => trackActions.importFile()}
    />
  ),
  regionInspector: ({ regionActions, needs }) => (
    <RegionInspector actions={regionActions} snackBarService={needs.snackBarService} />
  ),
  moveTool: scrollTool,
  changeVolumeTool: ({ tools }) => <VolumeSheet tools={tools} />,
  fadeInTool: fadeTool(true),
  fadeOutTool: fadeTool(false),
  repeatTool: scrollTool,
  trimStartTool: scrollTool,
  trimEndTool: scrollTool,
  cycleStartTool: scrollTool,
  cycleEndTool: scrollTool,
  renameTrackTool: ({ tools }) => <RenameSheet tools={tools} />,
}
