import type { FlatAutomation, FlatInstrument, FlatTrackDifference } from '@quavella/korvane_flat/FlatProject'
import type { AudioContents } from '../audio/AudioContents.ts'
import { type InputRoute, monitor } from '../capture/InputRoute.ts'
import { clear } from '../dsp/sound.ts'
import type { Instrument, NoteEnd } from '../instruments/Instrument.ts'
import { instrumentTypes } from '../instruments/instrumentTypes.ts'
import { isBroken } from '../kernels/kernels.ts'
import { Channel } from '../mixer/Channel.ts'
import type { Hall } from '../mixer/Hall.ts'
import { takeOver } from '../players/AudioRegionPlayer.ts'
import { AudioRegionsPlayer } from '../players/AudioRegionsPlayer.ts'
import { AutomationPlayer } from '../players/AutomationPlayer.ts'
import { NoteRegionsPlayer } from '../players/NoteRegionsPlayer.ts'
import type { RegionSound } from '../players/RegionSound.ts'
import type { RuntimeClock } from '../time/RuntimeClock.ts'
import type { Supplier } from '../workshop/Supplier.ts'
import type { Stretch } from './Transport.ts'

/** Everything that sounds on one track: regions, instrument and live input, through its channel. */
export class Track {
  readonly id: number
  readonly channel: Channel
  route: InputRoute | undefined
  /** Taken out of the project; it only fades out. */
  removed = false
  /** It broke down while it played. */
  failed = false
  private readonly clock: RuntimeClock
  private readonly contents: AudioContents
  private readonly audioRegions: AudioRegionsPlayer
  private readonly noteRegions = new NoteRegionsPlayer()
  private automations: readonly AutomationPlayer[] = []
  private instrument: Instrument | undefined
  private instrumentSettings: FlatInstrument | undefined
  /** Muted, it costs nothing. */
  private resting = false
  /** Those that were replaced while they sounded. */
  private readonly formerInstruments: Instrument[] = []
  /** The user's notes that have not sounded yet. */
  private readonly unheard = new Set<number>()
  /** Frames for which those still last that were let go before they sounded: devices take a while to wake. */
  private readonly taps = new Map<number, number>()

  constructor(id: number, clock: RuntimeClock, contents: AudioContents, supplier: Supplier, hall: Hall) {
    this.id = id
    this.clock = clock
    this.contents = contents
    this.channel = new Channel(clock, 'constant power', supplier, hall)
    this.audioRegions = new AudioRegionsPlayer(contents)
  }

  /** `expected` is the frame that plays next, none while the transport stands. */
  change(difference: FlatTrackDifference, expected: number | undefined): void {
    this.failed = false
    const position = this.resting ? undefined : expected
    const { timeline } = this.clock
    const { channel, audioRegions, noteRegions, automations } = difference
    if (channel) {
      this.channel.change(channel)
      for (const automation of this.automations) automation.insist()
    }
    if ('instrument' in difference) this.changeInstrument(difference.instrument, position)
    if (audioRegions) this.audioRegions.change(audioRegions, timeline, position)
    if (noteRegions) this.noteRegions.change(noteRegions, timeline, position, this.instrument)
    if (automations) this.changeAutomations(automations)
  }

  /** Orders the audio that may sound in the next frames; `joins` when they come after a jump. */
  want(position: number, frames: number, joins: boolean): void {
    if (this.channel.muted) return
    this.audioRegions.want(position, frames)
    const { instrument, formerInstruments } = this
    const soon = Math.min(frames, secondsOfNotes * this.clock.sampleRate)
    for (let i = 0; i < formerInstruments.length; i++) formerInstruments[i]?.want?.(soon)
    instrument?.want?.(soon)
    if (instrument?.wantNote) this.noteRegions.want(instrument, position, soon, joins || this.resting)
  }

  wantPlayed(): void {
    this.instrument?.want?.(secondsOfNotes * this.clock.sampleRate)
  }

  wantKeys(velocity: number): void {
    if (!this.channel.muted) this.instrument?.wantKeys?.(velocity)
  }

  startNote(id: number, pitch: number, velocity: number): void {
    this.instrument?.startNote(id, pitch, velocity)
    this.unheard.add(id)
  }

  stopNote(id: number, end: NoteEnd): void {
    if (end === 'release' && this.unheard.has(id)) this.taps.set(id, shortestTap * this.clock.sampleRate)
    else this.instrument?.stopNote(id, end)
  }

  join(frame: number): void {
    if (this.resting) return
    this.audioRegions.join(frame)
    this.noteRegions.join(frame, this.instrument)
  }

  /** Goes on at `frame` after the end of a cycle, which has been faded into it. */
  joinFaded(frame: number): void {
    if (this.resting) return
    this.audioRegions.joinFaded()
    this.noteRegions.join(frame, this.instrument)
  }

  leave(frame: number): void {
    if (!this.resting) this.audioRegions.leave(frame)
  }

  /** The transport stands from `frame` on. */
  stop(frame: number): void {
    this.leave(frame)
    this.noteRegions.stop(this.instrument)
  }

  /** Forgets all sound while nobody hears it. */
  forget(): void {
    this.instrument?.reset()
    this.formerInstruments.length = 0
    this.channel.forget()
  }

