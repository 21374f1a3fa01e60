/*
 * Puts a project into a store wired to an engine, lets a caller move that engine on by a number of
 * frames, and gives back both the sound and the commands behind it. The way in is `open`, which
 * joins the parts and waits until the first project has settled. `edit` and `run` settle as well
 * before they return, so state and commands can be read straight after them. The functions at the
 * end build short audio and projects to feed in, and find the clicks in what comes out.
 */
import { AudioSlice } from '@quavella/acp/audio/AudioSlice'
import { AudioState } from '@quavella/acp/audio/state/AudioState'
import { CoreSlice } from '@quavella/acp/core/CoreSlice'
import { FxRegistrySlice } from '@quavella/acp/fx_registry/FxRegistrySlice'
import { SetProject } from '@quavella/acp/project_management/commands/projectCommands'
import { ProjectManagementSlice } from '@quavella/acp/project_management/ProjectManagementSlice'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { CommittingHistory } from '@quavella/acp/testing/CommittingHistory'
import { MemoryStorage } from '@quavella/acp/testing/MemoryStorage'
import { UserSlice } from '@quavella/acp/user/UserState'
import { Store } from '@quavella/freedux/Store'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { AudioData } from '@quavella/qproject/content/AudioData'
import { Project } from '@quavella/qproject/project/Project'
import { AudioRegion } from '@quavella/qproject/regions/AudioRegion'
import { plainRegion } from '@quavella/qproject/regions/regionFields'
import { TrackType } from '@quavella/qproject/TrackType'
import { Track } from '@quavella/qproject/tracks/Track'
import { EngineAudioApi } from '../EngineAudioApi.ts'
import { NodeEngineHost } from '../NodeEngineHost.ts'

/**
 * `impulses` makes its blobs at this rate, so frame 24000 lies half a second in, which is beat 1
 * at the tempo of `regionOf`.
 */
export const sampleRate = 48000

/** A store with its real audio slice and a real engine, whose clock only `play` and `run` move. */
export class EngineStudio {
  readonly host: NodeEngineHost
  readonly api: EngineAudioApi
  readonly slice: AudioSlice
  /** What the live engine was asked since the last look. */
  private asked: FlatCommand[] = []
  /** The usage events about devices. */
  readonly tracked: (readonly [event: string, device: string])[] = []
  /**
   * Filled in by `open`, because making the store is asynchronous and a constructor can't wait for
   * it.
   */
  store!: Store

  private constructor(host: NodeEngineHost) {
    this.host = host
    // Bound before the method is replaced: the wrapper needs the first `send`, or it would call
    // itself without end.
    const send = host.live.send.bind(host.live)
    // The wrapper goes in before the API is made, so commands that the API sends from its
    // construction on are recorded too. It stays on the host object that was passed in.
    host.live.send = (command) => {
      this.asked.push(command)
      send(command)
    }
    const tracker = {
      event: (...[event, device]: [string, string]) => this.tracked.push([event, device]),
      warning() {},
    }
    this.api = new EngineAudioApi(host, { tracker })
    this.slice = new AudioSlice({
      api: this.api,
      storage: new MemoryStorage(),
      // The blob itself comes back as the saved one, so nothing leaves the process.
      saveAudioBlob: async (blob) => blob,
    })
  }

  /** With the devices open and all audio in the engine. */
  static async open(project: Project, host = new NodeEngineHost()): Promise<EngineStudio> {
    const studio = new EngineStudio(host)
    // The slice here is the one built around `api`, so what the store does with audio reaches the
    // recorded engine.
    const slices = [
      new ProjectManagementSlice(),
      studio.slice,
      new CoreSlice(),
      new UserSlice(),
      new FxRegistrySlice(),
    ]
    studio.store = await Store.fromSlices(
      slices,
      {},
      () => new CommittingHistory(),
      async () => {},
    )
    await studio.store.perform(new SetProject(project), 'persist')
    await studio.api.resume()
    await studio.settle()
    return studio
  }

  get audio(): AudioState {
    return this.store.get(AudioState)
  }

  get project(): Project {
    return this.store.get(ProjectState).project
  }

  /**
   * Hands over the list and begins a new one, so no command is returned twice and the returned
   * list doesn't grow later. The first call also gives what `open` caused.
   */
  takeCommands(): readonly FlatCommand[] {
    const asked = this.asked
    this.asked = []
    return asked
  }

  async edit(project: Project): Promise<void> {
    await this.store.perform(new SetProject(project), 'persist')
    await this.settle()
  }

  /** The left side of the next frames, once everything that they caused is in the store. */
  async run(frames: number, input?: readonly Float32Array[]): Promise<Float32Array> {
    const [left] = this.host.run(frames, input)
    // Without this wait the caller could look at the store before the engine's events have been
    // worked through.
    await this.settle()
    return left
  }

  async settle(): Promise<void> {
    // A timer fires after the promise callbacks that are already queued, and those that they queue
    // in turn. Work that waits for a longer timer of its own may still be open afterwards.
    await new Promise<void>((resolve) => setTimeout(resolve))
  }
}

/** Silence with a sample of 1 at each place. */
export function impulses(frames: number, ...places: readonly number[]): BufferAudioBlob {
  const blob = BufferAudioBlob.create(frames, 1, sampleRate)
  // Fills one sample, as the end is exclusive. A place at or after `frames` changes nothing.
  for (const place of places) blob.channels[0]?.fill(1, place, place + 1)
  return blob
}

/** Where samples rise above a threshold. */
export const peaksOf = (samples: Float32Array, threshold = 0.3): number[] =>
  Array.from(samples.keys()).filter((i) => Math.abs(samples[i] as number) > threshold)

/**
 * Whatever the region's constructor takes, each field optional. `regionOf` spreads these last, so
 * they win over its defaults, but nothing is worked out anew from them: a different `dataEnd`
 * leaves `length` at twice the blob's duration.
 */
type RegionFields = Partial<ConstructorParameters<typeof AudioRegion>[0]>

/** A region over all of its audio at 120 beats per minute, from beat 0. */
export const regionOf = (blob: BufferAudioBlob, fields: RegionFields = {}): AudioRegion =>
  new AudioRegion({
    ...plainRegion,
    id: 'region',
    audioData: new AudioData({ id: 'audio', blob }),
    startBeat: 0,
    length: blob.duration * 2,
    dataStart: 0,
    dataEnd: blob.duration,
    tempo: Project.empty.tempo,
    ...fields,
  })

/**
 * Each argument holds the regions of one track: `projectOf([a, b], [c])` puts a and b on "track 0"
 * and c on "track 1". An empty list gives a track without regions.
 */
export const projectOf = (...tracks: readonly (readonly AudioRegion[])[]): Project =>
  tracks.reduce<Project>(
    (project, regions, index) =>
      project.modifyTrack(
        regions.reduce<Track>(
          (track, region) => track.addRegion(region),
          new Track({ id: `track ${index}`, type: TrackType.vocals }),
        ),
      ),
    Project.empty.copy({ id: 'project' }),
  )
