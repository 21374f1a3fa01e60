import type { PermissionService } from '../../../applications/device/PermissionService.ts'
import { t } from '../../../i18n/strings.ts'
import { AsyncTextButton } from '../../../mechanisms/controls/AsyncTextButton.tsx'
import { Button } from '../../../mechanisms/controls/Button.tsx'
import { CtaDialog } from '../../../mechanisms/modal/Modal.ts'
import { showModal } from '../../../mechanisms/modal/showModal.ts'
import type { SnackBarService } from '../../../mechanisms/snack_bar/SnackBarService.tsx'

interface Needs {
  readonly permissionService: Pick<PermissionService, 'requestMicrophonePermission'>
  readonly snackBarService: Pick<SnackBarService, 'showSnackBar'>
}

/** Asks for the microphone when somebody is about to record, and says so when it is refused. */
export class MicrophoneAccess {
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
  }

  async ask(): Promise<boolean> {
    if (await this.needs.permissionService.requestMicrophonePermission()) return true
    const trailing = <AsyncTextButton onPress={explainSettings}>{t.studio.openSettings}</AsyncTextButton>
    void this.needs.snackBarService.showSnackBar(t.studio.microphonePermission, { duration: 5000, trailing })
    return false
  }
}

/** A page can't open the settings that hold what was refused: it can only say where they are. */
const explainSettings = (): Promise<void> =>
  showModal(
    new CtaDialog<void>({
      title: t.studio.microphonePermission,
      content: () => t.studio.microphoneHelp,
      actions: (close) => (
        <Button primary onPress={() => close()}>
          {t.organizer.ok}
        </Button>
      ),
    }),
  )
