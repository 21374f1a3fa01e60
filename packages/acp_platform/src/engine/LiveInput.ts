import { closeMicrophone, openMicrophone } from '../microphone.ts'
import { sampleRate } from './audioDevices.ts'

/** Missing in the types. */
type Settings = MediaTrackSettings & { readonly latency?: number }

/** The microphone, or whatever else is plugged in, as it sounds: nothing in it is cleaned, levelled or left out. */
export class LiveInput {
  readonly track: MediaStreamTrack
  readonly deviceId: string | undefined
  readonly channels: number
  /** In seconds. */
  readonly latency: number
  private readonly source: MediaStreamAudioSourceNode
  private readonly wantedId: string | undefined
  private readonly wantedChannels: number

  private constructor(
    track: MediaStreamTrack,
    source: MediaStreamAudioSourceNode,
    wantedId: string | undefined,
    wantedChannels: number,
  ) {
    const { deviceId, channelCount = 1, latency = 0 }: Settings = track.getSettings()
    this.track = track
    this.source = source
    this.deviceId = deviceId
    this.channels = channelCount
    this.latency = latency
    this.wantedId = wantedId
    this.wantedChannels = wantedChannels
  }

  /** Without an id, the system's choice. Fails when the user refuses, or when there is no device. */
  static async open(id: string | undefined, channels: number, target: AudioNode): Promise<LiveInput> {
    const audio = {
      echoCancellation: false,
      noiseSuppression: false,
      autoGainControl: false,
      channelCount: channels,
      // Any other rate would be converted later on, with a delay that nobody reports.
      sampleRate,
      ...(id !== undefined && { deviceId: { exact: id } }),
    }
    const mediaStream = await openMicrophone(audio)
    const [track] = mediaStream.getAudioTracks()
    if (!track) throw new Error('The input device gives no sound')
    const source = new MediaStreamAudioSourceNode(target.context as AudioContext, { mediaStream })
    source.connect(target)
    return new LiveInput(track, source, id, channels)
  }

  /** Whether opening this would bring nothing new. */
  serves(id: string | undefined, channels: number): boolean {
    return this.track.readyState === 'live' && id === this.wantedId && channels <= this.wantedChannels
  }

  close(): void {
    closeMicrophone(this.source.mediaStream)
    this.source.disconnect()
  }
}
