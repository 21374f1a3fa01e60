import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import { type StorageApi, StorageKey } from '@quavella/acp/storage/StorageApi'
import type { BaseStore } from '@quavella/freedux/Store'
import type { Project } from '@quavella/qproject/project/Project'
import { encoded, integer, optional, type ReadBy, record } from '@quavella/qutils/codecs'
import { equals } from '@quavella/qutils/equals'
import { Listeners } from '@quavella/qutils/Listeners'
import { ignored } from '@quavella/qutils/promises'
import { Sequencer } from '@quavella/qutils/Sequencer'
import type { Subscription } from 'rxjs'
import { PeakDataState } from '../peaks/PeakDataState.ts'
import type { SongContent, SongContentService } from '../peaks/SongContentService.ts'
import type { ProjectListItemData } from './ProjectListService.ts'
import { drawSong, type SongPicture, songPicture } from './SongPicture.ts'

interface Needs {
  readonly audioEngineService: { readonly store: BaseStore }
  readonly preferences: StorageApi<string>
  readonly songContentService: Pick<SongContentService, 'load'>
}

const keptPicture = encoded(
  record({
    /** That of the listed song; none for one that was worked on here and may be ahead of the list. */
    version: optional(integer),
    picture: songPicture,
  }),
)
type KeptPicture = ReadBy<typeof keptPicture>

/** The version of a picture that only tells where the regions lie. No edit has this number. */
const unheard = 0
const folder = 'song_pictures'
const keyOf = (projectId: string) => new StorageKey(folder, projectId)

/** Keeps on the device how songs look, so that a list shows them before the service has said a word. */
export class SongPictureService {
  /** Some song looks different now. */
  readonly changes = new Listeners()
  private readonly needs: Needs
  private readonly kept = new Map<string, KeptPicture>()
  /** One song at a time: its recordings are read for it. */
  private readonly looks = new Sequencer()
  private subscriptions: readonly Subscription[] = []

  constructor(needs: Needs) {
    this.needs = needs
  }

  async init(): Promise<void> {
    const { audioEngineService, preferences } = this.needs
    const read = async (key: StorageKey) => {
      const [parent, projectId] = key.segments
      if (parent !== folder || projectId === undefined) return
      const text = await preferences.read(key)
      try {
        this.kept.set(projectId, keptPicture.read(text ?? null))
      } catch {
        await preferences.delete(key)
      }
    }
    await Promise.all((await preferences.listKeys()).map(read))
    this.subscriptions = this.followStudio(audioEngineService.store)
  }

  dispose(): void {
    for (const subscription of this.subscriptions) subscription.unsubscribe()
  }

  get(projectId: string): SongPicture | undefined {
    return this.kept.get(projectId)?.picture
  }

  /** Finds out how a listed song looks, if that isn't known. */
  async draw(item: ProjectListItemData, signal: AbortSignal): Promise<void> {
    const { project, version, mixDuration } = item
    const kept = this.kept.get(project.id)
    const plain = drawSong(project, PeakDataState.empty, mixDuration)
    if (kept && shows(kept, version, plain)) {
      this.update(item, kept)
      return
    }
    // An earlier picture says more than one without any sound.
    if (!kept) this.keep(project.id, { version: unheard, picture: plain })
    await this.looks.run(async () => {
      if (signal.aborted) return
      const content = await this.needs.songContentService.load(project, { signal, isFrugal: true })
      if (!signal.aborted) this.keepSeen(item, content)
    })
  }

  /** The song looks as before, but it may have a new mix, or a version by now. */
  private update({ project, version, mixDuration }: ProjectListItemData, kept: KeptPicture): void {
    const next = {
      version: version ?? kept.version,
      picture: { ...kept.picture, duration: mixDuration ?? kept.picture.duration },
    }
    const isNew = next.version !== kept.version || next.picture.duration !== kept.picture.duration
    if (isNew) this.keep(project.id, next)
  }

  /** Somebody has seen all of the song. */
  keepSeen({ project, version, mixDuration }: ProjectListItemData, content: SongContent): void {
    if (content.isPartial) return
    const picture = drawSong(content.project, content.peaks, mixDuration)
    this.keep(project.id, { version, picture })
  }

  /** These are all projects of the user. */
  keepOnly(projectIds: readonly string[]): void {
    const ids = new Set(projectIds)
    for (const id of this.kept.keys()) {
      if (ids.has(id)) continue
      this.kept.delete(id)
      void ignored(this.needs.preferences.delete(keyOf(id)))
    }
  }

  private keep(projectId: string, kept: KeptPicture): void {
    this.kept.set(projectId, kept)
    this.changes.call()
    // Without room for it the next start has to do without.
    void ignored(this.needs.preferences.write(keyOf(projectId), String(keptPicture.write(kept))))
  }

  /** Whoever leaves a song finds it in the list as they have left it, though the service still has to take that in. */
  private followStudio(store: BaseStore): readonly Subscription[] {
    let open: Project | undefined
    let peaks = PeakDataState.empty
    return [
      // They are forgotten before the project is.
      store.stateStream(PeakDataState).subscribe((state) => {
        if (state.peaks.size > 0) peaks = state
      }),
      store.stateStream(ProjectState).subscribe(({ project }) => {
        if (open && open.id !== project.id) {
          if (isHere(open, peaks)) {
            const picture = drawSong(open, peaks, this.get(open.id)?.duration)
            this.keep(open.id, { version: undefined, picture })
          }
          peaks = PeakDataState.empty
        }
        open = project
      }),
    ]
  }
}

/** Whether a picture is that of the listed song, and has its sound. `plain` only tells where the regions lie. */
function shows({ version, picture }: KeptPicture, listed: number | undefined, plain: SongPicture): boolean {
  if (version === unheard) return false
  const isFromHere = version === undefined && areAlike(picture, plain)
  return listed === undefined || version === listed || isFromHere
}

/** Whether the same regions lie on the same tracks. */
const areAlike = (a: SongPicture, b: SongPicture) => equals(placesIn(a), placesIn(b))
const placesIn = ({ lanes }: SongPicture) => lanes.map(({ color, regions }) => [color, regions])

const isHere = ({ id, tracks, noteRegions, audioRegions }: Project, peaks: PeakDataState): boolean =>
  id !== '' &&
  tracks.size > 0 &&
  noteRegions.every(({ noteData }) => !noteData.isLoading) &&
  audioRegions.every(({ audioData: { id, failedLoading } }) => failedLoading || peaks.getByDataId(id))
