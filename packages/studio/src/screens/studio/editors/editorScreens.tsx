import { type ComponentType, lazy } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { StudioEditor } from '../../../song/workspace/StudioState.ts'
import type { EditorProps } from '../../studio_session/EditorProps.ts'

type Screen = ComponentType<EditorProps>

interface EditorScreen {
  /** As screen readers say when it opens. */
  readonly name: () => string
  readonly Screen: Screen
}

/** Each is loaded when somebody opens it. */
const screen = (name: () => string, load: () => Promise<Screen>): EditorScreen => ({
  name,
  Screen: lazy(async () => ({ default: await load() })),
})

export const editorScreens: Readonly<Record<StudioEditor, EditorScreen>> = {
  loopBrowser: screen(
    () => 'Loops',
    async () => (await import('../../loop_browser/LoopBrowserContainer.tsx')).LoopBrowserContainer,
  ),
  presetBrowser: screen(
    () => 'Presets',
    async () => (await import('../../preset_browser/PresetBrowserContainer.tsx')).PresetBrowserContainer,
  ),
  sequencer: screen(
    () => t.contributor.steps,
    async () => (await import('../../note_editors/sequencer/SequencerContainer.tsx')).SequencerContainer,
  ),
  effectBrowser: screen(
    () => t.audioProducer.effects,
    async () => (await import('../../effect_browser/EffectBrowserContainer.tsx')).EffectBrowserContainer,
  ),
  vocalEditor: screen(
    () => t.studio.record,
    async () => (await import('../../vocal_editor/VocalEditorContainer.tsx')).VocalEditorContainer,
  ),
  jam: screen(
    () => 'Jam',
    async () => (await import('../../note_editors/jam/JamContainer.tsx')).JamContainer,
  ),
}
