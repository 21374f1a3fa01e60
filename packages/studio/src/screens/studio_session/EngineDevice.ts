import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { tellFailure } from '../../ui/error_reporting/tellFailure.ts'
import type { SnackBarService } from '../../ui/snack_bar/SnackBarService.tsx'

interface Parts {
  readonly audioController: Pick<AudioController, 'pause' | 'resume' | 'suspend'>
  readonly snackBarService: Pick<SnackBarService, 'showSnackBarAndReportError'>
}

/** Takes the sound device while the studio is on screen, and leaves it to others while it isn't. */
export class EngineDevice {
  private readonly parts: Parts
  private wanted = false
  /** Each change waits for the one before: a quick look at another page must not leave the engine without sound. */
  private settled: Promise<unknown> = Promise.resolve()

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
    this.wanted = wanted
    const settle = () => this.settle(wanted)
    this.settled = this.settled.then(() => tellFailure(this.parts.snackBarService, settle))
  }

  private async settle(wanted: boolean): Promise<void> {
    const { audioController } = this.parts
    if (wanted !== this.wanted) return
    if (wanted) await audioController.resume()
    else {
      await audioController.pause()
      await audioController.suspend()
    }
  }
}
