import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'

interface Parts {
  readonly audioController: Pick<AudioController, 'pause' | 'resume' | 'suspend'>
  readonly snackBarService: Pick<SnackBarService, 'showSnackBarAndReportError'>
}

/** Takes the sound device while the studio is on screen, and leaves it to others while it isn't. */
export class EngineDevice {
  /** The page has one device, and the studio may open again before it has been given back. */
  private static wanted = false
  /** Each change waits for the one before: a quick look at another page must not leave the engine without sound. */
  private static settled: Promise<unknown> = Promise.resolve()
  private readonly parts: Parts

  constructor(parts: Parts) {
    this.parts = parts
  }

  /** Answers how to give the device back, which stops the song. */
  connect(): () => void {
    const follow = () => this.want(!document.hidden)
    document.addEventListener('visibilitychange', follow)
    follow()
    return () => {
      document.removeEventListener('visibilitychange', follow)
      this.want(false)
    }
  }

  private want(wanted: boolean): void {
    const { audioController } = this.parts
    EngineDevice.wanted = wanted
    // The song stops at once, whatever the device is still busy with.
    const paused = wanted || this.tellFailure(() => audioController.pause())
    EngineDevice.settled = Promise.all([EngineDevice.settled, paused]).then(() =>
      this.tellFailure(() => this.settle(wanted)),
    )
  }

  private async settle(wanted: boolean): Promise<void> {
    const { audioController } = this.parts
    if (wanted !== EngineDevice.wanted) return
    await (wanted ? audioController.resume() : audioController.suspend())
  }

  private tellFailure(work: () => Promise<unknown>): Promise<boolean> {
    return tellFailure(this.parts.snackBarService, work)
  }
}
