import type { PermissionService } from '../../../applications/device/PermissionService.ts'
import { t } from '../../../i18n/strings.ts'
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
    void this.needs.snackBarService.showSnackBar(t.studio.microphonePermission, { duration: 5000 })
    return false
  }
}
