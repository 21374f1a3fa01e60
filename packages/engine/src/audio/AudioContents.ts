import type { AudioContent } from './AudioContent.ts'

/** All announced audio by id, shared by the runtimes of an engine. */
export class AudioContents {
  private readonly contents = new Map<number, AudioContent>()

  /** None before the announcement. Look it up at each note or block: it may come late and go again. */
  get(audio: number): AudioContent | undefined {
    return this.contents.get(audio)
  }

  announce(audio: number, content: AudioContent): void {
    this.contents.set(audio, content)
  }

  release(audio: number): void {
    this.contents.delete(audio)
  }
}
