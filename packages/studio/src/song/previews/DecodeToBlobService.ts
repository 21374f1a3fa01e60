import { decodeAudio } from '@quavella/acp_platform/codecs/decodeAudio'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'
import { IoDownloadClient } from '@quavella/qv_api_client/content/IoDownloadClient'

const blockFrames = 2 ** 18
/** People go back and forth between a few sounds. Each takes a few megabytes. */
const mostKept = 12

/** Brings audio into memory that is only listened to. */
export class DecodeToBlobService {
  private readonly downloads: IoDownloadClient
  /** The addresses of what the service has ready. */
  private readonly prepared = new Set<string>()
  /** By address, the latest last. */
  private readonly kept = new Map<string, Promise<BufferAudioBlob>>()

  constructor({ httpClient }: { httpClient: HttpClient }) {
    this.downloads = new IoDownloadClient(httpClient)
  }

  /** Has the service make audio that may soon be wanted. Nothing of it is sent. */
  async prepare(url: string, cancelToken: AbortSignal): Promise<void> {
    if (this.prepared.has(url)) return
    await this.downloads.prepare(url, cancelToken)
    this.prepared.add(url)
  }

  async downloadToBlob(url: string): Promise<BufferAudioBlob> {
    const blob = this.kept.get(url) ?? this.fetch(url)
    this.kept.delete(url)
    this.kept.set(url, blob)
    const [oldest] = this.kept.keys()
    if (this.kept.size > mostKept && oldest !== undefined) this.kept.delete(oldest)
    try {
      return await blob
    } catch (error) {
      this.kept.delete(url)
      throw error
    }
  }

  private async fetch(url: string): Promise<BufferAudioBlob> {
    const file = new Blob([await this.downloads.downloadMade('bytes', url)])
    const { blocks, sampleRate } = await decodeAudio(file, blockFrames)
    const pieces: BufferAudioBlob[] = []
    for await (const channels of blocks) pieces.push(new BufferAudioBlob(channels, sampleRate))
    return BufferAudioBlob.join(pieces)
  }
}
