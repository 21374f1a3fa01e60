import type { FlatDifference, FlatProject, FlatTrackDifference } from '@quavella/korvane_flat/FlatProject'
import type { AudioContents } from '../audio/AudioContents.ts'
import type { InputRoute } from '../capture/InputRoute.ts'
import { type Post, Take } from '../capture/Take.ts'
import type { NoteEnd } from '../instruments/Instrument.ts'
import { Mixer } from '../mixer/Mixer.ts'
import { RegionSound } from '../players/RegionSound.ts'
import { RuntimeClock } from '../time/RuntimeClock.ts'
import { Timeline } from '../time/Timeline.ts'
import { around, type Supplier } from '../workshop/Supplier.ts'
import { Track } from './Track.ts'
import { type Stretch, Transport } from './Transport.ts'

const secondsBetweenReports = 2

interface Keys {
  readonly track: number
  readonly velocity: number
}

/** Plays one project. */
export class Runtime {
  readonly id: number
  private readonly leader: Runtime | undefined
  private readonly followers = new Set<Runtime>()
  private readonly transport = new Transport()
  private readonly clock: RuntimeClock
  private readonly contents: AudioContents
  private readonly post: Post
  private readonly supplier: Supplier
  private readonly mixer: Mixer
  private readonly sound = new RegionSound()
  private tracks: Track[] = []
  private takes: readonly Take[] = []
  private keys: Keys | undefined
  private playing = false
  /** The frame that plays next if nothing jumps. */
  private expected = 0
  /** Whether a cycle has just ended and its start has taken over. */
  private wrapped = false
  /** Frame of the audio clock at which the next block begins. */
  private frame = 0
  private framesSinceReport = 0

  constructor(
    id: number,
    sampleRate: number,
    contents: AudioContents,
    supplier: Supplier,
    post: Post,
    leader?: Runtime,
  ) {
    this.id = id
    this.leader = leader?.leader ?? leader
    this.contents = contents
    this.post = post
    this.clock = new RuntimeClock(sampleRate)
    this.supplier = around(supplier, (take) => (part) => {
      take(part)
      this.align()
    })
    this.mixer = new Mixer(this.clock, this.supplier)
    this.leader?.followers.add(this)
    this.align()
  }

  /** Frames by which the output comes later than the position. */
  get latency(): number {
    return this.mixer.latency
  }

  follows(leader: Runtime): boolean {
    return this.leader === leader
  }

  /** Tracks, inserts and regions whose ids were there before sound on. */
  load(project: FlatProject): void {
    const { sampleRate, timeline } = this.clock
    if (project.bpm !== timeline.bpm || project.startBeat !== timeline.startBeat) {
      this.clock.timeline = new Timeline(sampleRate, project.bpm, project.startBeat)
      this.transport.setTimeline(this.clock.timeline)
    }
    const kept = new Set(project.tracks.map((track) => track.id))
    this.change({
      removedTracks: this.tracks.map((track) => track.id).filter((id) => !kept.has(id)),
      tracks: project.tracks.map((track) => ({
        ...track,
        instrument: track.instrument,
        audioRegions: { put: track.audioRegions, removed: 'others' },
        noteRegions: { put: track.noteRegions, removed: 'others' },
      })),
      buses: project.buses,
      master: project.master,
    })
  }

  /** What one track can't do is reported, and keeps no other from its change. */
  change({ removedTracks, tracks, buses, master }: FlatDifference): void {
    for (const id of removedTracks ?? []) {
      const track = this.track(id)
      if (track) track.removed = true
    }
    for (const difference of tracks ?? [])
      try {
        this.changeTrack(difference)
      } catch (error) {
        this.reportFailure(difference.id, error)
      }
    if (buses) this.mixer.changeBuses(buses)
    if (master) this.mixer.changeMaster(master)
    const present = this.tracks.filter((track) => !track.removed)
    const someSolo = present.some((track) => track.channel.settings.soloed)
    for (const track of this.tracks) {
      const { muted, soloed } = track.channel.settings
      track.channel.silence(track.removed || muted || (someSolo && !soloed))
    }
    this.align()
  }

