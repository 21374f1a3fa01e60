/*
 * Builds the page for one track's effects: a strip of those in the chain on top, and below it
 * either the controls of the selected one or the library to add from. Project and definitions come
 * from the store, while selection, preview and the moving entry come from streams of one
 * EffectBrowserSession. What the user does with an effect goes to that session, whose commands
 * change the project, and the changed inserts then render the page again. The session belongs to a
 * single track, so another track needs a new mount.
 */
import { FxDefinitionsState } from '@quavella/acp/fx_registry/FxDefinitionsState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { useLayoutEffect, useMemo, useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { SplitViewCloseButton } from '../../ui/controls/SplitViewCloseButton.tsx'
import { SplitViewBottomScaffold } from '../../ui/split_view/SplitViewBottomScaffold.tsx'
import { useStream } from '../../ui/store/useStream.ts'
import { useSubState } from '../../ui/store/useSubState.ts'
import type { EditorProps } from '../studio_session/EditorProps.ts'
import { EditEffect } from './EditEffect.tsx'
import styles from './EffectBrowser.module.css'
import { EffectBrowserSession } from './EffectBrowserSession.ts'
import { EffectItem } from './EffectItem.tsx'
import { offeredEffects, shownEffects } from './offeredEffects.ts'
import { TrackEffects } from './TrackEffects.tsx'

/** Shapes the sound of the selected track with effects. */
export const EffectBrowserContainer = (props: EditorProps) => (
  <EffectsOfTrack key={props.trackId} {...props} />
)

function EffectsOfTrack({ session, editorController, trackId }: EditorProps) {
  // The initializer runs on mount alone, so a changed trackId would leave the old session in
  // place; the key set by the container forces the new mount.
  const [browser] = useState(() => new EffectBrowserSession(session.store, trackId))
  // By now React has filled the page ref, which connect reads once to attach its scroll listener,
  // and nothing is painted yet, so the strip starts at its right size. The stop it returns also
  // ends a preview and drops a throttled parameter change.
  useLayoutEffect(() => browser.connect(), [browser])
  const { chain, preview, strip } = browser
  const definitions = useSubState(FxDefinitionsState)
  const inserts = useSubState(
    ProjectState,
    ({ project }) => project.tracks.get(trackId)?.mixerChannelState.inserts,
  )
  const tempo = useSubState(ProjectState, ({ project }) => project.tempo)
  const previewed = useStream(preview.previewed, (definition) => definition)
  const selectedId = useStream(browser.selectedId, (id) => id)
  const movingId = useStream(strip.movingId, (id) => id)
  // Release dates are compared with the clock only when this is computed, so an effect that falls
  // due meanwhile waits for new definitions or a new mount.
  const library = useMemo(() => offeredEffects(definitions), [definitions])
  // A track that is not in the project counts as an empty chain. The previewed entry is left out,
  // so trying an effect adds nothing to the strip.
  const effects = useMemo(() => shownEffects(inserts ?? [], definitions), [inserts, definitions])
  // Undefined as well when the selected id has left the shown effects; the library then replaces
  // the controls, although selectedId still holds the id.
  const selected = effects.find(({ entry }) => entry.id === selectedId)

  return (
    <SplitViewBottomScaffold
      editor="effectBrowser"
      editorController={editorController}
      header={
        <div className={styles.header}>
          <SplitViewCloseButton onPress={() => void editorController.collapseEditorView()} />
          <h2 className={styles.heading}>{t.audioProducer.effects}</h2>
        </div>
      }
      body={
        <div ref={strip.page} className={styles.page}>
          {effects.length > 0 && (
            <div className={styles.pinned}>
              <TrackEffects
                ref={strip.list}
                effects={effects}
                selectedId={selectedId}
                movingId={movingId}
                onSelect={browser.select}
                onAdd={browser.browse}
              />
            </div>
          )}
          {selected ? (
            <EditEffect
              key={selectedId}
              effect={selected}
              tempo={tempo}
              onParameter={(...change) => chain.setParam(selected, ...change)}
              onRemove={() => browser.remove(selected)}
              onClose={browser.deselect}
            />
          ) : (
            <>
              <h2 className={styles.invitation}>
                {effects.length > 0 ? t.audioProducer.addMoreEffects : t.audioProducer.addEffects}
              </h2>
              {library.map((definition) => (
                <EffectItem
                  key={definition.id}
                  definition={definition}
                  isPreviewing={definition === previewed}
                  onPreview={(wanted) => void preview.hear(wanted)}
                  onAdd={(wanted) => void browser.add(wanted)}
                />
              ))}
            </>
          )}
        </div>
      }
    />
  )
}
