/*
 * Connects the loop browser to the song and to the services behind it. A LoopBrowserSession, made
 * once for each mounted container, does the searching, previewing and adding; its streams and the
 * store flow into LoopBrowser as props, and what people do comes back through a fixed set of
 * actions. Alongside this the container looks after the scroll position: which row stays in place,
 * and when the list returns to its start.
 */
import { AudioPreviewController } from '@quavella/acp/audio/mixdown/AudioPreviewController'
import { LoopsController } from '@quavella/acp/loops/LoopsController'
import { useEffect, useMemo, useRef, useState } from 'react'
import { LoopBrowserState } from '../../song/loops/LoopBrowserState.ts'
import { SplitViewCloseButton } from '../../ui/controls/SplitViewCloseButton.tsx'
import { scrollToCenterByKey } from '../../ui/controls/scroll_utils.ts'
import type { KeptRow } from '../../ui/long_list/LongList.tsx'
import { SplitViewBottomScaffold } from '../../ui/split_view/SplitViewBottomScaffold.tsx'
import { useStream } from '../../ui/store/useStream.ts'
import { useSubState } from '../../ui/store/useSubState.ts'
import type { EditorProps } from '../studio_session/EditorProps.ts'
import { LoopBrowser } from './LoopBrowser.tsx'
import { LoopBrowserSession } from './LoopBrowserSession.ts'
import { type LoopActions, LoopItem } from './LoopItem.tsx'
import { fadeLength } from './LoopTags.tsx'

/**
 * Chooses the full value of a stream. It is defined out here so that each render passes the same
 * function.
 */
const whole = <Value,>(value: Value) => value

/** Finds loops, lets people hear them in the song, and puts them there. */
export function LoopBrowserContainer({ session, editorController }: EditorProps) {
  const { needs, store } = session
  const { isTablet } = needs.deviceService
  // The initialiser runs on the first render only, so later renders keep the same session with its
  // preview and results.
  const [browser] = useState(() => {
    const { audioEngineService } = needs
    return new LoopBrowserSession({
      ...needs,
      ...session,
      audioPreviewController: audioEngineService.getController(AudioPreviewController),
      loopsController: audioEngineService.getController(LoopsController),
    })
  })
  // What connect returns is handed to React as the cleanup.
  useEffect(() => browser.connect(), [browser])
  const { searchQuery, selectedTagNames } = useSubState(LoopBrowserState)
  const results = useStream(browser.results, whole)
  const recommendations = useStream(browser.recommendations, whole)
  const { item: previewed, state: previewState } = useStream(browser.preview.previewed, whole)
  const favouriteIds = useStream(needs.favouriteLoopsService.favouriteIds, whole)
  // Rows compare this by identity, whereas the previewed loop is compared by its id.
  const addingLoop = useStream(browser.addingLoop, whole)
  // Keeps the same object while neither list changes. Otherwise each change of the preview would
  // make LoopBrowser build its rows anew.
  const lists = useMemo(() => ({ results, recommendations }), [results, recommendations])

  const list = useRef<HTMLDivElement>(null)
  const tags = useRef<HTMLDivElement>(null)
  const [kept, setKept] = useState<KeptRow>()
  useEffect(() => {
    // Read once from the store and not from the hook, so that the tags scroll when the browser
    // opens and not after each later choice.
    const [first] = store.get(LoopBrowserState).selectedTagNames
    if (first !== undefined) scrollToCenterByKey(tags.current, `loop-tag-${first}`)
  }, [store])

  /** Other loops are looked at from the first one on, unless they are looked for from one of them. */
  const startFrom = (row?: string) => {
    setKept(row === undefined ? undefined : { key: row })
    // There is no list to scroll while the message about nothing found is shown.
    if (row === undefined) list.current?.scrollTo(0, 0)
  }
  const search = (text: string) => {
    startFrom()
    browser.search(text)
  }
  // Made once, so the rows get the same object on each render. That works because the actions use
  // only refs, a state setter and the session, none of which change; a value from props or state
  // would stay as it was at first.
  const [actions] = useState(
    (): LoopActions => ({
      togglePreview: (loop) => void browser.preview.toggle(loop),
      toggleFavourite: (isFavourite, loop) => void browser.toggleFavourite(isFavourite, loop),
      add(loop, row) {
        // Other loops are recommended then, above the list.
        setKept({ key: row, returns: true })
        void browser.add(loop)
      },
      toggleTag(key, row) {
        // A tag chosen in the strip comes without a row, so the list starts over. One chosen in a
        // loop, say in row loop_7, keeps that row in place while the results around it change.
        startFrom(row)
        browser.toggleTag(key)
        scrollToCenterByKey(tags.current, `loop-tag-${key}`, { margin: fadeLength })
      },
    }),
  )

  return (
    <SplitViewBottomScaffold
      editor="loopBrowser"
      editorController={editorController}
      header={<SplitViewCloseButton onPress={() => void editorController.collapseEditorView()} />}
      body={
        <LoopBrowser
          lists={lists}
          searchQuery={searchQuery}
          selectedTagNames={selectedTagNames}
          isTablet={isTablet}
          onSearch={search}
          onToggleTag={actions.toggleTag}
          onLookAt={(loops) => void browser.preview.lookAt(loops)}
          renderLoop={(loop, key) => (
            <LoopItem
              loop={loop}
              rowKey={key}
              preview={loop.id === previewed?.id ? previewState : 'notPlaying'}
              isFavourite={favouriteIds.has(loop.id)}
              isAdding={loop === addingLoop}
              isTablet={isTablet}
              selectedTagNames={selectedTagNames}
              actions={actions}
            />
          )}
          listRef={list}
          tagsRef={tags}
          kept={kept}
        />
      }
    />
  )
}
