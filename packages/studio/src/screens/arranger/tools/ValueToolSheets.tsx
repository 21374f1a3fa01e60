/*
 * Shows the sheets in which a fade length, a volume or a track name is chosen, each inside one
 * shared frame. The sheets read the selected region or track from the store and hand the user's
 * choice to `SheetTools.change`, which passes it on to the running tool. Fades and volume are
 * previewed by that tool, so the new value comes back here through the store; a name is written
 * only when the tool commits. The sheets write nothing to the store themselves: their buttons just
 * call `cancel` and `confirm`.
 */
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { formatterDb } from '@quavella/qparam/formatters'
import { volumeFactory } from '@quavella/qproject/channels/MixerChannelState'
import type { ReactNode } from 'react'
import { t } from '../../../i18n/strings.ts'
import { CompositionAreaState } from '../../../song/workspace/CompositionAreaState.ts'
import { selectedRegion, selectedTrack } from '../../../song/workspace/selection.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { Input } from '../../../ui/controls/Input.tsx'
import { Tool } from '../../../ui/controls/Tool.tsx'
import { NumericalScrollWheel } from '../../../ui/scroll_wheel/NumericalScrollWheel.tsx'
import { useSubState } from '../../../ui/store/useSubState.ts'
import type { SheetTools } from './SheetTools.ts'
import styles from './ToolSheets.module.css'

interface Props {
  tools: SheetTools
}

interface FrameProps extends Props {
  title: string
  /** Of the buttons' test keys. */
  name: string
  children: ReactNode
}

/** The song goes on while one listens for the right value. */
const ValueToolSheet = ({ tools, title, name, children }: FrameProps) => (
  <Tool
    leftButton={
      <Button
        size="small"
        minimumDuration={0}
        data-testid={`${name}-tool-cancel`}
        onPress={() => tools.cancel()}
      >
        {t.studio.cancel}
      </Button>
    }
    title={<span className={styles.title}>{title}</span>}
    rightButton={
      <Button size="small" primary data-testid={`${name}-tool-confirm`} onPress={() => tools.confirm()}>
        {t.studio.done}
      </Button>
    }
  >
    {children}
  </Tool>
)

/** In seconds, up to the length of the region. */
export function FadeSheet({ tools, isFadeIn }: Props & { isFadeIn: boolean }) {
  // Looked up in the live project rather than kept from the opening, so the wheel also shows what
  // the previews have written.
  const area = useSubState(CompositionAreaState)
  const region = useSubState(ProjectState, ({ project }) => selectedRegion(area, project))
  // Nothing is drawn without a selected region, for instance when somebody else removes it while
  // the sheet is open.
  if (!region) return null
  // The wheel counts in seconds, the tool in beats. At 120 beats a minute this is 2: a choice of
  // 1.5 s goes out as 3 beats, and 3 beats come back as 1.5 s. The maximum is at least 0.1 s, so
  // even the shortest region leaves the wheel one step.
  const { beatsPerSecond } = region.tempo
  const beats = isFadeIn ? region.fadeInBeats : region.fadeOutBeats
  const change = (seconds: number) => tools.change(seconds * beatsPerSecond)
  return (
    <ValueToolSheet tools={tools} name="fade" title={isFadeIn ? t.studio.fadeIn : t.studio.fadeOut}>
      <NumericalScrollWheel
        aria-label={isFadeIn ? t.studio.fadeIn : t.studio.fadeOut}
        min={0}
        max={Math.max(0.1, region.length / beatsPerSecond)}
        step={0.1}
        decimals={1}
        continuous
        value={beats / beatsPerSecond}
        defaultValue={0}
        labelFormatter={(seconds) => t.studio.seconds({ value: seconds.toFixed(1) })}
        onChanged={change}
        onChangeEnd={change}
      />
    </ValueToolSheet>
  )
}

/** Never "-0.0". */
const volumeText = (value: number) => formatterDb(Math.round(value * 10) / 10 + 0)

export function VolumeSheet({ tools }: Props) {
  const area = useSubState(CompositionAreaState)
  // Without a selected track the volume reads as 0 and the sheet is still drawn, unlike the other
  // two, which return null.
  const volume = useSubState(
    ProjectState,
    ({ project }) => selectedTrack(area, project)?.mixerChannelState.volume.value ?? 0,
  )
  // The wheel already counts in the tool's own unit, so `tools.change` is passed on as it is. That
  // works without its object because `change` is an arrow function held in a field and keeps its
  // `this`.
  return (
    <ValueToolSheet tools={tools} name="change-volume" title={t.audioProducer.volume}>
      <NumericalScrollWheel
        aria-label={t.audioProducer.volume}
        min={volumeFactory.min}
        max={volumeFactory.max}
        step={0.1}
        decimals={0}
        continuous
        value={volume}
        defaultValue={volumeFactory.value}
        valueFormatter={volumeText}
        onChanged={tools.change}
      />
    </ValueToolSheet>
  )
}

export function RenameSheet({ tools }: Props) {
  const area = useSubState(CompositionAreaState)
  const track = useSubState(ProjectState, ({ project }) => selectedTrack(area, project))
  // As with fades, the track can vanish while its sheet is open.
  if (!track) return null
  // The field starts with the explicit name only; the hint is the name that the track has without
  // one. Submitting from the keyboard confirms just as the button does.
  return (
    <ValueToolSheet tools={tools} name="rename-track" title={t.studio.renameTrack}>
      <Input
        autoFocus
        clearButton
        enterKeyHint="done"
        aria-label={t.studio.renameTrack}
        initialText={track.nameExplicit ?? ''}
        hintText={track.copy({ nameExplicit: undefined }).name}
        onChange={tools.change}
        onSubmitted={() => void tools.confirm()}
      />
    </ValueToolSheet>
  )
}
