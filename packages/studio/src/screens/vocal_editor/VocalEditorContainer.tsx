/*
 * Shows the vocal editor of one track and turns what the user does into edits. Track, key, tempo,
 * presets and recording state come from the store and are passed down to the tuner card, the
 * carousel and the record button. Switching the tuner and choosing a sound go back to the store as
 * persisted commands with an undo name, while the tuner's strength and the presses on the record
 * button go to a `VocalSession`. That session is connected first and then armed for the track.
 */
import { RecordingController } from '@quavella/acp/audio/recording/RecordingController'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { PresetsState } from '@quavella/acp/presets/PresetsState'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { MusicKey } from '@quavella/qpitch/MusicKey'
import type { Preset } from '@quavella/qproject/presets/Preset'
import { useEffect, useState } from 'react'
import { t } from '../../i18n/strings.ts'
import { PushStudioEditor } from '../../song/workspace/StudioState.ts'
import { ScrollIndicator } from '../../ui/controls/ScrollIndicator.tsx'
import { SplitViewCloseButton } from '../../ui/controls/SplitViewCloseButton.tsx'
import { SplitViewBottomScaffold } from '../../ui/split_view/SplitViewBottomScaffold.tsx'
import { useSubState } from '../../ui/store/useSubState.ts'
import { changePreset } from '../preset_browser/changePreset.ts'
import type { EditorProps } from '../studio_session/EditorProps.ts'
import { ActivePresetIndicator } from './ActivePresetIndicator.tsx'
import { RecordingButton } from './RecordingButton.tsx'
import styles from './VocalEditor.module.css'
import { VocalPresetCarousel } from './VocalPresetCarousel.tsx'
import { VocalSession } from './VocalSession.ts'
import { VocalTunerCard } from './VocalTunerCard.tsx'
import { resolvedVocalCuratedPresets } from './vocal_curated_presets.ts'
import {
  defaultStrength,
  enableVocalTuner,
  findVocalTuner,
  isVocalTunerOn,
  setVocalTunerOn,
} from './vocal_tuner_commands.ts'

/**
 * Used where the song has no key, both for the label and for enabling the tuner.
 */
const cMajor = MusicKey.getByShortName('C') as MusicKey

/**
 * Major and minor get a translated label with the name of the tonic; any other kind falls back on
 * the short name of the key.
 */
function nameOf(key: MusicKey): string {
  const pitch = key.tonic.name
  if (key.majMin === 'major') return t.contributor.musicKeyMaj({ pitch })
  return key.majMin === 'minor' ? t.contributor.musicKeyMin({ pitch }) : key.shortName
}

/** Where one sings: the sound of the voice, and a button that records it. */
export function VocalEditorContainer({ session, editorController, trackId }: EditorProps) {
  const { store, audioController, needs } = session
  // Held in state so that renders share one session. Made anew in each render, it would set off
  // both effects below every time.
  const [vocals] = useState(() => {
    const recordingController = needs.audioEngineService.getController(RecordingController)
    return new VocalSession({ ...needs, store, audioController, recordingController })
  })
  // Stands before arming because the effects of a component run in the order in which they are
  // written.
  useEffect(() => vocals.connect(), [vocals])
  // Runs again when the editor is given another track, while the connection stays as it is.
  useEffect(() => vocals.arm(trackId), [vocals, trackId])

  const isRecording = useSubState(AudioState, ({ recordingState }) => recordingState.status === 'recording')
  const presets = useSubState(PresetsState)
  // Can be undefined, for example once the track has been removed, so what is derived from it
  // below allows for that.
  const track = useSubState(ProjectState, ({ project }) => project.getTrack(trackId))
  const key = useSubState(ProjectState, ({ project }) => project.key ?? cMajor)
  // Gives the record button the length of a bar: 4 beats at 2 beats per second make 2 seconds.
  const tempo = useSubState(ProjectState, ({ project }) => project.tempo)
  const tuner = track && findVocalTuner(track)
  // The catalogue's entry is preferred. The preset held by the track steps in when the catalogue
  // doesn't have the id, so a name can still be shown.
  const preset = track && (presets.getPresetById(track.trackPreset.id) ?? track.trackPreset)

  function toggleTuner(isOn: boolean) {
    if (!track) return
    // A track without a tuner has it enabled with the song's key and the presets; one that is
    // already there is switched by its id.
    const command = tuner ? setVocalTunerOn(tuner.id, isOn, trackId) : enableVocalTuner(key, presets, track)
    // Follows the command and not just the switch: without a tuner the command enables one
    // whatever `isOn` says, so the undo name has to say so too.
    const isEnabling = isOn || !tuner
    const undoName = isEnabling ? t.contributor.enableVocalTuner : t.contributor.disableVocalTuner
    void store.perform(command, 'persist', undoName)
  }
  // The sound is changed on the track itself; the name and the active entry then follow from the
  // store.
  const apply = (chosen: Preset) =>
    void store.perform(changePreset(trackId, chosen), 'persist', t.contributor.applyPreset(chosen))

  const body = (
    <div className={styles.editor}>
      <ScrollIndicator
        axis="vertical"
        fadeLength={40}
        color="var(--background-elevated-base)"
        className={styles.frame}
      >
        <div className={styles.sound}>
          <VocalTunerCard
            isOn={isVocalTunerOn(tuner)}
            strength={tuner?.params.get('strength') ?? defaultStrength}
            keyLabel={nameOf(key)}
            onToggle={toggleTuner}
            onStrength={(value, isFinal) => void vocals.setStrength(trackId, value, isFinal)}
          />
          <ActivePresetIndicator
            name={preset?.displayName}
            onPress={() => void store.perform(new PushStudioEditor('presetBrowser'))}
          />
          <VocalPresetCarousel
            presets={resolvedVocalCuratedPresets(presets)}
            activeId={track?.trackPreset.id}
            onApply={apply}
          />
        </div>
      </ScrollIndicator>
      <RecordingButton
        isRecording={isRecording}
        barSeconds={tempo.timeSignature.beatsPerBar / tempo.beatsPerSecond}
        onPress={(time) => void vocals.press(time)}
      />
    </div>
  )
  // The close button asks the controller to collapse the view and performs no command of its own.
  return (
    <SplitViewBottomScaffold
      editor="vocalEditor"
      editorController={editorController}
      header={<SplitViewCloseButton onPress={() => void editorController.collapseEditorView()} />}
      body={body}
    />
  )
}
