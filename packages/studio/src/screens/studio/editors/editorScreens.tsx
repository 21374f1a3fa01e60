/*
 * Maps each kind of editor to its name, a component that can be shown at once, and a way to await
 * its code. Both the component and the loader go through one shared loading per editor, so
 * whichever comes first starts the import and the other joins it. Until the code is here, the
 * component shows a stand-by frame with the indicator or the failure.
 */
import { type ComponentType, useSyncExternalStore } from 'react'
import { t } from '../../../i18n/strings.ts'
import type { StudioEditor } from '../../../song/workspace/StudioState.ts'
import { LoadIndicator } from '../../../ui/controls/LoadIndicator.tsx'
import { Loading } from '../../../ui/loading/Loading.ts'
import { LoadFrame } from '../../../ui/pages/LoadFrame.tsx'
import { ComingEditor } from '../../studio_session/ComingEditor.tsx'
import type { EditorProps } from '../../studio_session/EditorProps.ts'

/**
 * A type only: the function `Screen` further down bears the same name as a value, and the two do
 * not clash.
 */
type Screen = ComponentType<EditorProps>

interface PanelProps extends EditorProps {
  editor: StudioEditor
}

interface EditorScreen {
  /** As screen readers say when it opens. */
  readonly name: () => string
  readonly Screen: ComponentType<PanelProps>
  /** Done once the screen can show what it holds. */
  readonly load: () => Promise<void>
}

/** Each is loaded when somebody opens it. React would hold back what comes soon after a fallback of `Suspense`. */
function screen(name: () => string, load: () => Promise<Screen>): EditorScreen {
  // Lives in the closure and not in the component, so an editor that is closed and opened again
  // finds its code already loaded.
  let loading: Loading<Screen> | undefined
  const start = () => {
    loading ??= new Loading(load)
    return loading
  }
  // `editor` is taken out here because only the waiting frame needs it; the loaded screen gets the
  // other props.
  function Screen({ editor, ...props }: PanelProps) {
    const { session, editorController } = props
    // Both functions are used apart from their object, so they must work without `this`.
    // `subscribe` should also stay the same between renders, or React subscribes again each time.
    const { subscribe, read } = start()
    const loaded = useSyncExternalStore(subscribe, read)
    // An answer without `value` falls through to `LoadFrame`, as does no answer yet.
    if (loaded.answer && 'value' in loaded.answer) return <loaded.answer.value {...props} />
    return (
      <ComingEditor editor={editor} editorController={editorController}>
        <LoadFrame
          loaded={loaded}
          errorReporting={session.needs.errorReportingService}
          waiting={<LoadIndicator backgroundColor="transparent" />}
        >
          {() => null}
        </LoadFrame>
      </ComingEditor>
    )
  }
  return { name, Screen, load: () => start().ready }
}

/**
 * The `Record` type makes the compiler ask for an entry when a kind of editor is added. Names are
 * functions so that the strings are read when a name is needed, not when this module loads.
 */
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
