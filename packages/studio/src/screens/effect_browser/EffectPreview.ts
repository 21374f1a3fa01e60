import type { FxDefinition } from '@quavella/acp/fx_registry/FxDefinition'
import { RemoveChannelFx } from '@quavella/acp/project_management/commands/channelCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import { BehaviorSubject } from 'rxjs'
import { appendEffect } from './EffectChain.ts'
import { previewedEffectId } from './offeredEffects.ts'

/** Lets a track sound through an effect that somebody tries, until they have chosen. */
export class EffectPreview {
  readonly previewed = new BehaviorSubject<FxDefinition | undefined>(undefined)
  private readonly store: BaseStore
  private readonly trackId: string

  constructor(store: BaseStore, trackId: string) {
    this.store = store
    this.trackId = trackId
  }

  /** Answers how to leave the track as others know it. */
  connect(): () => void {
    // What is only tried goes with the next edit of the song, whoever makes it.
    const projects = this.store.stateStream(ProjectState).subscribe(({ project }) => {
      const { previewed } = this
      const inserts = project.tracks.get(this.trackId)?.mixerChannelState.inserts
      if (previewed.value && inserts?.every(({ id }) => id !== previewedEffectId))
        void this.insert(previewed.value)
    })
    return () => {
      projects.unsubscribe()
      void this.hear(undefined)
    }
  }

  /** Takes the place of the last one; none leaves the track as it is. */
  async hear(definition: FxDefinition | undefined): Promise<void> {
    const isIdle = !this.previewed.value && !definition
    this.previewed.next(definition)
    // Each edit that is only tried starts from the song, and so takes the last one's place.
    if (definition) await this.insert(definition)
    else if (!isIdle) {
      const channelId = new TrackChannelId(this.trackId)
      await this.store.perform(new RemoveChannelFx({ channelId, fxId: previewedEffectId }))
    }
  }

  /** For an edit of the song, which by itself ends what is only tried. */
  giveWay(): void {
    this.previewed.next(undefined)
  }

  private async insert(definition: FxDefinition): Promise<void> {
    await this.store.perform(appendEffect(this.trackId, definition, previewedEffectId))
  }
}
