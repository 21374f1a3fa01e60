import type { FlatProject } from '@quavella/korvane_flat/FlatProject'
import { AudioContent } from '../players/AudioContent.ts'
import { AudioContents } from '../players/AudioContents.ts'
import { OfflineRender } from '../runtime/OfflineRender.ts'
import { Runtime } from '../runtime/Runtime.ts'

export interface RenderOptions {
  readonly sampleRate: number
  /** Seconds of the project. */
  readonly start: number
  readonly end: number
  readonly blockFrames: number
  /** The audio that the project names. */
  readonly audio: ReadonlyMap<
    number,
    { readonly sampleRate: number; readonly channels: readonly Float32Array[] }
  >
}

/** Renders a span of a project at once, wherever JavaScript runs: blocks of left and right, the effects' tail last. */
export function* renderProject(
  project: FlatProject,
  { sampleRate, start, end, blockFrames, audio }: RenderOptions,
): Generator<readonly Float32Array[]> {
  const contents = new AudioContents()
  for (const [id, { sampleRate: rate, channels }] of audio)
    contents.announce(id, AudioContent.of(rate, channels))
  const runtime = new Runtime(1, sampleRate, contents, () => {})
  runtime.load(project)
  const render = new OfflineRender(runtime, sampleRate, start, end, blockFrames)
  for (let block = render.next(); !block.done; block = render.next()) yield block.channels
}
