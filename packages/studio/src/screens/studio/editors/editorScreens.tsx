import { type ComponentType, lazy } from 'react'
import type { StudioEditor } from '../../../song/workspace/StudioState.ts'
import type { EditorProps } from '../../studio_session/EditorProps.ts'

type Screen = ComponentType<EditorProps>

/** Each is loaded when somebody opens it. */
const screen = (load: () => Promise<Screen>): Screen => lazy(async () => ({ default: await load() }))

export const editorScreens: Readonly<Record<StudioEditor, Screen>> = {
  loopBrowser: screen(
    async () => (await import('../../loop_browser/LoopBrowserContainer.tsx')).LoopBrowserContainer,
  ),
  presetBrowser: screen(
    async () => (await import('../../preset_browser/PresetBrowserContainer.tsx')).PresetBrowserContainer,
  ),
  sequencer: screen(
    async () => (await import('../../note_editors/sequencer/SequencerContainer.tsx')).SequencerContainer,
  ),
  effectBrowser: screen(
    async () => (await import('../../effect_browser/EffectBrowserContainer.tsx')).EffectBrowserContainer,
  ),
  vocalEditor: screen(
    async () => (await import('../../vocal_editor/VocalEditorContainer.tsx')).VocalEditorContainer,
  ),
  jam: screen(async () => (await import('../../note_editors/jam/JamContainer.tsx')).JamContainer),
}
