import type { AudioSupply, AudioWanted } from '@quavella/korvane_flat/FlatAudio'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { RenderedBlock } from '@quavella/korvane_flat/FlatEvent'
import { AudioContent } from '../audio/AudioContent.ts'
import { AudioContents } from '../audio/AudioContents.ts'
import type { Post } from '../capture/Take.ts'
import { SmoothedValue } from '../dsp/SmoothedValue.ts'
import { clear, mix } from '../dsp/sound.ts'
import { atOnce, type Supplier } from '../workshop/Supplier.ts'
import { OfflineRender } from './OfflineRender.ts'
import { Runtime } from './Runtime.ts'

interface Playing {
  readonly runtime: Runtime
  /** Falls to 0 once the runtime is disposed. */
  readonly level: SmoothedValue
  disposed: boolean
  render: OfflineRender | undefined
}

interface Suppliers {
  /** Gets ready what effects are made of. */
  readonly effects?: Supplier | undefined
  /** Sends the audio that is wanted. Without it, audio comes by itself. */
  readonly order?: ((wanted: AudioWanted, transfer: ArrayBuffer[]) => void) | undefined
  /** Samples that the engine holds at a time, as long as it needs no more at once. */
  readonly mostSamples?: number | undefined
}

/** Audio is ordered so many seconds before it sounds, the first of it before all other. */
const soon = 0.3
const later = 4
const secondsBetweenSurveys = 0.25
const changesPlans: ReadonlySet<FlatCommand['type']> = new Set([
  'ProjectLoad',
  'ProjectChange',
  'TransportPlay',
  'TransportSeek',
  'TransportSetCycleMode',
  'TransportRecord',
  'UserSetKeys',
])

/** All runtimes with the audio they share, behind one stream of commands. Every host drives one engine. */
export class Engine {
  private readonly sampleRate: number
  private readonly post: Post
  private readonly suppliers: Suppliers
  private readonly contents: AudioContents
  /** Leaders come before those that follow them. */
  private playing: Playing[] = []
  private framesSinceSurvey = 0
  /** Renders whose audio has not come yet. */
  private waiting: FlatCommand[] = []
  private readonly left = new Float32Array(128)
  private readonly right = new Float32Array(128)

  constructor(sampleRate: number, post: Post, suppliers: Suppliers = {}) {
    this.sampleRate = sampleRate
    this.post = post
    this.suppliers = suppliers
    this.contents = new AudioContents(suppliers.mostSamples)
  }

