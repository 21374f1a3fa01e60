/*
 * Turns the list of open editors in the store into a stack of panels and keeps animation and focus
 * in step with it. A change in the list's length first goes to the layout effect, which tells the
 * animations about it before the browser paints; a change of the top editor then starts the
 * expansion or the collapse. The list has its top editor first, while the frame has that panel
 * last.
 */
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { pause } from '@quavella/qutils/pause'
import { useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import {
  ClearStudioEditors,
  PushStudioEditor,
  type StudioEditor,
  StudioState,
} from '../../../song/workspace/StudioState.ts'
import { restoreInspectorForSelection } from '../../../song/workspace/studio_commands.ts'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { StudioEditorController } from '../../studio_session/EditorAnimations.ts'
import type { StudioSession } from '../../studio_session/StudioSession.ts'
import { editorScreens } from './editorScreens.tsx'
import { StudioEditorStack } from './StudioEditorStack.tsx'

/** In milliseconds: an editor that takes longer to load opens empty. One that came on the way would make it stumble. */
const longestWait = 200

/** The editors that are open. The state changes first when one opens; it has left the screen before it leaves the state. */
export function StudioEditors({ session }: { session: StudioSession }) {
  const studioEditors = useSubState(StudioState, (state) => state.studioEditors)
  const trackId = useSubState(CompositionAreaState, ({ selectedTrackId }) => selectedTrackId)
  // The selected id may name a track that the project does not hold, so both are checked.
  const hasTrack = useSubState(
    ProjectState,
    ({ project }) => trackId !== undefined && project.tracks.has(trackId),
  )
  const controller = new StudioEditorController(session.editors, studioEditors)
  const [top] = studioEditors
  // The length at the last layout effect, kept in a ref because changing it must not render again.
  const count = useRef(0)
  const { frame } = session.editors
  useLayoutEffect(() => {
    const isReplacing = session.editors.restack(count.current, studioEditors.length)
    count.current = studioEditors.length
    // The new editor takes the place of all that were open: a list of loopBrowser over jam becomes
    // loopBrowser alone. `count` is already 2 by then, so the next run compares 2 with 1.
    if (isReplacing && top)
      void session.store.perform(new ClearStudioEditors().andThen(new PushStudioEditor(top)))
  }, [session, studioEditors.length, top])

  // An effect event sees the controller of the latest render, though the effect that calls it
  // depends on `top` alone.
  const showTop = useEffectEvent(async (editor: StudioEditor | undefined) => {
    if (editor === undefined) {
      await session.store.perform(restoreInspectorForSelection)
      await controller.collapseEditorView()
      return
    }
    session.needs.trackingService.logEvent('mobile studio editor', { action: 'opened', label: editor })
    // Not awaited yet: the focus has to move now, not after a wait of up to 200 ms and the
    // animation.
    const expanded = controller.expandEditorView(
      Promise.race([editorScreens[editor].load(), pause(longestWait)]),
    )
    const panel = frame.current?.lastElementChild as HTMLElement | null | undefined
    // Focus that is already inside the panel, for instance in a field of the editor, stays where
    // it is.
    if (!panel?.contains(document.activeElement)) panel?.focus({ preventScroll: true })
    await expanded
  })
  useEffect(() => void showTop(top), [top])

  const panels = studioEditors.flatMap((editor, index) => {
    const { name, Screen } = editorScreens[editor]
    // Without a track only the loop browser can show; the other screens would get an empty track
    // id.
    if (!hasTrack && editor !== 'loopBrowser') return []
    const content = (
      <Screen editor={editor} session={session} editorController={controller} trackId={trackId ?? ''} />
    )
    // Counted from the bottom so that keys last: sequencer over jam gives "2 sequencer" and "1
    // jam", and a third editor on top becomes 3 and leaves both as they were. Counting from the
    // top would change every key and mount the lower editors anew.
    return { key: `${studioEditors.length - index} ${editor}`, name: name(), screen: content }
  })
  return <StudioEditorStack frame={frame} panels={panels} animation={controller.resizeAnimationController} />
}
