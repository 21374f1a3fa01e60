import type { Command } from '@quavella/freedux/Command'
import type { BaseStore } from '@quavella/freedux/Store'
import type { StreamClient } from '../mixes/StreamClient.ts'
import { FoldersState } from '../projects/FoldersState.ts'
import type { ProjectListItemData, ProjectListService } from '../projects/ProjectListService.ts'
import type { AudioPlayerHandler, SkipDirection } from './AudioPlayerHandler.ts'
import {
  PlaylistState,
  repeatModes,
  SetCurrentProjectListItem,
  SetFloatingPlayerVisible,
  SetRepeatMode,
} from './PlaylistState.ts'

interface Needs {
  readonly audioEngineService: { readonly store: BaseStore }
  readonly audioPlayerHandler: AudioPlayerHandler
  readonly errorReportingService: { reportException(error: unknown): void }
  readonly projectListService: Pick<ProjectListService, 'fetchProjectListItemData'>
  readonly streamClient: Pick<StreamClient, 'download2'>
}

/** In seconds: from there on, going back means to the start of the song. */
const backToStart = 3

/** Whether there is something to hear. The mix of an empty song lasts no time. */
export const isPlayable = ({ mixStatus, mixDuration }: ProjectListItemData): boolean =>
  mixStatus === 'ready' && mixDuration !== 0

/** Plays the songs of a list, one after the other. Those that can't be heard are passed over. */
export class PlaylistPlaybackService {
  private readonly needs: Needs
  private readonly player: AudioPlayerHandler
  /** The ids of the list's projects in their order. */
  private playlist: readonly string[] = []
  private currentId: string | undefined
  /** The current song, when the list shows others by now. It keeps its place among them until another one plays. */
  private guestId: string | undefined
  private isSuppressed = false

  constructor(needs: Needs) {
    this.needs = needs
    this.player = needs.audioPlayerHandler
    let wasPlaying = false
    this.player.changes.add(() => {
      if (this.player.isPlaying === wasPlaying) return
      wasPlaying = this.player.isPlaying
      if (!this.isSuppressed) void this.showFloatingPlayer(wasPlaying)
    })
    this.player.completions.add(() => this.run(() => this.skipToAdjacentProject('next')))
    this.player.skips.add((direction) => this.run(() => this.skipToAdjacentProject(direction)))
  }

  async startPlayback(projectId: string, known?: ProjectListItemData): Promise<ProjectListItemData> {
    if (projectId !== this.guestId) this.forgetGuest()
    if (this.playlist.length === 0) this.playlist = [projectId]
    this.currentId = projectId
    const item = known ?? (await this.fetch(projectId))
    await this.load(item)
    if (this.currentId === projectId) await this.player.play()
    // Another song was chosen meanwhile, or none.
    if (this.currentId !== projectId) return item
    await this.perform(new SetCurrentProjectListItem(item).andThen(new SetFloatingPlayerVisible(true)))
    return item
  }

  async stopPlayback(): Promise<void> {
    this.guestId = undefined
    this.currentId = undefined
    this.playlist = []
    this.player.stop()
    await this.perform(new SetCurrentProjectListItem(undefined).andThen(new SetFloatingPlayerVisible(false)))
  }

  /** Pauses, also for the keys of a headset, until the answer is called. What is only on its way doesn't begin. */
  holdPlayback(): () => void {
    this.currentId = this.store.get(PlaylistState).currentItem?.project.id
    return this.player.hold()
  }

  /** The list shows these projects now. A song that lies elsewhere plays on, and one that is gone stops. */
  async syncPlaylist(projectIds: readonly string[]): Promise<void> {
    const { currentId, playlist } = this
    this.playlist = projectIds
    this.guestId = undefined
    if (currentId === undefined || projectIds.includes(currentId)) return
    if (!this.store.get(FoldersState).hasProject(currentId)) return this.stopPlayback()
    const before = playlist.slice(0, playlist.indexOf(currentId)).findLast((id) => projectIds.includes(id))
    this.playlist = projectIds.toSpliced(projectIds.indexOf(before ?? '') + 1, 0, currentId)
    this.guestId = currentId
  }

