/*
 * Renders a project piece by piece in a separate engine. Each subscription opens its own link,
 * engine and audio library; `render` feeds them the tapped project and then asks for one block
 * after the other until the engine is done. The pieces pass through `finishMixdown` before they
 * reach the caller. A failure on the way goes to the subscriber as an error.
 */
import { finishMixdown } from '@quavella/acp/audio/mixdown/finishMixdown'
import type { ProjectMixdownEvent } from '@quavella/acp/audio/state/ProjectMixdownEvent'
import type { ProjectMixdownOptions } from '@quavella/acp/audio/state/ProjectMixdownOptions'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { Observable, tap } from 'rxjs'
import type { EngineHost } from '../EngineHost.ts'
import { EngineInvoker } from '../EngineInvoker.ts'
import { AudioLibrary } from '../feed/AudioLibrary.ts'
import { ProjectAudioStreamAdapter } from '../feed/ProjectAudioStreamAdapter.ts'
import { tapProject } from './tapProject.ts'

const blockFrames = 16384
/** The progress when only the effects' tail is left. */
const spanShare = 0.9

/**
 * Renders a project as it plays, in an engine of its own, each time somebody subscribes. Audio that can't be read is
 * silent, as in playback. Whoever wants one piece joins them with `joinStream`.
 */
export function renderProjectMixdown(
  options: ProjectMixdownOptions,
  host: Pick<EngineHost, 'openOffline'>,
): Observable<ProjectMixdownEvent> {
  const pieces = new Observable<ProjectMixdownEvent>((subscriber) => {
    const link = host.openOffline(options.sampleRate)
    const engine = new EngineInvoker(link)
    const audio = new AudioLibrary(link)
    // Runs after completion and errors too, not just when somebody unsubscribes, so the engine
    // doesn't outlive its render.
    subscriber.add(() => {
      audio.dispose()
      engine.dispose()
    })
    render(options, engine, audio, (event) => subscriber.next(event)).then(
      () => subscriber.complete(),
      (error) => subscriber.error(error),
    )
  })
  return finishMixdown(pieces, options).pipe(tap({ complete: () => options.onProgress?.(1) }))
}

async function render(
  options: ProjectMixdownOptions,
  engine: EngineInvoker,
  audio: AudioLibrary,
  emit: (event: ProjectMixdownEvent) => void,
): Promise<void> {
  const { sampleRate, schedulingStartSeconds: start, schedulingEndSeconds: end } = options
  const begun = performance.now()
  const runtime = 1
  // The runtime comes first, since the feed refers to it by number. Rendering starts only when the
  // project has been sent and the audio has settled.
  await engine.invoke({ type: 'RuntimeCreate', runtime })
  const feed = new ProjectAudioStreamAdapter(runtime, engine, audio)
  await feed.send(tapProject(options.project, options.tapPoint))
  await audio.settle()
  await engine.invoke({ type: 'RenderStart', runtime, start, end, blockFrames })
  for (let frames = 0; ; ) {
    const block = await engine.invoke({ type: 'RenderNext', runtime })
    if (!block || block.done) return
    const blob = withChannels(new BufferAudioBlob(block.channels, sampleRate), options.channels)
    // `duration` is the time spent since rendering began, in seconds, not the length of the piece.
    emit({ blob, duration: (performance.now() - begun) / 1000 })
    frames += blob.frames
    // From 0 to 10 seconds at 48000 there are 480000 frames: after 15 blocks, 245760 of them, this
    // reports 0.9 * 0.512, about 0.46. Frames of the tail go beyond the span, hence the limit of
    // 1.
    options.onProgress?.(spanShare * Math.min(1, frames / ((end - start) * sampleRate)))
  }
}

/** One channel gets the middle of left and right. */
function withChannels(blob: BufferAudioBlob, numberOfChannels: number): BufferAudioBlob {
  if (numberOfChannels !== 1) return blob.upmix(numberOfChannels)
  // Needs a left and a right channel from the engine: samples of 1 and 0.5 become 0.75.
  const [left, right] = blob.channels as readonly [Float32Array, Float32Array]
  return new BufferAudioBlob([left.map((sample, i) => (sample + (right[i] as number)) / 2)], blob.sampleRate)
}