  /** Orders the audio of the next seconds. */
  want(seconds: number): void {
    const { transport } = this.leader ?? this
    transport.lookAhead(Math.ceil(seconds * this.clock.sampleRate), (position, frames) => {
      const joins = !this.playing || position !== this.expected
      for (const track of this.tracks) track.want(position, frames, joins)
    })
  }

  /** Orders what sounds on the instrument of a track, where somebody has just played a note. */
  wantPlayed(track: number): void {
    this.track(track)?.wantPlayed()
  }

  /** Orders what the keys in reach begin with. */
  wantKeys(): void {
    if (this.keys) this.track(this.keys.track)?.wantKeys(this.keys.velocity)
  }

  /** Somebody may press any key of this track next, always with this velocity. */
  setKeys(keys: Keys | undefined): void {
    this.keys = keys
  }

  /** The report follows when sound starts, or at once when it sounds already or has to wait for its leader. */
  play(): void {
    this.transport.playing = true
    if (this.playing || this.waits) this.report(this.position, 0)
  }

  pause(): void {
    this.stopTakes()
    this.transport.playing = false
    this.align()
    this.report(this.position, 0)
  }

  seek(seconds: number): void {
    this.moveTo(this.frameAt(seconds))
  }

  setCycle(beats: readonly [start: number, end: number] | undefined): void {
    this.transport.setCycle(beats, this.clock.timeline)
  }

  record(seconds: number): void {
    const start = this.frameAt(seconds)
    this.stopTakes()
    // In this order no report says that the transport stands, which would end the take.
    this.play()
    this.moveTo(start)
    this.startTakes()
  }

  setRoute(track: number, route: InputRoute | undefined): void {
    const changed = this.knownTrack(track)
    changed.route = route
    if (route) return
    const ended = this.takes.filter((take) => take.track === track)
    this.takes = this.takes.filter((take) => take.track !== track)
    for (const take of ended) take.stop()
  }

  startNote(track: number, id: number, pitch: number, velocity: number): void {
    this.knownTrack(track).startNote(id, pitch, velocity)
  }

  stopNote(track: number, id: number, end: NoteEnd): void {
    this.track(track)?.stopNote(id, end)
  }

  /** Forgets what still rings, unless it plays. */
  rest(): void {
    if (this.playing) return
    for (const track of this.tracks) track.forget()
    this.mixer.forget()
    // Whoever closes a song doesn't need its rooms in the next one.
    if (this.tracks.length === 0) this.mixer.hall.release()
  }

  /** Ends what reaches outside. The sound itself may still be faded out by whoever renders it. */
  dispose(): void {
    this.stopTakes()
    this.leader?.followers.delete(this)
  }

  /** Nobody will hear it again. */
  release(): void {
    for (const track of this.tracks) track.channel.release()
    this.mixer.release()
  }

  /** Adds a block of at most 128 frames to the output. A leader comes before those that follow it. */
  render(
    input: readonly Float32Array[],
    left: Float32Array,
    right: Float32Array,
    frames: number,
    frame: number,
  ): void {
    this.frame = frame
    const { transport } = this.leader ?? this
    if (!this.leader) transport.advance(frames)
    for (let i = 0, at = 0; i < transport.stretchCount; i++) {
      const stretch = transport.stretches[i] as Stretch
      this.renderStretch(stretch, stretch.playing && this.transport.playing, input, left, right, at)
      at += stretch.frames
    }
    this.frame = frame + frames
  }

  /** Time would stand still at a position that is no number. */
  private frameAt(seconds: number): number {
    if (!Number.isFinite(seconds)) throw new RangeError(`There is no second ${seconds}`)
    return Math.max(0, Math.round(seconds * this.clock.sampleRate))
  }

  private moveTo(frame: number): void {
    if (this.leader) return
    this.transport.seek(frame)
    // While it plays, the jump reports itself when it sounds.
    if (!this.transport.playing) this.report(this.transport.position, 0)
  }

