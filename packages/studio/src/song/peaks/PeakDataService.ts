import type { BaseStore } from '@quavella/freedux/Store'
import { type AudioBlob, BufferAudioBlob, FileAudioBlob } from '@quavella/qproject/content/AudioBlob'
import type { AudioData } from '@quavella/qproject/content/AudioData'
import type { Project } from '@quavella/qproject/project/Project'
import { findPeaks } from './findPeaks.ts'
import { PeakData } from './PeakData.ts'
import { PeakDataState, SetPeakData } from './PeakDataState.ts'

/** Finds out how the audio of a project looks, what comes first in the song first. */
export class PeakDataService {
  private readonly store: BaseStore
  /** What is being read. */
  private readonly asked = new WeakSet<AudioBlob>()

  constructor(store: BaseStore) {
    this.store = store
  }

  generatePeakDataForProject({ audioRegions }: Project): void {
    const known = this.store.get(PeakDataState)
    const missing = audioRegions.filter(
      ({ audioData: { id, blob, isLoaded } }) =>
        isLoaded && !this.asked.has(blob) && !known.getByDataId(id)?.lengthInSeconds,
    )
    for (const { audioData } of missing.toSorted((a, b) => a.startBeat - b.startBeat)) {
      if (this.asked.has(audioData.blob)) continue
      this.asked.add(audioData.blob)
      void this.generate(audioData)
    }
  }

  private async generate({ id, blob }: AudioData): Promise<void> {
    const peaks = await this.find(blob)
    // What can't be read looks silent: nothing is to come, unless the next look finds it.
    const unread = this.store.get(PeakDataState).getByDataId(id) ?? PeakData.create()
    await this.store.perform(new SetPeakData(id, peaks ?? unread))
    // They are forgotten with the project, which may be opened again.
    this.asked.delete(blob)
  }

  private async find(blob: AudioBlob): Promise<PeakData | undefined> {
    if (blob instanceof FileAudioBlob) return findPeaks(blob.filePath)
    return blob instanceof BufferAudioBlob
      ? PeakData.create().append(blob.channels, 0, blob.sampleRate)
      : undefined
  }
}
