import type { RootState } from '@quavella/freedux/RootState'
import { NoteBlob } from '@quavella/qproject/content/NoteBlob'
import { NoteData } from '@quavella/qproject/content/NoteData'
import { committedProject } from '../history/projectsOfHistory.ts'
import type { RegionRef } from '../project_management/editing.ts'
import { ResourcesState } from '../resources/ResourcesState.ts'
import type { NoteSource } from './overwrittenNotes.ts'

/** The notes that are here, and which others were asked for. */
export class KnownNotes implements NoteSource {
  readonly missing = new Map<string, NoteData>()
  private readonly root: RootState
  private readonly lost: Set<string>

  /** Adds the ids of notes that could not be had to those that are lost. */
  constructor(root: RootState, lost: Set<string>) {
    this.root = root
    this.lost = lost
  }

  load(contents: readonly NoteData[], place: RegionRef): readonly NoteData[] | undefined {
    const found = contents.map((content) => this.find(content, place))
    const missing = found.filter(({ isLoading }) => isLoading)
    for (const content of missing) this.missing.set(content.id, content)
    for (const { id, isLoaded, isLoading } of found) if (!isLoaded && !isLoading) this.lost.add(id)
    return missing.length > 0 ? undefined : found
  }

  find(content: NoteData, { trackId }: RegionRef): NoteData {
    const { own } = content
    if (own.isLoaded) return own
    const known = this.root.get(ResourcesState).getResource(NoteData, content.id)
    const type = committedProject(this.root).tracks.get(trackId)?.type
    if (!known) return own
    const { blob } = known
    const fitting = blob instanceof NoteBlob && type ? blob.shiftForTrackType(type) : blob
    return fitting === blob ? known : known.copy({ blob: fitting })
  }
}
