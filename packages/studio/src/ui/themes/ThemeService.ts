import { asapScheduler, observeOn, Subject } from 'rxjs'

const themeModes = ['system', 'light', 'dark'] as const
export type ThemeMode = (typeof themeModes)[number]

const key = 'theme_mode'

export function readThemeMode(): ThemeMode {
  try {
    return themeModes.find((mode) => mode === localStorage.getItem(key)) ?? 'system'
  } catch {
    // The browser lets pages keep nothing. The app says so itself, in whatever colours.
    return 'system'
  }
}

export function showThemeMode(mode: ThemeMode): void {
  document.documentElement.style.colorScheme = mode === 'system' ? '' : mode
}

/** The appearance that the user chose on this device. */
export class ThemeService {
  readonly #modes = new Subject<ThemeMode>()
  #mode = readThemeMode()

  /** Every mode from now on, also one that is current already. */
  readonly stream = this.#modes.pipe(observeOn(asapScheduler))

  get mode(): ThemeMode {
    return this.#mode
  }

  readonly switchTheme = (mode: ThemeMode): void => {
    this.#mode = mode
    localStorage.setItem(key, mode)
    this.#modes.next(mode)
  }
}
