/*
 * Lets a test talk to an engine by messages: commands become promises, and audio goes through a
 * channel of its own. Commands and answers are matched by a transaction number.
 */
import type { AudioSupply, AudioWanted } from '@quavella/korvane_flat/FlatAudio'
import type { FlatCommand } from '@quavella/korvane_flat/FlatCommand'
import type { CommandResult, FlatEvent } from '@quavella/korvane_flat/FlatEvent'
import { type Asked, sampleRate } from './EngineRun.ts'

/** Asks an engine behind a port and waits for each answer. */
export function asking(port: {
  postMessage(message: unknown, transfer: Transferable[]): void
  addEventListener(type: 'message', listener: (event: MessageEvent<FlatEvent>) => void): void
}) {
  const waiting = new Map<number, (result: CommandResult) => void>()
  // A `MessagePort` with a listener added this way delivers nothing until its `start` is called,
  // which is left to the caller.
  port.addEventListener('message', ({ data }) => {
    if (data.type === 'CommandResult') waiting.get(data.transaction)?.(data)
  })
  let transaction = 0
  return (command: Asked<FlatCommand>, transfer: Transferable[] = []) =>
    new Promise<CommandResult>((resolve) => {
      // Numbers begin at 1 and are counted for each call of `asking`, so two askers on one port
      // would use the same ones.
      waiting.set(++transaction, resolve)
      port.postMessage({ ...command, transaction }, transfer)
    })
}

/** Hands audio 1 over as soon as the engine wants it. */
export function keepSounds(engine: MessagePort | Worker, samples: Float32Array): void {
  const { port1, port2 } = new MessageChannel()
  engine.postMessage({ type: 'Sounds', sampleRate, port: port1 }, [port1])
  const supply = (supplied: AudioSupply) => port2.postMessage(supplied)
  port2.onmessage = ({ data: { blocks } }: MessageEvent<AudioWanted>) => {
    for (const block of blocks) supply({ type: 'AudioBlock', ...block, channels: [samples] })
  }
  const { length } = samples
  // One block spans the whole recording, so every block asked for is answered with all of
  // `samples`, which are copied and stay usable here.
  supply({ type: 'AudioAnnounce', audio: 1, channels: 1, frames: length, blockFrames: length })
}
