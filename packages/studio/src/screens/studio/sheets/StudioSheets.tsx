/*
 * Shows at most one bottom sheet, taken from `StudioState` and hidden as long as an editor is
 * open. The back button clears just the sheet in the store, while `onClosed` of the bottom sheet
 * also drops the selection unless an editor is open. An effect follows the sheet in the state, to
 * log its opening and to pause playback where its traits ask for that.
 */
import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { type ReactNode, useEffect, useState } from 'react'
import type { TrackingService } from '../../../app/tracking/TrackingService.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { selectTrack } from '../../../song/workspace/composition_area_commands.ts'
import { SetStudioSheet, StudioState } from '../../../song/workspace/StudioState.ts'
import { type StudioSheet, studioSheets, traitsOf } from '../../../song/workspace/sheets.ts'
import { BottomSheet } from '../../../ui/bottom_sheet/BottomSheet.tsx'
import { useBackButton } from '../../../ui/router/useRouter.ts'
import { useStore, useSubState } from '../../../ui/store/useSubState.ts'

interface Props {
  audioController: Pick<AudioController, 'pause'>
  trackingService: Pick<TrackingService, 'logEvent'>
  children: (sheet: StudioSheet) => ReactNode
}

/** The one sheet at the foot of the studio. None shows below an open editor. */
export function StudioSheets({ audioController, trackingService, children }: Props) {
  const store = useStore()
  const { studioSheet, studioEditors } = useSubState(StudioState)
  const isCovered = studioEditors.length > 0
  const sheet = isCovered ? undefined : studioSheet
  // What an editor leaves behind stands there, and doesn't slide in: another key makes it anew.
  const [last, setLast] = useState({ isCovered, key: 0 })
  // Setting state while rendering makes React render again at once, and the comparison ends that
  // after one round. The key stays at 0 when an editor covers the sheet, and goes to 1 when the
  // editor leaves.
  if (last.isCovered !== isCovered) setLast({ isCovered, key: isCovered ? last.key : last.key + 1 })
  const trackId = useSubState(CompositionAreaState, (area) => area.selectedTrackId)
  const regionId = useSubState(CompositionAreaState, (area) => area.selectedRegionId)
  // `||` passes over an empty region name as well as a missing one, so the track's name stands in
  // for both.
  const selectedName = useSubState(ProjectState, ({ project }) => {
    const track = project.tracks.get(trackId ?? '')
    return track?.getRegion(regionId ?? '')?.name || track?.name
  })
  const { name, help } = traitsOf(sheet)
  useBackButton(sheet && (() => void store.perform(new SetStudioSheet(undefined))))
  // This goes by `studioSheet` and not by `sheet`: one that merely comes back from under an editor
  // isn't logged as opened again.
  useEffect(() => {
    const { tracksOpening, pausesPlayback } = traitsOf(studioSheet)
    if (tracksOpening)
      trackingService.logEvent('mobile studio sheet', { action: 'opened', label: studioSheet })
    if (pausesPlayback) void audioController.pause()
  }, [studioSheet, audioController, trackingService])

  /** Whoever pulls it down has done with what is selected. */
  async function forgetSelection() {
    // Read from the store at the time of closing, since an editor may have come since the last
    // render. The selection then stays, because the editor works on it.
    const isEditing = store.get(StudioState).studioEditors.length > 0
    const close = new SetStudioSheet(undefined)
    await store.perform(isEditing ? close : selectTrack().andThen(close))
  }

  // The label is the first of these that there is: the sheet's own name, its help, the name of
  // what is selected.
  return (
    <BottomSheet
      key={last.key}
      sheet={sheet}
      heightOf={(sheet) => studioSheets[sheet].height}
      onClosed={() => void forgetSelection()}
      label={name?.() ?? help?.() ?? selectedName}
      leavesFocus={help !== undefined}
    >
      {children}
    </BottomSheet>
  )
}
