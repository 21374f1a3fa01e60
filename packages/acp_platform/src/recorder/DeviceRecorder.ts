import { closeMicrophone, openMicrophone } from '../microphone.ts'
import captureUrl from './captureWorklet?worker&url'

export type SoundBlock = readonly Float32Array<ArrayBuffer>[]

/** Listens to the microphone without the sound engine, for what has no song yet. */
export class DeviceRecorder {
  readonly sampleRate: number
  private readonly context: AudioContext
  private readonly stream: MediaStream

  private constructor(context: AudioContext, stream: MediaStream) {
    this.context = context
    this.stream = stream
    this.sampleRate = context.sampleRate
  }

  /**
   * Hands on thirty blocks a second until it is closed. Fails when there is no microphone, or none allowed; when it is
   * taken away later, only silence would follow. So it would while a phone call has it: that time is left out.
   */
  static async open(onBlock: (block: SoundBlock) => void, onLoss: () => void): Promise<DeviceRecorder> {
    const plain = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }
    const stream = await openMicrophone({ ...plain, channelCount: 2 })
    for (const track of stream.getTracks()) track.addEventListener('ended', onLoss)
    const context = new AudioContext()
    try {
      await context.audioWorklet.addModule(captureUrl)
      const capture = new AudioWorkletNode(context, 'capture', { numberOfOutputs: 0 })
      capture.port.onmessage = ({ data }: MessageEvent<SoundBlock>) =>
        stream.getTracks().some(({ muted }) => muted) || onBlock(data)
      new MediaStreamAudioSourceNode(context, { mediaStream: stream }).connect(capture)
      await context.resume()
      return new DeviceRecorder(context, stream)
    } catch (error) {
      closeMicrophone(stream)
      void context.close()
      throw error
    }
  }

  async close(): Promise<void> {
    closeMicrophone(this.stream)
    await this.context.close()
  }
}