  /** Answers every command, also one that fails. Call it between blocks. */
  handle(command: FlatCommand): void {
    const { transaction } = command
    try {
      if (command.type === 'RenderNext' && this.lacksAudioFor(command.runtime)) {
        this.waiting.push(command)
        return
      }
      const block = this.perform(command)
      if (!block) this.post({ type: 'CommandResult', transaction })
      else
        this.post(
          { type: 'CommandResult', transaction, block },
          block.channels.map((channel) => channel.buffer as ArrayBuffer),
        )
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error)
      this.post({ type: 'CommandResult', transaction, error: message })
    }
    if (changesPlans.has(command.type)) this.survey()
    else if (command.type === 'UserStartNote') {
      this.find(command.runtime)?.runtime.wantPlayed(command.track)
      this.order()
    }
  }

  /** Takes audio, asked for or not. Call it between blocks. */
  supply(supply: AudioSupply): void {
    const { audio } = supply
    if (supply.type === 'AudioRelease') this.contents.release(audio)
    else if (supply.type === 'AudioBlock') this.contents.setBlock(supply, supply.channels)
    else {
      const { channels, frames, blockFrames } = supply
      this.contents.announce(audio, new AudioContent(this.sampleRate, channels, frames, blockFrames))
      this.survey()
    }
    for (const command of this.waiting.splice(0)) this.handle(command)
  }

  /** Fills a block of at most 128 frames. `frame` is that of the audio clock at which it begins. */
  render(
    input: readonly Float32Array[],
    left: Float32Array,
    right: Float32Array,
    frames: number,
    frame: number,
  ): void {
    clear(left, right, frames)
    let kept = 0
    for (let i = 0; i < this.playing.length; i++) {
      const playing = this.playing[i] as Playing
      clear(this.left, this.right, frames)
      playing.runtime.render(input, this.left, this.right, frames, frame)
      const from = playing.level.value
      const to = playing.level.skip(frames)
      mix(this.left, left, frames, from, to)
      mix(this.right, right, frames, from, to)
      if (to > 0) this.playing[kept++] = playing
      else playing.runtime.release()
    }
    if (kept < this.playing.length) this.playing.length = kept
    this.framesSinceSurvey += frames
    if (this.framesSinceSurvey > secondsBetweenSurveys * this.sampleRate) this.survey()
  }

  /** Forgets what rings on behind songs that stand: nobody hears it for a while. */
  rest(): void {
    for (const { disposed, runtime } of this.playing) {
      if (disposed) runtime.release()
      else runtime.rest()
    }
    this.playing = this.playing.filter(({ disposed }) => !disposed)
  }

  /** Orders the audio that is needed soon, and gives back what hasn't been needed for long. */
  private survey(): void {
    this.framesSinceSurvey = 0
    if (!this.suppliers.order) return
    this.contents.beginSurvey()
    for (const { runtime } of this.playing) runtime.want(soon)
    for (const { runtime } of this.playing) runtime.wantKeys()
    for (const { runtime } of this.playing) runtime.want(later)
    this.order()
  }

  private order(): void {
    const { orders, spare } = this.contents.settle()
    if (orders.length + spare.length > 0)
      this.suppliers.order?.(
        { type: 'AudioWanted', blocks: orders, spare },
        spare.map((samples) => samples.buffer as ArrayBuffer),
      )
  }

  private lacksAudioFor(id: number): boolean {
    if (!this.suppliers.order) return false
    this.survey()
    return this.contents.missing > 0 && this.known(id).render !== undefined
  }

  private perform(command: FlatCommand): RenderedBlock | undefined {
    switch (command.type) {
      case 'RuntimeCreate':
        this.create(command.runtime, command.follows)
        break
      case 'RuntimeDispose':
        this.dispose(command.runtime)
        break
      case 'RenderStart': {
        const playing = this.known(command.runtime)
        const { start, end, blockFrames } = command
        playing.render = new OfflineRender(playing.runtime, this.sampleRate, start, end, blockFrames)
        break
      }
      case 'RenderNext': {
        const { render } = this.known(command.runtime)
        if (!render) throw new Error(`Runtime ${command.runtime} renders nothing`)
        return render.next()
      }
      default:
        performOn(this.known(command.runtime).runtime, command)
    }
    return undefined
  }

  private create(id: number, follows: number | undefined): void {
    if (this.find(id)) throw new Error(`Runtime ${id} exists already`)
    const leader = follows === undefined ? undefined : this.known(follows).runtime
    this.playing.push({
      runtime: new Runtime(
        id,
        this.sampleRate,
        this.contents,
        this.suppliers.effects ?? atOnce,
        this.post,
        leader,
      ),
      level: new SmoothedValue(this.sampleRate, 1),
      disposed: false,
      render: undefined,
    })
  }

  /** Those that follow the runtime go with it. What is rendered offline has nobody to fade out for. */
  private dispose(id: number): void {
    const leader = this.find(id)?.runtime
    if (!leader) return
    const leaving = this.playing.filter(({ runtime }) => runtime === leader || runtime.follows(leader))
    for (const playing of leaving) {
      playing.disposed = true
      playing.runtime.dispose()
      playing.level.glideTo(0)
    }
    this.playing = this.playing.filter(({ disposed, render }) => !(disposed && render))
  }

  private find(id: number): Playing | undefined {
    return this.playing.find((playing) => playing.runtime.id === id && !playing.disposed)
  }

  private known(id: number): Playing {
    const playing = this.find(id)
    if (!playing) throw new Error(`Unknown runtime ${id}`)
    return playing
  }
}

type OnRuntime = Exclude<
  FlatCommand,
  { type: 'RuntimeCreate' | 'RuntimeDispose' | 'RenderStart' | 'RenderNext' }
>

function performOn(runtime: Runtime, command: OnRuntime): void {
  switch (command.type) {
    case 'ProjectLoad':
      runtime.load(command.project)
      break
    case 'ProjectChange':
      runtime.change(command.difference)
      break
    case 'TransportPlay':
      runtime.play()
      break
    case 'TransportPause':
      runtime.pause()
      break
    case 'TransportSeek':
      runtime.seek(command.position)
      break
    case 'TransportSetCycleMode':
      runtime.setCycle(command.enabled ? [command.startBeat, command.endBeat] : undefined)
      break
    case 'TransportRecord':
      runtime.record(command.position)
      break
    case 'UserStartNote':
      runtime.startNote(command.track, command.note, command.pitch, command.velocity)
      break
    case 'UserStopNote':
      runtime.stopNote(command.track, command.note, command.stopType === 1 ? 'cut' : 'release')
      break
    case 'UserSetKeys':
      runtime.setKeys(command.keys)
      break
    case 'InputRouteSet':
      runtime.setRoute(command.track, command)
      break
    case 'InputRouteRemove':
      runtime.setRoute(command.track, undefined)
      break
  }
}