  /** Answers the song that plays then, if it is another one. */
  async skipToAdjacentProject(direction: SkipDirection): Promise<ProjectListItemData | undefined> {
    const isNext = direction === 'next'
    const { currentId } = this
    const index = this.playlist.indexOf(currentId ?? '')
    if (isNext && this.repeatMode === 'single') return this.playAgain()
    if (!isNext && this.player.position >= backToStart) return this.goToStart()
    if (currentId === undefined) return undefined
    if (index < 0) {
      await this.stopPlayback()
      return undefined
    }
    const step = isNext ? 1 : -1
    const found = await this.findReady(index + step, step)
    const first = found || !isNext ? undefined : await this.findReady(0, 1)
    // Another song was chosen meanwhile, or none.
    if (this.currentId !== currentId) return undefined
    if (found) return this.startPlayback(found.project.id, found)
    return isNext ? this.startOver(first) : this.goToStart()
  }

  async cycleRepeatMode(): Promise<void> {
    const next = repeatModes[(repeatModes.indexOf(this.repeatMode) + 1) % repeatModes.length]
    this.player.repeats = next === 'single'
    await this.perform(new SetRepeatMode(next as (typeof repeatModes)[number]))
  }

  /** Whether this song plays on between those of a list that doesn't show it. */
  isGuest(projectId: string): boolean {
    return projectId === this.guestId
  }

  /** Meanwhile the floating player stays as it is, whatever plays. */
  async setFloatingPlayerVisibilitySuppressed(isSuppressed: boolean): Promise<void> {
    this.isSuppressed = isSuppressed
    if (!isSuppressed) await this.showFloatingPlayer(this.player.isPlaying)
  }

  private get store(): BaseStore {
    return this.needs.audioEngineService.store
  }

  private get repeatMode() {
    return this.store.get(PlaylistState).repeatMode
  }

  /** After the last song: from the first one again, or resting there. */
  private async startOver(first: ProjectListItemData | undefined): Promise<ProjectListItemData | undefined> {
    if (!first) {
      await this.stopPlayback()
      return undefined
    }
    if (this.repeatMode === 'all') return this.startPlayback(first.project.id, first)
    this.currentId = first.project.id
    this.player.pause()
    await this.load(first)
    if (this.currentId !== first.project.id) return undefined
    await this.perform(new SetCurrentProjectListItem(first).andThen(new SetFloatingPlayerVisible(false)))
    return first
  }

  private async playAgain(): Promise<undefined> {
    this.player.seek(0)
    await this.player.play()
  }

  private goToStart(): undefined {
    this.player.seek(0)
  }

  private forgetGuest(): void {
    this.playlist = this.playlist.filter((id) => id !== this.guestId)
    this.guestId = undefined
  }

  private async findReady(from: number, step: 1 | -1): Promise<ProjectListItemData | undefined> {
    for (let index = from; index >= 0; index += step) {
      const id = this.playlist[index]
      if (id === undefined) return undefined
      if (id === this.guestId) continue
      const item = await this.fetch(id)
      if (isPlayable(item)) return item
    }
    return undefined
  }

  private fetch(projectId: string): Promise<ProjectListItemData> {
    return this.needs.projectListService.fetchProjectListItemData(projectId)
  }

  private async load({ project, mixDuration, coverPhotoIconUrl }: ProjectListItemData): Promise<void> {
    const url = await this.needs.streamClient.download2('mp3', project.id)
    if (this.currentId !== project.id) return
    const song = { title: project.title, duration: mixDuration, artwork: coverPhotoIconUrl }
    this.player.setUrl(url, song)
  }

  private showFloatingPlayer(isVisible: boolean): Promise<void> {
    return this.perform(new SetFloatingPlayerVisible(isVisible))
  }

  private perform(command: Command): Promise<void> {
    return this.store.perform(command)
  }

  /** For what no screen has asked for: a failure stops the music, and throws nobody out of what they do. */
  private async run(work: () => Promise<unknown>): Promise<void> {
    try {
      await work()
    } catch (error) {
      this.needs.errorReportingService.reportException(error)
    }
  }
}
