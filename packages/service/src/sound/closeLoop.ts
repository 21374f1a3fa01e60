import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'

/**
 * One round of a phrase that is played round and round: what rings on after its end sounds over its beginning. So
 * there is no step between the last frame and the first.
 */
export function closeLoop({ channels, sampleRate }: BufferAudioBlob, frames: number): BufferAudioBlob {
  const round = BufferAudioBlob.create(frames, channels.length, sampleRate)
  for (const [index, samples] of channels.entries()) {
    const target = round.channels[index] as Float32Array
    for (let frame = 0; frame < samples.length; frame++) {
      target[frame % frames] = (target[frame % frames] as number) + (samples[frame] as number)
    }
  }
  return round
}
