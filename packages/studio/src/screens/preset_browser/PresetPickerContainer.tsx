/*
 * Connects a one-line picker to the preset of one track. It reads the track and the presets from
 * the store, and answers presses with commands: the arrows change the preset, the line itself
 * opens the preset browser.
 */
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { t } from '../../i18n/strings.ts'
import { topCategoryFromTrack } from '../../song/presets/searchPresets.ts'
import { PushStudioEditor } from '../../song/workspace/StudioState.ts'
import { Picker } from '../../ui/controls/Picker.tsx'
import { usePreventDoublePress } from '../../ui/controls/usePreventDoublePress.ts'
import { useStore, useSubState } from '../../ui/store/useSubState.ts'
import { stepPreset } from './changePreset.ts'

/** The sound of a track on one line, with a way to the next and the previous one. */
export function PresetPickerContainer({ trackId }: { trackId: string }) {
  const store = useStore()
  const presets = useSubState(PresetsState)
  const track = useSubState(ProjectState, ({ project }) => project.tracks.get(trackId))
  const open = usePreventDoublePress(() => store.perform(new PushStudioEditor('presetBrowser')))
  // The track may be missing from the project. This return has to stay below the hooks, since
  // React needs them in the same order at each render.
  if (!track) return null
  // Passes only the direction. `stepPreset` reads the track anew when it runs, so two quick
  // presses go two presets on, even if nothing was rendered between them.
  const step = (steps: 1 | -1) =>
    void store.perform(stepPreset(trackId, steps), 'persist', t.contributor.changePreset)
  return (
    <Picker
      icon={topCategoryFromTrack(presets, track).icon}
      previousLabel={t.contributor.previousPreset}
      nextLabel={t.contributor.nextPreset}
      onPrevious={() => step(-1)}
      onNext={() => step(1)}
      onPress={open}
    >
      {presets.getPresetById(track.trackPreset.id)?.displayName ?? 'Presets'}
    </Picker>
  )
}
