import { Listeners } from '@quavella/qutils/Listeners'

export type SkipDirection = 'next' | 'previous'

interface Song {
  readonly title: string
  /** In seconds, where it is known. */
  readonly duration?: number | undefined
  readonly artwork?: string | undefined
}

/** In seconds, for the buttons of the system that wind. */
const windingStep = 10

/**
 * Plays finished songs as the system's media player does: they go on in the background, and obey its media keys and
 * lock screen.
 */
export class AudioPlayerHandler {
  /** Something starts, stops or ends. */
  readonly changes = new Listeners()
  readonly completions = new Listeners()
  readonly skips = new Listeners<SkipDirection>()
  private readonly player = new Audio()
  private readonly session: MediaSession | undefined = navigator.mediaSession
  private isHeld = false

  constructor() {
    const { player } = this
    player.preload = 'auto'
    for (const event of ['playing', 'pause', 'ended', 'error', 'emptied', 'seeked', 'durationchange']) {
      player.addEventListener(event, () => this.publish())
    }
    player.addEventListener('ended', () => this.completions.call())
    this.obeySystem()
  }

  get isPlaying(): boolean {
    const { paused, ended, error } = this.player
    return !paused && !ended && !error
  }

  /** In seconds. */
  get position(): number {
    return this.player.currentTime
  }

  /** Calls back in each frame while the song plays, and whenever it has been moved. */
  readonly positionStream = {
    subscribe: (listener: (seconds: number) => void) => {
      let frame = 0
      const follow = () => {
        cancelAnimationFrame(frame)
        listener(this.position)
        if (this.isPlaying) frame = requestAnimationFrame(follow)
      }
      follow()
      const stop = this.changes.add(follow)
      const unsubscribe = () => {
        cancelAnimationFrame(frame)
        stop()
      }
      return { unsubscribe }
    },
  }

  setUrl(url: string, { title, duration, artwork }: Song): void {
    this.player.src = url
    if (!this.session) return
    const fallback = new URL(`${import.meta.env.BASE_URL}icons/icon-512.png`, location.href).href
    const cover = artwork?.trim()
    const src = cover && URL.canParse(cover, document.baseURI) ? cover : fallback
    this.session.metadata = new MediaMetadata({ title, artwork: [{ src }] })
    this.tellPosition(duration)
  }

  async play(): Promise<void> {
    try {
      await this.player.play()
    } catch (error) {
      // Another song, or a pause, came first.
      if (!(error instanceof DOMException && error.name === 'AbortError')) throw error
    }
  }

  pause(): void {
    this.player.pause()
  }

  /**
   * Pauses, and heeds no key of the system until the answer is called. To take the handlers away is not enough: browsers
   * then play by themselves.
   */
  hold(): () => void {
    this.pause()
    this.isHeld = true
    return () => {
      this.isHeld = false
    }
  }

  /** Lets go of the song: no key of the system starts it again. */
  stop(): void {
    this.player.removeAttribute('src')
    this.player.load()
    if (this.session) this.session.metadata = null
  }

  /**
   * Whether the song begins anew when it ends, and completes nothing. A busy browser may pause what is only told to play
   * again by then.
   */
  set repeats(repeats: boolean) {
    this.player.loop = repeats
  }

  seek(seconds: number): void {
    this.player.currentTime = seconds
  }

  private obeySystem(): void {
    const wind = (seconds: number) => () => this.seek(Math.max(0, this.position + seconds))
    const actions: Partial<Record<MediaSessionAction, MediaSessionActionHandler>> = {
      play: () => void (this.player.src && this.play()),
      pause: () => this.pause(),
      stop: () => this.pause(),
      nexttrack: () => this.skips.call('next'),
      previoustrack: () => this.skips.call('previous'),
      seekbackward: wind(-windingStep),
      seekforward: wind(windingStep),
      seekto: ({ seekTime }) => seekTime !== undefined && this.seek(seekTime),
    }
    for (const [action, handler] of Object.entries(actions)) {
      try {
        this.session?.setActionHandler(action as MediaSessionAction, (details) => {
          if (!this.isHeld) handler(details)
        })
      } catch {
        // Browsers differ in the buttons that they know.
      }
    }
  }

  private publish(): void {
    if (this.session) this.session.playbackState = this.isPlaying ? 'playing' : 'paused'
    this.tellPosition(this.player.duration)
    this.changes.call()
  }

  private tellPosition(duration = Number.NaN): void {
    if (!Number.isFinite(duration)) return
    this.session?.setPositionState({ duration, position: Math.min(this.position, duration) })
  }
}
