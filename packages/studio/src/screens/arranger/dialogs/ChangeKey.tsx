/*
 * Lets somebody choose a new key for the song with two scroll wheels, one for the tonic and one
 * for major or minor, and say whether the audio is to follow. The choices are held here until the
 * dialog is done; only then are tonic and mode put together into one key and handed out. Closing
 * instead changes nothing through this component.
 */
import { type MajMin, MusicKey } from '@quavella/qpitch/MusicKey'
import { PitchClass } from '@quavella/qpitch/PitchClass'
import { useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import { ItemScrollWheel } from '../../../ui/scroll_wheel/ItemScrollWheel.tsx'
import { StandardScrollWheelItem } from '../../../ui/scroll_wheel/StandardScrollWheelItem.tsx'
import { SongDialog } from './SongDialog.tsx'

interface Props {
  /** That of the song so far. */
  musicKey: MusicKey | undefined
  onClose: () => void
  /**
   * Gets the key as chosen, even if it is the one the song had already.
   */
  onDone: (key: MusicKey, adjustsAudio: boolean) => Promise<void>
}

const modes: readonly MajMin[] = ['major', 'minor']
const nameOf = (mode: MajMin) => (mode === 'minor' ? t.studio.minor : t.studio.major)

export function ChangeKey({ musicKey, onClose, onDone }: Props) {
  // Read only when the dialog opens: a later change of `musicKey` does not move the wheels. A song
  // without a key starts at the first pitch class.
  const [tonic, setTonic] = useState(() => musicKey?.tonic ?? (PitchClass.chromatic[0] as PitchClass))
  // Whatever is not minor starts as major, a missing key included, since the wheel offers only
  // these two.
  const [mode, setMode] = useState<MajMin>(musicKey?.majMin === 'minor' ? 'minor' : 'major')
  const [adjustsAudio, setAdjustsAudio] = useState(true)
  return (
    <SongDialog
      title={t.studio.changeProjectKey}
      onClose={onClose}
      onDone={() => onDone(MusicKey.getByPitch(tonic, mode), adjustsAudio)}
      adjustLabel={t.studio.adjustAudioKey}
      adjustsAudio={adjustsAudio}
      onAdjustsAudio={setAdjustsAudio}
    >
      <ItemScrollWheel
        aria-label={t.studio.changeProjectKey}
        data-testid="pitch_scroll_wheel"
        items={PitchClass.chromatic}
        value={tonic}
        defaultValue={PitchClass.chromatic[0] as PitchClass}
        itemWidth={40}
        onChanged={setTonic}
        itemBuilder={(item) => <StandardScrollWheelItem selected={item === tonic} text={item.name} />}
      />
      <ItemScrollWheel<MajMin>
        aria-label={`${t.studio.major}, ${t.studio.minor}`}
        data-testid="majmin_scroll_wheel"
        items={modes}
        value={mode}
        defaultValue="major"
        itemWidth={60}
        onChanged={setMode}
        itemBuilder={(item) => <StandardScrollWheelItem selected={item === mode} text={nameOf(item)} />}
      />
    </SongDialog>
  )
}