  private renderStretch(
    stretch: Stretch,
    playing: boolean,
    input: readonly Float32Array[],
    left: Float32Array,
    right: Float32Array,
    at: number,
  ): void {
    const { position, frames } = stretch
    this.follow(position, playing, at)
    this.clock.set(position, playing ? frames : 0)
    for (let i = 0; i < this.takes.length; i++) this.takes[i]?.record(input, at, frames, position)
    let kept = 0
    for (let i = 0; i < this.tracks.length; i++) {
      const track = this.tracks[i] as Track
      if (!track.failed && this.playTrack(track, stretch, playing, input, at))
        this.mixer.add(track.channel, this.sound.outLeft, this.sound.outRight, frames)
      const leaves = track.removed && (track.failed || track.channel.silent)
      if (leaves) track.channel.release()
      else this.tracks[kept++] = track
    }
    if (kept < this.tracks.length) this.tracks.length = kept
    this.mixer.finish(left, right, at, frames)
    if (playing) {
      this.wrapped = stretch.fades && frames === stretch.untilJump
      this.expected = position + frames - (this.wrapped ? stretch.cycleFrames : 0)
    }
    this.framesSinceReport += frames
  }

  private playTrack(
    track: Track,
    stretch: Stretch,
    playing: boolean,
    input: readonly Float32Array[],
    at: number,
  ): boolean {
    try {
      return track.play(this.sound, stretch, playing, input, at)
    } catch (error) {
      track.failed = true
      this.reportFailure(track.id, error)
      return false
    }
  }

  private reportFailure(track: number, error: unknown): void {
    this.post({ type: 'TrackFailure', runtime: this.id, track, error: String(error) })
  }

  /** Tells the tracks, and whoever listens, that playing starts, jumps or stops here. */
  private follow(position: number, playing: boolean, at: number): void {
    const { expected } = this
    if (!playing) {
      if (!this.playing) return
      for (let i = 0; i < this.tracks.length; i++) this.tracks[i]?.stop(expected)
      this.playing = false
      this.wrapped = false
      if (this.waits) this.report(position, at)
    } else if (!this.playing || position !== expected || this.wrapped) {
      this.jump(position)
      this.playing = true
      this.report(position, at)
    } else if (this.framesSinceReport > secondsBetweenReports * this.clock.sampleRate)
      this.report(position, at)
  }

  private jump(to: number): void {
    for (let i = 0; i < this.tracks.length; i++) {
      const track = this.tracks[i] as Track
      if (this.wrapped && to === this.expected) track.joinFaded(to)
      else {
        if (this.playing) track.leave(this.expected)
        track.join(to)
      }
    }
    if (!this.takes[0]?.begun) return
    this.stopTakes()
    this.startTakes()
  }

  private report(position: number, at: number): void {
    const { sampleRate } = this.clock
    this.framesSinceReport = 0
    this.post({
      type: 'TransportReport',
      runtime: this.id,
      position: position / sampleRate,
      playing: this.transport.playing,
      buffering: this.waits,
      time: (this.frame + at + this.mixer.latency) / sampleRate,
    })
  }

  private get position(): number {
    return (this.leader ?? this).transport.position
  }

  private get waits(): boolean {
    return this.transport.playing && this.leader?.transport.playing === false
  }

  /** Brings the tracks into time with each other, and those that follow into time with this one. */
  private align(): void {
    this.mixer.align(this.tracks, this.transport.playing && !this.waits, this.leader?.latency)
    for (const follower of this.followers) follower.align()
  }

  private startTakes(): void {
    this.takes = this.tracks.flatMap(({ id, route, removed }) =>
      route?.record && route.wires.length > 0 && !removed
        ? [new Take(this.id, id, route, this.clock.sampleRate, this.mixer.latency, this.post)]
        : [],
    )
  }

  private stopTakes(): void {
    for (const take of this.takes) take.stop()
    this.takes = []
  }

  private changeTrack(difference: FlatTrackDifference): void {
    let track = this.track(difference.id)
    if (!track) {
      track = new Track(difference.id, this.clock, this.contents, this.supplier, this.mixer.hall)
      this.tracks.push(track)
    }
    track.change(difference, this.playing ? this.expected : undefined)
  }

  private track(id: number): Track | undefined {
    return this.tracks.find((track) => track.id === id && !track.removed)
  }

  private knownTrack(id: number): Track {
    const track = this.track(id)
    if (!track) throw new Error(`Unknown track ${id}`)
    return track
  }
}
