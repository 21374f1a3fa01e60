/*
 * Connects the preset browser to the store and the audio services for one track. The category and
 * the search switch live here, the query in the store by track, and together they decide which
 * groups are shown. Choosing a sound stops the preview and changes the project, after which the
 * new sound comes back through the store. The previews belong to the mounted component and end
 * with it.
 */
import { AudioPreviewController } from '@quavella/acp/audio/mixdown/AudioPreviewController'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { Origins } from '@quavella/qapirequest/Origins'
import type { Preset } from '@quavella/qproject/presets/Preset'
import { TrackType } from '@quavella/qproject/TrackType'
import type { Track } from '@quavella/qproject/tracks/Track'
import { useEffect, useMemo, useRef, useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { PresetBrowserState, SetPresetSearchQuery } from '../../song/presets/PresetBrowserState.ts'
import { type PresetTopCategory, presetTopCategories } from '../../song/presets/PresetTopCategory.ts'
import { searchPresets, topCategoryFromTrack } from '../../song/presets/searchPresets.ts'
import { Previews } from '../../song/previews/Previews.ts'
import { ErrorClass } from '../../ui/error_reporting/ErrorClass.ts'
import { SplitViewBottomScaffold } from '../../ui/split_view/SplitViewBottomScaffold.tsx'
import { useStream } from '../../ui/store/useStream.ts'
import { useSubState } from '../../ui/store/useSubState.ts'
import { ComingEditor } from '../studio_session/ComingEditor.tsx'
import type { EditorProps } from '../studio_session/EditorProps.ts'
import type { StudioSession } from '../studio_session/StudioSession.ts'
import { changePreset } from './changePreset.ts'
import { PresetBrowser } from './PresetBrowser.tsx'
import { PresetBrowserHeader } from './PresetBrowserHeader.tsx'
import type { PresetActions } from './PresetItem.tsx'

/** Finds another sound for the selected track. */
export function PresetBrowserContainer(props: EditorProps) {
  const isLoaded = useSubState(PresetsState, (presets) => presets.viewHasBeenLoaded)
  // The key gives every track a fresh component. The state below is set up once from the track id,
  // so without it another track would keep the old category, and a tap would change the previous
  // track.
  if (isLoaded) return <LoadedPresets key={props.trackId} {...props} />
  return <ComingEditor editor="presetBrowser" editorController={props.editorController} />
}

function LoadedPresets({ session, editorController, trackId }: EditorProps) {
  const { store } = session
  const presets = useSubState(PresetsState)
  const track = useSubState(ProjectState, ({ project }) => project.tracks.get(trackId))
  // Taken from the track's sound only at the start; the user may then switch, and a search sets it
  // back.
  const [topCategory, setTopCategory] = useState(() => topCategoryFromTrack(presets, track))
  const [isSearching, setSearching] = useState(false)
  const storedQuery = useSubState(
    PresetBrowserState,
    (state) => state.searchQueryByTrackId.get(trackId) ?? '',
  )
  // The stored text outlives the search: undefined means browsing by category, while an empty
  // string is a search without letters yet.
  const query = isSearching ? storedQuery : undefined
  const groups = useMemo(() => searchPresets(presets, query, topCategory), [presets, query, topCategory])
  // Kept in state so that all renders share one instance, and with it the one preview that plays.
  const [previews] = useState(() => createPreviews(session))
  // On unmount, stops what is heard and reports that no presets are in view any more.
  useEffect(
    () => () => {
      void previews.stop()
      void previews.lookAt([])
    },
    [previews],
  )
  const previewed = useStream(previews.previewed, (preview) => preview)

  const close = () => void editorController.collapseEditorView()
  // Made once, so the rows receive the same object at every render. That is sound because the
  // track id can't change within this component.
  const [actions] = useState(
    (): PresetActions => ({
      apply(preset) {
        // The preview would otherwise go on over the sound that was just chosen.
        void previews.stop()
        void store.perform(changePreset(trackId, preset), 'persist', t.contributor.changePreset)
      },
      // Reads the stream at the time of the tap, since the value of the first render would be out
      // of date here. A second tap on the same preset stops it; a tap on another starts that one.
      togglePreview: (preset) =>
        void (previews.previewed.value.item?.id === preset.id ? previews.stop() : previews.start(preset)),
    }),
  )

  /** A search is always for what suits the track, whatever was looked at before. */
  const showOwnCategory = () => setTopCategory(topCategoryFromTrack(presets, track))
  // Created here rather than in the list's component because typing in the header also has to
  // scroll it.
  const list = useRef<HTMLDivElement>(null)
  const scrollToTop = () => list.current?.scrollTo(0, 0)
  function search(isOn: boolean) {
    setSearching(isOn)
    // A remembered query changes the results at once, so they start at the top. With an empty one
    // the list may keep its place until letters come.
    if (isOn && storedQuery !== '') scrollToTop()
    showOwnCategory()
  }

  return (
    <SplitViewBottomScaffold
      editor="presetBrowser"
      editorController={editorController}
      header={
        <PresetBrowserHeader
          topCategory={topCategory}
          topCategories={categoriesFor(track)}
          onTopCategory={setTopCategory}
          isSearching={isSearching}
          query={storedQuery}
          onQuery={(text) => {
            // The last letters may come when the search is over.
            showOwnCategory()
            // Results for a new text begin at the top; the old position would point into the
            // middle of other sounds.
            scrollToTop()
            void store.perform(new SetPresetSearchQuery(trackId, text))
          }}
          onSearch={() => search(true)}
          onCancel={() => search(false)}
          onClose={close}
        />
      }
      body={
        <PresetBrowser
          list={list}
          groups={groups}
          applied={track && presets.getPresetById(track.trackPreset.id)}
          previewed={previewed}
          actions={actions}
          onLookAt={(visible) => void previews.lookAt(visible)}
          onDone={close}
        />
      }
    />
  )
}

/**
 * Audio tracks get the categories whose track type is based on audio, all others those for the
 * keyboard. A missing track counts as one of the others.
 */
const categoriesFor = (track: Track | undefined): readonly PresetTopCategory[] =>
  Object.values(presetTopCategories).filter(({ trackType }) =>
    track?.isAudio ? trackType.dataType === 'AudioBased' : trackType === TrackType.keyboard,
  )

function createPreviews({ needs }: StudioSession): Previews<Preset> {
  const { audioEngineService, decodeToBlobService, errorReportingService, snackBarService } = needs
  return new Previews({
    audioPreviewController: audioEngineService.getController(AudioPreviewController),
    // Only the first URL is used. A preset without one gives undefined instead of an error, so
    // nothing is downloaded or reported.
    async prepare(preset) {
      const [url] = preset.getPreviewUrls(Origins.static)
      if (url === undefined) return undefined
      const blob = await decodeToBlobService.downloadToBlob(url)
      const { duration } = blob
      return { blob, duration, loop: false, followTransport: false, startBeat: 0 }
    },
    // Fetches ahead for presets in view, from the same URL that the preview will ask for; the
    // signal lets the caller call it off.
    async getReady(preset, signal) {
      const [url] = preset.getPreviewUrls(Origins.static)
      if (url !== undefined) await decodeToBlobService.prepare(url, signal)
    },
    // The report names the preset for whoever reads it, while the user sees only a short
    // description of the error.
    onFailure(error, { displayName }) {
      errorReportingService.reportException(error, `Failed to preview preset ${displayName}`)
      void snackBarService.showSnackBar(ErrorClass.fromError(error).userFacingShortDescription)
    },
  })
}
