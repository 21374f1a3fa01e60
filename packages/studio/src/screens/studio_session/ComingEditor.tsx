/*
 * Fills an editor's panel with a load indicator or the given children, under a close button that
 * collapses the panel through its controller without waiting for the content.
 */
import type { ReactNode } from 'react'
import type { StudioEditor } from '../../song/workspace/StudioState.ts'
import { LoadIndicator } from '../../ui/controls/LoadIndicator.tsx'
import { SplitViewCloseButton } from '../../ui/controls/SplitViewCloseButton.tsx'
import { SplitViewBottomScaffold } from '../../ui/split_view/SplitViewBottomScaffold.tsx'
import type { EditorProps } from './EditorProps.ts'

interface Props extends Pick<EditorProps, 'editorController'> {
  editor: StudioEditor
  /**
   * The load indicator stands in only when this is undefined; `null` would leave the body empty.
   */
  children?: ReactNode
}

/** Stands there until an editor can show what it holds. It can be closed already. */
export const ComingEditor = ({
  editor,
  editorController,
  children = <LoadIndicator backgroundColor="transparent" />,
}: Props) => (
  <SplitViewBottomScaffold
    editor={editor}
    editorController={editorController}
    header={<SplitViewCloseButton onPress={() => void editorController.collapseEditorView()} />}
    body={children}
  />
)
