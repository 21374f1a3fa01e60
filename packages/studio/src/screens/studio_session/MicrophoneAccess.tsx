import type { PermissionService } from '../../app/device/PermissionService.ts'
import { t } from '../../i18n/strings.ts'
import { AsyncTextButton } from '../../ui/controls/AsyncTextButton.tsx'
import { Button } from '../../ui/controls/Button.tsx'
import { CtaDialog } from '../../ui/modal/Modal.ts'
import { showModal } from '../../ui/modal/showModal.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'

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
