/*
 * Lays out a button that closes the editor, the preset picker of the track and a button for
 * settings. The editor that uses it supplies the content of the settings sheet as a function,
 * which gets a way to close the sheet.
 */
import type { ReactNode } from 'react'
import { t } from '../../i18n/strings.ts'
import { RoundIconButton } from '../../ui/controls/RoundIconButton.tsx'
import { SplitViewCloseButton } from '../../ui/controls/SplitViewCloseButton.tsx'
import { DynamicSizeSheet } from '../../ui/modal/Modal.ts'
import { showModal } from '../../ui/modal/showModal.ts'
import { StoreContext, useStore } from '../../ui/store/useSubState.ts'
import { PresetPickerContainer } from '../preset_browser/PresetPickerContainer.tsx'
import type { EditorProps } from '../studio_session/EditorProps.ts'
import styles from './NoteEditor.module.css'

interface Props extends Pick<EditorProps, 'editorController' | 'trackId'> {
  /** What the settings sheet shows. The button is disabled without it. */
  settings: ((close: () => void) => ReactNode) | undefined
}

/** The top of the editors in which one plays and writes notes: what sounds, and what the editor offers. */
export function NoteEditorHeader({ editorController, trackId, settings }: Props) {
  // Passed on to the sheet by hand, since its content goes to showModal and isn't rendered below
  // this component, where the context would reach it.
  const store = useStore()
  // Stays undefined without settings, so the button then has nothing to do on a press.
  const openSettings =
    settings &&
    (() =>
      void showModal(
        new DynamicSizeSheet<void>((close) => <StoreContext value={store}>{settings(close)}</StoreContext>),
      ))
  return (
    <div className={styles.header}>
      <SplitViewCloseButton onPress={() => void editorController.collapseEditorView()} />
      <div className={styles.sound}>
        <PresetPickerContainer trackId={trackId} />
      </div>
      <RoundIconButton
        icon="grid"
        aria-label={t.contributor.settings}
        decoration={{ borderRadius: 8 }}
        background={['var(--background-tinted-base)', 'var(--background-press)']}
        onPress={openSettings}
      />
    </div>
  )
}
