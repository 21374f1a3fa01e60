/*
 * Downloads and decodes sounds for listening, and keeps the most recently used ones in memory.
 */
import { decodeAudio } from '@quavella/acp_platform/codecs/decodeAudio'
import type { HttpClient } from '@quavella/qapirequest/HttpClient'
import { BufferAudioBlob } from '@quavella/qproject/content/AudioBlob'

/**
 * 262,144 frames, about 5.5 seconds at 48 kHz.
 */
const blockFrames = 2 ** 18
/** People go back and forth between a few sounds. Each takes a few megabytes. */
const mostKept = 12

/** Brings audio into memory that is only listened to. */
export class DecodeToBlobService {
  private readonly httpClient: Pick<HttpClient, 'request'>
  /** By address, the latest last. */
  private readonly kept = new Map<string, Promise<BufferAudioBlob>>()

  constructor({ httpClient }: { httpClient: Pick<HttpClient, 'request'> }) {
    this.httpClient = httpClient
  }

  async downloadToBlob(url: string): Promise<BufferAudioBlob> {
    // The promise is kept, not its result, so calls for the same address during a download share
    // one request.
    const blob = this.kept.get(url) ?? this.fetch(url)
    // A Map keeps the order of insertion, and setting an existing key does not move it. Deleting
    // first puts the address last, so with a thirteenth address the first key is the one used
    // longest ago.
    this.kept.delete(url)
    this.kept.set(url, blob)
    const [oldest] = this.kept.keys()
    if (this.kept.size > mostKept && oldest !== undefined) this.kept.delete(oldest)
    try {
      return await blob
    } catch (error) {
      // A failed download must not stay, or later calls would get the same error without a new
      // request.
      this.kept.delete(url)
      throw error
    }
  }

  private async fetch(url: string): Promise<BufferAudioBlob> {
    const { data } = await this.httpClient.request(url, { responseType: 'bytes', idempotent: true })
    const { blocks, sampleRate } = await decodeAudio(new Blob([data]), blockFrames)
    const pieces: BufferAudioBlob[] = []
    for await (const channels of blocks) pieces.push(new BufferAudioBlob(channels, sampleRate))
    return BufferAudioBlob.join(pieces)
  }
}
