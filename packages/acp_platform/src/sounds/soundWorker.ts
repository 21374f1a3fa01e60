/*
 * Supplies engines with audio from one archive that they all share. Each arriving message brings
 * two ports and gets its own `SoundLoans`: the engine's port carries what is wanted and what is
 * supplied, the page's port carries lists of requests and the answers to each `Lend`. The requests
 * of a list are followed in order, but a loan is not waited for.
 */
import { discard } from '@quavella/engine/audio/discard'
import { inBlocks } from '@quavella/korvane_audio_api/sounds/audioSources'
import { blockFrames } from '@quavella/korvane_audio_api/sounds/convertSource'
import { SoundArchive } from '@quavella/korvane_audio_api/sounds/SoundArchive'
import { SoundLoans } from '@quavella/korvane_audio_api/sounds/SoundLoans'
import type { AudioWanted } from '@quavella/korvane_flat/FlatAudio'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { ignored } from '@quavella/qutils/promises'
import { DecoderStreamService } from '../codecs/DecoderStreamService.ts'
import { FileSampleStore } from './FileSampleStore.ts'

/** The ways of a new engine: one to itself, and one to the page that says what it needs. */
export interface EngineArrival {
  readonly sampleRate: number
  readonly engine: MessagePort
  readonly page: MessagePort
}

/**
 * `audio` is the number by which the page matches an answer to its request, and by which `Hurry`
 * and `TakeBack` name an earlier `Lend`.
 */
export type SoundRequest =
  | {
      readonly type: 'Lend'
      readonly audio: number
      readonly name: string
      /** The path of a file, or the samples. */
      readonly source: string | { readonly channels: readonly Float32Array[]; readonly sampleRate: number }
    }
  | { readonly type: 'Hurry'; readonly audio: number }
  | { readonly type: 'TakeBack'; readonly audio: number }
  | { readonly type: 'Close' }

/** Comes once all of the audio can be played, or when some of it can't be read. */
export interface Lent {
  readonly audio: number
  readonly error?: unknown
}

/** Milliseconds in which the first page has the network for itself. */
const untilPrepared = 1500
setTimeout(() => void ignored(DecoderStreamService.prepare()), untilPrepared)

/**
 * Opened once, as soon as the worker starts. A file that can't be opened does not make this fail,
 * since the store then keeps its samples in memory.
 */
const archive = FileSampleStore.open().then((store) => new SoundArchive(store))

addEventListener('message', async ({ data }: MessageEvent<EngineArrival>) => {
  const { sampleRate, engine, page } = data
  // Messages that reach the ports during this wait are not lost: a port holds them back until its
  // `onmessage` is set.
  const loans = new SoundLoans(await archive, sampleRate, (supply, transfer) =>
    engine.postMessage(supply, transfer),
  )
  engine.onmessage = ({ data: wanted }: MessageEvent<AudioWanted>) => {
    loans.serve(wanted)
    // Only after `serve`, which is given the same arrays and would otherwise find them discarded.
    for (const samples of wanted.spare) discard(samples)
  }
  // A loan runs on while the next requests are followed, so a `Hurry` or `TakeBack` can still
  // reach it. Its failure is sent to the page as an answer, so `lend` there rejects instead of
  // waiting on.
  const follow = (request: SoundRequest) => {
    if (request.type === 'Close') loans.close()
    else if (request.type === 'Hurry') loans.hurry(request.audio)
    else if (request.type === 'TakeBack') loans.takeBack(request.audio)
    else
      lend(loans, request).then(
        () => page.postMessage({ audio: request.audio } satisfies Lent),
        (error) => page.postMessage({ audio: request.audio, error } satisfies Lent),
      )
  }
  page.onmessage = ({ data: requests }: MessageEvent<readonly SoundRequest[]>) => {
    for (const request of requests) follow(request)
  }
})

/**
 * Nothing is read until `open` is called. A path is decoded in blocks of `blockFrames`; samples
 * arrive as a plain object, because a message does not keep the class, and are made into a blob
 * again before they are cut into blocks.
 */
function lend(loans: SoundLoans, request: SoundRequest & { type: 'Lend' }): Promise<void> {
  const { audio, name, source } = request
  const open = async () =>
    typeof source === 'string'
      ? DecoderStreamService.decodePassing(source, blockFrames)
      : inBlocks(new BufferAudioBlob(source.channels, source.sampleRate))
  return loans.lend(audio, name, open)
}
