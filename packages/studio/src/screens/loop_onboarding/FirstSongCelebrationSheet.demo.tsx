import { useState } from 'react'
import { FirstSongCelebrationSheet } from './FirstSongCelebrationSheet.tsx'

/** Each press on a button shows the other kind of sheet, from its beginning. */
export function FirstSongCelebration() {
  const [canInvite, setCanInvite] = useState(true)
  const again = () => setCanInvite(!canInvite)
  const nothing = () => {}
  return (
    <FirstSongCelebrationSheet
      key={String(canInvite)}
      canInvite={canInvite}
      onInvite={nothing}
      onAddDrums={nothing}
      onAddSynth={nothing}
      onRecordVocals={nothing}
      onDismiss={again}
    />
  )
}