  /** Writes the track's finished sound; false when it sleeps. */
  play(
    sound: RegionSound,
    stretch: Stretch,
    playing: boolean,
    input: readonly Float32Array[],
    inputAt: number,
  ): boolean {
    const { frames } = stretch
    if (this.unheard.size + this.taps.size > 0) this.endTaps(frames)
    if (this.channel.muted) {
      if (!this.resting) this.rest()
      return false
    }
    if (this.resting) this.wake(stretch, playing)
    sound.begin(frames)
    let fed = playing && this.playAudio(sound, stretch)
    if (this.audioRegions.playOut(sound, frames)) fed = true
    sound.finish()
    const { outLeft: left, outRight: right } = sound
    if (this.playInstruments(left, right, stretch, playing)) fed = true
    if (this.route?.monitored) {
      monitor(this.route, input, inputAt, frames, left, right)
      fed = true
    }
    if (isBroken(left, right, frames)) this.recover(left, right, frames)
    this.automate(frames)
    return this.channel.process(left, right, frames, fed)
  }

  private endTaps(frames: number): void {
    this.unheard.clear()
    for (const [id, left] of this.taps) {
      this.taps.set(id, left - frames)
      if (left > 0) continue
      this.taps.delete(id)
      this.instrument?.stopNote(id, 'release')
    }
  }

  private rest(): void {
    this.resting = true
    this.noteRegions.stop(this.instrument)
    this.forget()
    this.channel.joinLate()
  }

  private wake({ position }: Stretch, playing: boolean): void {
    this.resting = false
    this.audioRegions.joinFaded()
    if (playing) this.noteRegions.join(position, this.instrument)
    for (let i = 0; i < this.automations.length; i++) this.automations[i]?.insist()
  }

  /** Shortly before the end of a cycle, what leads up to its start takes over. */
  private playAudio(sound: RegionSound, stretch: Stretch): boolean {
    const { position, frames, untilJump, cycleFrames } = stretch
    const fadeFrames = takeOver * this.clock.sampleRate
    if (!stretch.fades || untilJump - frames >= fadeFrames)
      return this.audioRegions.play(sound, position, frames)
    sound.fadeAdded(untilJump / fadeFrames, -1 / fadeFrames)
    const leaves = this.audioRegions.play(sound, position, frames)
    sound.fadeAdded(1 - untilJump / fadeFrames, 1 / fadeFrames)
    const comes = this.audioRegions.play(sound, position - cycleFrames, frames)
    sound.fadeAdded(1, 0)
    return leaves || comes
  }

  private automate(frames: number): void {
    for (let i = 0; i < this.automations.length; i++) {
      const automation = this.automations[i] as AutomationPlayer
      if (automation.move(this.clock)) this.channel.follow(automation, Math.max(frames, 64))
    }
  }

  private playInstruments(
    left: Float32Array,
    right: Float32Array,
    { position, frames }: Stretch,
    playing: boolean,
  ): boolean {
    const { instrument, formerInstruments } = this
    for (let i = formerInstruments.length - 1; i >= 0; i--) {
      const former = formerInstruments[i] as Instrument
      former.render(left, right, 0, frames)
      if (!former.silent) continue
      formerInstruments[i] = formerInstruments.at(-1) as Instrument
      formerInstruments.pop()
    }
    const sounds = formerInstruments.length > 0
    if (!instrument) return sounds
    if (playing) this.noteRegions.play(instrument, position, frames, left, right)
    else if (!instrument.silent) instrument.render(left, right, 0, frames)
    return !instrument.silent || sounds
  }

  /** What is no number, from an instrument or a damaged file, would silence all other tracks too. */
  private recover(left: Float32Array, right: Float32Array, frames: number): void {
    this.instrument?.reset()
    this.formerInstruments.length = 0
    clear(left, right, frames)
  }

  private changeInstrument(changes: Partial<FlatInstrument> | undefined, position: number | undefined): void {
    const before = this.instrumentSettings
    const settings = changes && { ...noInstrument, ...before, ...changes }
    this.instrumentSettings = settings
    const isNew = !changes || changes.engine !== undefined
    if (isNew) {
      this.dismissInstrument(settings ? 'release' : 'cut')
      this.instrument = settings && instrumentTypes.get(settings.engine)?.create(this.clock, this.contents)
    }
    if (!settings || !this.instrument) return
    for (const [name, value] of Object.entries(settings.controls))
      if (isNew || before?.controls[name] !== value) this.instrument.setParam(name, value)
    if (isNew || changes?.data !== undefined || changes?.samples)
      this.instrument.setData?.(settings.data, settings.samples)
    const shortest = shortestHeld * this.clock.sampleRate
    if (isNew && position !== undefined) this.noteRegions.join(position, this.instrument, shortest)
  }

  /** Beside the new one it ends as after its last note. Who tries many sounds hears only the latest two. */
  private dismissInstrument(end: NoteEnd): void {
    this.noteRegions.stop(this.instrument)
    for (const former of this.formerInstruments) former.stopAll('cut')
    if (!this.instrument) return
    this.instrument.stopAll(end)
    this.formerInstruments.push(this.instrument)
  }

  private changeAutomations(lanes: readonly FlatAutomation[]): void {
    for (const { lane } of this.automations) this.channel.restore(lane)
    this.automations = lanes
      .filter(({ points }) => points.length > 1)
      .map((lane) => new AutomationPlayer(lane))
    this.channel.isAutomated = this.automations.length > 0
  }
}

/** Instruments order no more than this ahead, since a song has many notes at a time. Renders take shorter steps. */
const secondsOfNotes = 1

/** Seconds for which a touch sounds that was over before the engine was awake. */
const shortestTap = 0.1

/** Seconds that a note must still last for a new instrument to take it up: a beat is not struck twice. */
const shortestHeld = 0.3

const noInstrument: FlatInstrument = { engine: '', controls: {}, data: '', samples: {} }
