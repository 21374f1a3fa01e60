import { WavWriter } from '@quavella/acp_platform/audio_files/WavWriter'

/** A second of sound, as a WAV file. */
export async function makeTone(): Promise<Blob> {
  const writer = new WavWriter(1, 44_100)
  writer.add([Float32Array.from({ length: 44_100 }, (_, frame) => Math.sin(frame / 20) / 4)])
  return writer.finish()
}
