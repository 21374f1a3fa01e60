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
  private source: MediaStreamAudioSourceNode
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
    return new LiveInput(track, lead(mediaStream, target), id, channels)
  }

  /** Whether opening this would bring nothing new. */
  serves(id: string | undefined, channels: number): boolean {
    return this.track.readyState === 'live' && id === this.wantedId && channels <= this.wantedChannels
  }

  /** Takes effect at once: to open it anew takes a moment in which somebody may begin to sing. */
  leadTo(target: AudioNode): void {
    this.source.disconnect()
    this.source = lead(this.source.mediaStream, target)
  }

  close(): void {
    closeMicrophone(this.source.mediaStream)
    this.source.disconnect()
  }
}

function lead(mediaStream: MediaStream, target: AudioNode): MediaStreamAudioSourceNode {
  const source = new MediaStreamAudioSourceNode(target.context as AudioContext, { mediaStream })
  source.connect(target)
  return source
}
