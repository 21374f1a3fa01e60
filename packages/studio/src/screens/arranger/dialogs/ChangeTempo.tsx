import { useRef, useState } from 'react'
import { t } from '../../../i18n/strings.ts'
import { Button } from '../../../ui/controls/Button.tsx'
import { RoundIconButton } from '../../../ui/controls/RoundIconButton.tsx'
import { NumericalScrollWheel } from '../../../ui/scroll_wheel/NumericalScrollWheel.tsx'
import styles from './SongDialog.module.css'
import { SongDialog } from './SongDialog.tsx'
import { bpmOfTaps, recentTaps } from './tapTempo.ts'

interface Props {
  /** That of the song so far. */
  songBpm: number
  onClose: () => void
  onDone: (bpm: number, adjustsAudio: boolean) => Promise<void>
}

const [slowest, fastest, usual] = [30, 300, 120]

export function ChangeTempo({ songBpm, onClose, onDone }: Props) {
  const [chosen, setChosen] = useState<number>()
  const [adjustsAudio, setAdjustsAudio] = useState(true)
  const taps = useRef<readonly number[]>([])
  const bpm = chosen ?? Math.round(songBpm)
  const choose = (value: number) => setChosen(Math.min(Math.max(Math.trunc(value), slowest), fastest))

  function tap() {
    taps.current = recentTaps(taps.current, performance.now())
    const tapped = bpmOfTaps(taps.current)
    if (tapped !== undefined) choose(tapped)
  }

  return (
    <SongDialog
      title={t.studio.changeBpm}
      onClose={onClose}
      // A song between two whole tempos stays there unless the user chooses another one.
      onDone={() => onDone(chosen ?? songBpm, adjustsAudio)}
      adjustLabel={t.studio.adjustAudioTempo}
      adjustsAudio={adjustsAudio}
      onAdjustsAudio={setAdjustsAudio}
    >
      <div className={styles.tempo}>
        <RoundIconButton
          icon="minus"
          aria-label={`${bpm - 1}`}
          data-testid="change_tempo_decrement"
          onPress={bpm > slowest ? () => choose(bpm - 1) : undefined}
        />
        <output className={styles.bpm}>{bpm}</output>
        <RoundIconButton
          icon="add"
          aria-label={`${bpm + 1}`}
          data-testid="change_tempo_increment"
          onPress={bpm < fastest ? () => choose(bpm + 1) : undefined}
        />
      </div>
      <NumericalScrollWheel
        aria-label={t.studio.changeBpm}
        min={slowest}
        max={fastest}
        step={1}
        value={bpm}
        defaultValue={usual}
        decimals={0}
        onChanged={choose}
      />
      <div className={styles.tap}>
        <Button minimumDuration={0} onPress={tap}>
          {t.studio.tapTempo}
        </Button>
      </div>
    </SongDialog>
  )
}
