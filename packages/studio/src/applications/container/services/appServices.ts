import { ThemeService } from '../../../mechanisms/themes/ThemeService.ts'
import type { FactoriesOf } from '../Services.ts'

/** What the app does beside the music: reports, usage, messages, flags, the device. */
export interface AppServices {
  ThemeService: ThemeService
}

export const appServices: FactoriesOf<AppServices> = {
  ThemeService: () => new ThemeService(),
}
