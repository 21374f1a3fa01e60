import { asapScheduler, observeOn, Subject } from 'rxjs'

export type ThemeMode = 'system' | 'light' | 'dark'

/** The appearance that the user chose, for as long as the app runs. */
export class ThemeService {
  readonly #modes = new Subject<ThemeMode>()
  #mode: ThemeMode = 'system'

  /** Every mode from now on, also one that is current already. */
  readonly stream = this.#modes.pipe(observeOn(asapScheduler))

  get mode(): ThemeMode {
    return this.#mode
  }

  readonly switchTheme = (mode: ThemeMode): void => {
    this.#mode = mode
    this.#modes.next(mode)
  }
}
