import type { AudioPreviewController } from '@quavella/acp/audio/mixdown/AudioPreviewController'
import { ignored } from '@quavella/qutils/promises'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { BehaviorSubject } from 'rxjs'

export type PreviewState = 'loading' | 'notPlaying' | 'playing'

/** What is to be heard of an item. */
export type PreviewSound = Omit<Parameters<AudioPreviewController['startPreview']>[0], 'id'>

interface Previewed<Item> {
  /** The one that was asked for last, unless it has been stopped. */
  readonly item: Item | undefined
  readonly state: PreviewState
}

interface Needs<Item> {
  readonly audioPreviewController: Pick<AudioPreviewController, 'startPreview' | 'stopPreview'>
  /** Gives none when there is nothing to hear. The signal says that somebody else is wanted by now. */
  readonly prepare: (item: Item, signal: AbortSignal) => Promise<PreviewSound | undefined>
  readonly onFailure: (error: unknown, item: Item) => void
  /** Has the service make what an item sounds like. */
  readonly getReady: (item: Item, signal: AbortSignal) => Promise<void>
}

/** In milliseconds: what starts sooner never shows that it loads. */
const loadingShowsAfter = 300
/** In milliseconds, at most: what ends by itself is heard to its end. */
const wayToLoudspeaker = 500
/** The service keeps some of its processors for what the user touches. */
const mostMadeAtOnce = 3

/** Lets people hear the items of a list: one at a time, the one that they asked for last. */
export class Previews<Item> {
  readonly previewed = new BehaviorSubject<Previewed<Item>>({ item: undefined, state: 'notPlaying' })
  private readonly needs: Needs<Item>
  private attempt = new AbortController()
  private looking = new AbortController()
  /** Of the preview that sounds, or is about to. */
  private playingId: string | undefined

  constructor(needs: Needs<Item>) {
    this.needs = needs
  }

  async start(item: Item): Promise<void> {
    const { attempt, silence } = this.replace()
    const { signal } = attempt
    const show = (state: PreviewState) => {
      if (!signal.aborted) this.previewed.next({ item, state })
    }
    show('notPlaying')
    const timer = setTimeout(show, loadingShowsAfter, 'loading')
    try {
      const [sound] = await Promise.all([this.needs.prepare(item, signal), silence])
      if (signal.aborted) return
      if (!sound) return await this.stop()
      const id = createUuid()
      this.playingId = id
      await this.needs.audioPreviewController.startPreview({ ...sound, id })
      show('playing')
      const end = () => signal.aborted || void this.stop()
      if (!sound.loop) setTimeout(end, 1000 * sound.duration + wayToLoudspeaker)
    } catch (error) {
      if (signal.aborted) return
      await this.stop()
      this.needs.onFailure(error, item)
    } finally {
      clearTimeout(timer)
    }
  }

  async stop(): Promise<void> {
    const { silence } = this.replace()
    this.previewed.next({ item: undefined, state: 'notPlaying' })
    await silence
  }

  /** Lets what the user looks at get ready, so that a touch is heard at once. */
  async lookAt(items: readonly Item[]): Promise<void> {
    this.looking.abort()
    this.looking = new AbortController()
    const { signal } = this.looking
    const waiting = [...items]
    const getReady = async () => {
      for (let item = waiting.shift(); item && !signal.aborted; item = waiting.shift()) {
        await ignored(this.needs.getReady(item, signal))
      }
    }
    await Promise.all(Array.from({ length: mostMadeAtOnce }, getReady))
  }

  private replace() {
    this.attempt.abort()
    this.attempt = new AbortController()
    const { playingId } = this
    this.playingId = undefined
    // One that could not start is refused, and silent all the same.
    const silence =
      playingId === undefined
        ? Promise.resolve()
        : ignored(this.needs.audioPreviewController.stopPreview(playingId))
    return { attempt: this.attempt, silence }
  }
}
