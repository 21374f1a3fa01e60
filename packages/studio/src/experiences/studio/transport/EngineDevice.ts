import type { AudioController } from '@quavella/acp/audio/transport/AudioController'
import { ignored } from '@quavella/qutils/promises'

/** Takes the sound device while the studio is on screen, and leaves it to others while it isn't. */
export class EngineDevice {
  private readonly audioController: Pick<AudioController, 'pause' | 'resume' | 'suspend'>
  private wanted = false
  /** Each change waits for the one before: a quick look at another page must not leave the engine without sound. */
  private settled: Promise<void> = Promise.resolve()

  constructor(audioController: Pick<AudioController, 'pause' | 'resume' | 'suspend'>) {
    this.audioController = audioController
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
    this.settled = ignored(this.settled.then(() => this.settle(wanted)))
  }

  private async settle(wanted: boolean): Promise<void> {
    if (wanted !== this.wanted) return
    if (wanted) await this.audioController.resume()
    else {
      await this.audioController.pause()
      await this.audioController.suspend()
    }
  }
}
