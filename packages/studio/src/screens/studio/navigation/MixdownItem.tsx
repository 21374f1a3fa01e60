import { ignored } from '@quavella/qutils/promises'
import { useEffect, useState } from 'react'
import { tellFailure } from '../../../ui/error_reporting/tellFailure.ts'
import { IconOverLabel } from '../../../ui/lists/IconOverLabel.tsx'
import type { StudioSession } from '../../studio_session/StudioSession.ts'
import { shareMixdown } from './shareMixdown.ts'

/** For those who make the app: the song as this device sounds it, without the service. */
export function MixdownItem({ session }: { session: StudioSession }) {
  const { snackBarService, userService } = session.needs
  const [isShown, setShown] = useState(false)
  useEffect(() => void ignored(userService.isQuavellaUser().then(setShown)), [userService])
  const share = () => tellFailure(snackBarService, () => shareMixdown(session))
  return isShown && <IconOverLabel icon="arrowUp" label="Mixdown" onPress={share} />
}
