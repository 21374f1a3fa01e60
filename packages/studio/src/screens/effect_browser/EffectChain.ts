import type { FxDefinition } from '@quavella/acp/fx_registry/FxDefinition'
import { toFxInfo } from '@quavella/acp/fx_registry/FxStateUtil'
import {
  AddChannelFx2,
  RemoveChannelFx,
  SetParam,
} from '@quavella/acp/project_management/commands/channelCommands'
import { ProjectState } from '@quavella/acp/project_management/ProjectState'
import type { BaseStore } from '@quavella/freedux/Store'
import { FxParamPath } from '@quavella/qparam/ParamPath'
import { TrackChannelId } from '@quavella/qproject/channels/ChannelId'
import type { FxInfo } from '@quavella/qproject/channels/FxInfo'
import { createUuid } from '@quavella/qutils/uuidfunctions'
import { BehaviorSubject } from 'rxjs'
import { t } from '../../i18n/strings.ts'
import { ThrottledTrailing } from '../../ui/throttle/ThrottledTrailing.ts'
import { previewedEffectId } from './offeredEffects.ts'

/** Milliseconds between two values that reach the sound while a wheel turns. */
const turnInterval = 50

/** The effects of one track, and the one that somebody tries behind them. */
export class EffectChain {
  readonly previewed = new BehaviorSubject<FxDefinition | undefined>(undefined)
  private readonly store: BaseStore
  private readonly trackId: string
  private readonly channelId: TrackChannelId
  private readonly turns = new ThrottledTrailing<SetParam>(
    turnInterval,
    (change) => void this.store.perform(change),
  )

  constructor(store: BaseStore, trackId: string) {
    this.store = store
    this.trackId = trackId
    this.channelId = new TrackChannelId(trackId)
  }

  /** Answers how to leave the chain as others know it. */
  connect(): () => void {
    // What is only tried goes with the next edit of the song, whoever makes it.
    const projects = this.store.stateStream(ProjectState).subscribe(({ project }) => {
      const { previewed } = this
      const inserts = project.tracks.get(this.trackId)?.mixerChannelState.inserts
      if (previewed.value && inserts?.every(({ id }) => id !== previewedEffectId))
        void this.hear(previewed.value)
    })
    return () => {
      projects.unsubscribe()
      this.turns.dispose()
      void this.preview(undefined)
    }
  }

  /** Lets the track sound through an effect that it doesn't have, in place of the last one; or as it is. */
  async preview(definition: FxDefinition | undefined): Promise<void> {
    const { previewed, channelId } = this
    const isIdle = !previewed.value && !definition
    previewed.next(definition)
    // Each edit that is only tried starts from the song, and so takes the last one's place.
    if (definition) await this.hear(definition)
    else if (!isIdle) await this.store.perform(new RemoveChannelFx({ channelId, fxId: previewedEffectId }))
  }

  /** Answers the id of the new entry. */
  async add(definition: FxDefinition): Promise<string> {
    const id = createUuid()
    this.previewed.next(undefined)
    const undoName = t.audioProducer.addEffect({ name: definition.name })
    await this.store.perform(this.toAddition(definition, id), 'persist', undoName)
    return id
  }

  async remove({ id }: FxInfo, name: string): Promise<void> {
    const command = new RemoveChannelFx({ channelId: this.channelId, fxId: id })
    await this.store.perform(command, 'persist', t.audioProducer.removedEffect({ name }))
  }

  /** Is heard at once, and becomes part of the song when the finger has left the control. */
  setParam({ id }: FxInfo, effectName: string, param: string, value: number, isFinal: boolean): void {
    const { channelId, trackId, turns } = this
    const change = new SetParam({ channelId, trackId, path: new FxParamPath(id, param), value })
    if (!isFinal) {
      turns.update(change)
      return
    }
    turns.dispose()
    void this.store.perform(change, 'persist', t.audioProducer.adjustEffect({ name: effectName }))
  }

  private async hear(definition: FxDefinition): Promise<void> {
    await this.store.perform(this.toAddition(definition, previewedEffectId))
  }

  private toAddition(definition: FxDefinition, id: string): AddChannelFx2 {
    return new AddChannelFx2({
      channelId: this.channelId,
      fxInfo: toFxInfo(definition, id),
      index: undefined,
    })
  }
}
