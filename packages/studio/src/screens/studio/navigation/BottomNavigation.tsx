/*
 * Draws the row of things to add to a song and passes each press on to the caller; it keeps no
 * state of its own. The press handler common to all items sits on the row in the capture phase,
 * which is why it runs before the handler of the item itself.
 */
import type { ReactNode, Ref } from 'react'
import { t } from '../../../i18n/strings.ts'
import { IconOverLabel } from '../../../ui/lists/IconOverLabel.tsx'
import type { TamaroIconName } from '../../../ui/themes/TamaroIconName.ts'
import type { Instrument } from '../../studio_session/instruments.ts'
import styles from './Navigation.module.css'
import { ScrollingBottomNavigationBar } from './ScrollingBottomNavigationBar.tsx'

interface Props {
  /** Comes before each of the others. */
  onPressItem?: () => void
  onLoops: () => void
  onInstrument: (instrument: Instrument) => void
  onVoice: () => void
  onImport: () => void
  /** The item that beginners are led to. */
  loopsRef?: Ref<HTMLDivElement>
  /**
   * Further items, placed after the built-in ones at the end of the row.
   */
  children?: ReactNode
}

/** What one can add to the song. */
export function BottomNavigation({
  onPressItem,
  onLoops,
  onInstrument,
  onVoice,
  onImport,
  loopsRef,
  children,
}: Props) {
  // Called as a plain function, not used as a component: a component defined in here would be a
  // new type at each render and mount its items anew. `name` tells the caller what was pressed,
  // since icons repeat: Bass and Guitar share one, as do Synth and Keys.
  const instrument = (icon: TamaroIconName, label: string, name: Instrument) => (
    <IconOverLabel icon={icon} label={label} onPress={() => onInstrument(name)} />
  )
  return (
    <nav className={styles.navigation}>
      <ScrollingBottomNavigationBar onPressItem={onPressItem}>
        <div ref={loopsRef}>
          <IconOverLabel icon="music" label="Loops" onPress={onLoops} />
        </div>
        {instrument('instrumentDrums', 'Drums', 'drums')}
        <IconOverLabel icon="mic" label="Voice" onPress={onVoice} />
        {instrument('instrumentGuitar', 'Bass', 'bass')}
        {instrument('instrumentSynth', 'Synth', 'synth')}
        <IconOverLabel icon="arrowDown" label={t.studio.import} onPress={onImport} />
        {instrument('instrumentGuitar', 'Guitar', 'guitar')}
        {instrument('instrumentBrass', 'Orchestral', 'orchestral')}
        {instrument('instrumentSynth', 'Keys', 'keys')}
        {children}
      </ScrollingBottomNavigationBar>
    </nav>
  )
}
