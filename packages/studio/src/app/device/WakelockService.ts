/** Keeps the screen on, as while somebody plays along and touches nothing. */
export class WakelockService {
  private isWanted = false
  private lock: WakeLockSentinel | undefined

  constructor() {
    // The browser takes the lock away from a hidden page, and does not give it back.
    document.addEventListener('visibilitychange', () => this.ask())
  }

  async enable(): Promise<void> {
    this.isWanted = true
    await this.ask()
  }

  async disable(): Promise<void> {
    this.isWanted = false
    await this.lock?.release()
  }

  private async ask(): Promise<void> {
    if (!this.isWanted || document.hidden || this.isHeld) return
    // A phone that saves its battery says no.
    const lock = await navigator.wakeLock.request().catch(() => undefined)
    // Meanwhile it may have been given up, or asked for again.
    if (this.isWanted && !this.isHeld) this.lock = lock
    else await lock?.release()
  }

  private get isHeld(): boolean {
    return this.lock?.released === false
  }
}
