/*
 * Draws the row of transport buttons and decides which of them can be used. The container reads
 * the history and audio state and passes a handler only where there is something to do; a button
 * without one is disabled. The focus handling builds on that: when the last step is undone, the
 * undo button loses its handler and the focus passes to redo, and the other way round.
 */
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { HistoryState } from '@quavella/acp/history/HistoryState'
import { type RefObject, useLayoutEffect, useRef } from 'react'
import { t } from '../../../i18n/strings.ts'
import { ElevatedRoundIconButton } from '../../../ui/controls/ElevatedRoundIconButton.tsx'
import { useSubState } from '../../../ui/store/useSubState.ts'
import { themedColor } from '../../../ui/themes/tamaroColor.ts'
import type { TransportActions } from './TransportActions.ts'
import styles from './TransportControls.module.css'

/**
 * Made once outside the component, so that each render hands on the same array.
 */
const cycleColors = [
  themedColor('backgroundBase', 'primary'),
  themedColor('backgroundPress', 'primary'),
] as const

interface Props {
  isPlaying: boolean
  isCycling: boolean
  /** A button without something to do is disabled. */
  goToStart?: (() => void) | undefined
  togglePlay?: (() => void) | undefined
  undo?: (() => void) | undefined
  redo?: (() => void) | undefined
  toggleCycle?: (() => void) | undefined
}

/** The way back from the last step, or from the first one, is the other button: it takes the focus of the one that is done. */
function useFocusOnOther(button: RefObject<HTMLElement | null>, other: RefObject<HTMLElement | null>) {
  // Some browsers take it from a button as soon as that is disabled.
  const hadFocus = button.current?.matches(':focus')
  // Runs after each render, as it has no dependency list. By then the button may be disabled and
  // its focus gone, which is why `hadFocus` is read during the render, while the page still shows
  // the previous state.
  useLayoutEffect(() => {
    // If the other button is disabled too, as during recording, `focus` has no effect.
    if (hadFocus && button.current?.matches(':disabled')) other.current?.focus()
  })
}

export function TransportControls({ isPlaying, isCycling, ...actions }: Props) {
  const undo = useRef<HTMLButtonElement>(null)
  const redo = useRef<HTMLButtonElement>(null)
  useFocusOnOther(undo, redo)
  // Both calls read their `hadFocus` before either effect runs. When the first one moves the focus
  // to redo, the second therefore doesn't take it for an old one and send it back.
  useFocusOnOther(redo, undo)
  // A cycle that can't be switched just now isn't shown as pressed, even if it is enabled.
  const showsCycle = isCycling && actions.toggleCycle !== undefined
  return (
    <div className={styles.controls}>
      <ElevatedRoundIconButton
        icon="backToStart"
        tooltip={t.studio.goToStart}
        data-testid="go-to-start-button"
        onPress={actions.goToStart}
      />
      <ElevatedRoundIconButton
        icon={isPlaying ? 'pause' : 'play'}
        tooltip={isPlaying ? t.studio.pause : t.studio.play}
        data-testid={isPlaying ? 'pause-button' : 'play-button'}
        onPress={actions.togglePlay}
      />
      <ElevatedRoundIconButton
        ref={undo}
        icon="undo"
        tooltip={t.studio.undo}
        data-testid="undo-button"
        onPress={actions.undo}
      />
      <ElevatedRoundIconButton
        ref={redo}
        icon="redo"
        tooltip={t.studio.redo}
        data-testid="redo-button"
        onPress={actions.redo}
      />
      <ElevatedRoundIconButton
        icon="cycle"
        tooltip={showsCycle ? t.studio.disableCycle : t.studio.enableCycle}
        data-testid="cycle-button"
        aria-pressed={showsCycle}
        themeSet={showsCycle ? 'primary' : undefined}
        background={showsCycle ? cycleColors : undefined}
        onPress={actions.toggleCycle}
      />
    </div>
  )
}

interface ContainerProps {
  actions: TransportActions
  /** What the studio counts as playing, also while a finger holds the song. */
  isPlaying: boolean
  togglePlay: () => void
}

export function TransportControlsContainer({ actions, isPlaying, togglePlay }: ContainerProps) {
  const canUndo = useSubState(HistoryState, ({ undoStack }) => undoStack.length > 0)
  const canRedo = useSubState(HistoryState, ({ redoStack }) => redoStack.length > 0)
  const isCycling = useSubState(AudioState, ({ cycleState }) => cycleState.enabled)
  const isRecording = useSubState(AudioState, ({ recordingState }) => recordingState.status === 'recording')
  // Has to stay below the hooks, which React needs in the same order on each render. Without
  // handlers the whole row is disabled during a recording, though `isPlaying` still picks the
  // icon. Both branches return the same component in the same place, so React keeps its buttons
  // and refs.
  if (isRecording) return <TransportControls isPlaying={isPlaying} isCycling={isCycling} />
  // The history can be empty in either direction, so undo and redo depend on their stacks; the
  // other three handlers are there whenever nothing is being recorded.
  return (
    <TransportControls
      isPlaying={isPlaying}
      isCycling={isCycling}
      goToStart={() => void actions.goToStart()}
      togglePlay={togglePlay}
      undo={canUndo ? () => void actions.undo() : undefined}
      redo={canRedo ? () => void actions.redo() : undefined}
      toggleCycle={() => void actions.toggleCycle()}
    />
  )
}
