import type { FxDefinition } from '@quavella/acp/fx_registry/FxDefinition'
import { FxDefinitionsState } from '@quavella/acp/fx_registry/FxDefinitionsState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { useEffect, useMemo, useRef, useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { SplitViewCloseButton } from '../../ui/controls/SplitViewCloseButton.tsx'
import { scrollTo } from '../../ui/controls/scroll_utils.ts'
import { AnimationValue } from '../../ui/motion/AnimationValue.ts'
import { easeInOutQuad } from '../../ui/motion/curves.ts'
import { SplitViewBottomScaffold } from '../../ui/split_view/SplitViewBottomScaffold.tsx'
import { useStream } from '../../ui/store/useStream.ts'
import { useSubState } from '../../ui/store/useSubState.ts'
import type { EditorProps } from '../studio_session/EditorProps.ts'
import { EditEffect } from './EditEffect.tsx'
import styles from './EffectBrowser.module.css'
import { EffectChain } from './EffectChain.ts'
import { EffectItem } from './EffectItem.tsx'
import { offeredEffects, shownEffects } from './offeredEffects.ts'
import { nameOf, TrackEffects } from './TrackEffects.tsx'
import { stripTravel, useCollapsingStrip } from './useCollapsingStrip.ts'

/** Shapes the sound of the selected track with effects. */
export const EffectBrowserContainer = (props: EditorProps) => (
  <EffectsOfTrack key={props.trackId} {...props} />
)

function EffectsOfTrack({ session, editorController, trackId }: EditorProps) {
  const { store } = session
  const [chain] = useState(() => new EffectChain(store, trackId))
  useEffect(() => chain.connect(), [chain])
  const definitions = useSubState(FxDefinitionsState)
  const inserts = useSubState(
    ProjectState,
    ({ project }) => project.tracks.get(trackId)?.mixerChannelState.inserts,
  )
  const tempo = useSubState(ProjectState, ({ project }) => project.tempo)
  const previewed = useStream(chain.previewed, (definition) => definition)
  const [selectedId, setSelectedId] = useState<string>()
  const [movingId, setMovingId] = useState<string>()
  const [growth] = useState(
    () => new AnimationValue({ value: 1, expandDuration: 300, collapseDuration: 300 }),
  )
  const page = useRef<HTMLDivElement>(null)
  const strip = useRef<HTMLDivElement>(null)
  useCollapsingStrip(page, strip, growth)

  const library = useMemo(() => offeredEffects(definitions), [definitions])
  const effects = useMemo(() => shownEffects(inserts ?? [], definitions), [inserts, definitions])
  const selected = effects.find(({ id }) => id === selectedId)
  const definitionOf = (effect: FxInfo) => definitions.get(effect.name)
  const definition = selected && definitionOf(selected)

  /** From its top, with the strip open. */
  function show(id: string | undefined) {
    page.current?.scrollTo(0, 0)
    setSelectedId(id)
  }

  /** Its entry goes to the middle of the strip. */
  function select({ id }: FxInfo, index: number) {
    void chain.preview(undefined)
    show(id)
    requestAnimationFrame(() => {
      const entry = strip.current?.querySelectorAll(`.${styles.slot}`)[index]
      entry?.scrollIntoView({ behavior: 'instant', block: 'nearest', inline: 'center' })
    })
  }

  async function add(added: FxDefinition) {
    growth.set(0)
    setMovingId(await chain.add(added))
    if (strip.current) await scrollTo(strip.current, strip.current.scrollWidth, { side: 'scrollLeft' })
    await growth.forwardTo(1, easeInOutQuad)
    setMovingId(undefined)
  }

  async function remove(effect: FxInfo) {
    setMovingId(effect.id)
    await growth.backTo(0, easeInOutQuad)
    await chain.remove(effect, nameOf(effect, definitionOf(effect)))
    show(undefined)
    setMovingId(undefined)
    growth.set(1)
  }

  return (
    <SplitViewBottomScaffold
      editor="effectBrowser"
      editorController={editorController}
      header={
        <div className={styles.header}>
          <SplitViewCloseButton onPress={() => void editorController.collapseEditorView()} />
          <h1 className={styles.heading}>{t.audioProducer.effects}</h1>
        </div>
      }
      body={
        <div ref={page} className={styles.page}>
          {effects.length > 0 && (
            <div className={styles.pinned}>
              <TrackEffects
                ref={strip}
                effects={effects}
                definitionOf={definitionOf}
                selectedId={selectedId}
                movingId={movingId}
                onSelect={select}
                onAdd={() => {
                  setSelectedId(undefined)
                  if (page.current) void scrollTo(page.current, stripTravel)
                }}
              />
            </div>
          )}
          {selected && definition ? (
            <EditEffect
              key={selected.id}
              entry={selected}
              definition={definition}
              tempo={tempo}
              onParameter={(name, value, isFinal) =>
                chain.setParam(selected, definition.name, name, value, isFinal)
              }
              onRemove={() => remove(selected)}
              onClose={() => show(undefined)}
            />
          ) : (
            <>
              <h2 className={styles.invitation}>
                {effects.length > 0 ? t.audioProducer.addMoreEffects : t.audioProducer.addEffects}
              </h2>
              {library.map((each) => (
                <EffectItem
                  key={each.id}
                  definition={each}
                  isPreviewing={each === previewed}
                  onPreview={(wanted) => void chain.preview(wanted)}
                  onAdd={(wanted) => void add(wanted)}
                />
              ))}
            </>
          )}
        </div>
      }
    />
  )
}
